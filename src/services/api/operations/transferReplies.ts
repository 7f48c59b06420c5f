/** Checks the replies about uploads and downloads. */
import { filledText, isRecord, textOf } from '@/utils/values'
import { malformed } from '../listReply'
import type { UploadLimits, UploadReceipt, UploadRecordStatus } from '../records/uploads'
import { each, number, shaped, text } from '../shape'

/** The gateway answered, but not with the record that was asked for. */
export class ForeignReceiptError extends Error {
  constructor() {
    super('上传回执与所选文件不匹配，请检查上传记录')
  }
}

export function readReceipt(reply: unknown): UploadReceipt {
  // Not the gateway's answer at all, so it tells nothing of what became of the upload.
  if (!isRecord(reply)) throw malformed()
  const id = filledText(reply.id)
  if (!id) throw new ForeignReceiptError()
  const path = isRecord(reply.reference) && reply.reference.kind === 'file' && filledText(reply.reference.path)
  return {
    id,
    request_id: textOf(reply.request_id),
    name: textOf(reply.name),
    size: typeof reply.size === 'number' ? reply.size : undefined,
    // A status that we do not know counts as neither finished nor unclear.
    status: reply.status as UploadRecordStatus,
    reference: path ? { kind: 'file', path } : undefined,
    user_message: filledText(reply.user_message),
  }
}

export const readOfferedLimits = shaped<Partial<UploadLimits>>(
  each(number, 'max_file_bytes max_batch_files max_batch_bytes max_references'),
)

export const readDownloadTicket = shaped<{ url: string; filename?: string }>(each(text, 'url filename'), 'url')
