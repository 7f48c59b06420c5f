/**
 * The steps of an upload: create a record under a request id, send the whole content in one PUT, and read the record
 * whenever the outcome of a step is unclear.
 */
import type { PickedFile } from '@/platform/files/pickedFile'
import { uploadBodyOf } from '@/platform/files/transferRequest'
import type { RequestTask } from '@/platform/request'
import { ApiError, isClearRefusal } from '@/services/api/apiError'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { FinishedUpload, UploadReceipt, UploadRecordStatus } from '@/services/api/records/uploads'
import { encodePathSegment } from '@/services/api/requestUrl'
import { filledText, isRecord, textOf } from '@/utils/values'
import { workspaceTransfer } from './workspaceTransfer'

/** The gateway answered, but not with the record that was asked for. */
export class ForeignReceiptError extends Error {
  constructor() {
    super('上传回执与所选文件不匹配，请检查上传记录')
  }
}

function readReceipt(reply: unknown): UploadReceipt {
  const id = isRecord(reply) ? filledText(reply.id) : undefined
  if (!isRecord(reply) || !id) throw new ForeignReceiptError()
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

export async function createUploadRecord(
  requestId: string,
  { name, size, type }: Pick<PickedFile, 'name' | 'size' | 'type'>,
): Promise<UploadReceipt> {
  // The mini-program's chooser reports "file" or "image" as the type.
  const mediaType = type?.includes('/') ? { media_type: type } : {}
  return readReceipt(await GatewayApi.workspace.createUpload({ request_id: requestId, name, size, ...mediaType }))
}

export async function readUploadRecord(id: string): Promise<UploadReceipt> {
  return readReceipt(await GatewayApi.workspace.uploadStatus(id))
}

export async function requestUploadCancel(id: string): Promise<UploadReceipt> {
  return readReceipt(await GatewayApi.workspace.cancelUpload(id))
}

/** After a failure the content may have arrived all the same: read the record, never send again blindly. */
export async function sendUploadContent(
  id: string,
  file: PickedFile,
  bytes: ArrayBuffer,
  onTask?: (task: RequestTask) => void,
): Promise<UploadReceipt> {
  const path = `/api/workspace/uploads/${encodePathSegment(id)}/content`
  return readReceipt(await workspaceTransfer('PUT', path, uploadBodyOf(file, bytes), false, onTask))
}

export function assertUnchangedSize(bytes: ArrayBuffer, pickedSize: number): void {
  if (bytes.byteLength !== pickedSize) throw new Error('所选文件大小已变化，请重新选择')
}

export function isFinished(receipt: UploadReceipt): receipt is FinishedUpload {
  return receipt.status === 'ready' && receipt.reference !== undefined
}

/** The gateway may still be saving the content, so it must not be sent again. */
export function isUnclear({ status }: UploadReceipt): boolean {
  return status === 'saving' || status === 'uploading' || status === 'uncertain'
}

/** The content may be sent, or sent again. */
export function isOpen({ status }: UploadReceipt): boolean {
  return status === 'pending' || status === 'failed'
}

/** The gateway's "no", which asking again will not change. After 401, 408 and 429 it may. */
export function isRefusal(failure: unknown): failure is ApiError {
  return failure instanceof ApiError && isClearRefusal(failure) && failure.status !== 401 && failure.status !== 429
}

export function isRecordGone(failure: unknown): boolean {
  return isRefusal(failure) && failure.status === 404
}
