/**
 * The steps of an upload: create a record under a request id, send the whole content in one PUT, and read the record
 * whenever the outcome of a step is unclear.
 */
import type { PickedFile } from '@/platform/files/pickedFile'
import { uploadBodyOf } from '@/platform/files/transferRequest'
import type { RequestTask } from '@/platform/network/request'
import { isFinalRefusal } from '@/services/api/apiError'
import { GatewayApi } from '@/services/api/gatewayApi'
import { readReceipt } from '@/services/api/operations/transferReplies'
import type { FinishedUpload, UploadReceipt } from '@/services/api/records/uploads'
import { encodePathSegment } from '@/services/api/requestUrl'
import { workspaceTransfer } from './workspaceTransfer'

export async function createUploadRecord(
  requestId: string,
  { name, size, type }: Pick<PickedFile, 'name' | 'size' | 'type'>,
): Promise<UploadReceipt> {
  // The mini-program's chooser reports "file" or "image" as the type.
  const mediaType = type?.includes('/') ? { media_type: type } : {}
  return GatewayApi.workspace.createUpload({ request_id: requestId, name, size, ...mediaType })
}

export async function readUploadRecord(id: string): Promise<UploadReceipt> {
  return GatewayApi.workspace.uploadStatus(id)
}

export async function requestUploadCancel(id: string): Promise<UploadReceipt> {
  return GatewayApi.workspace.cancelUpload(id)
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

export function isRecordGone(failure: unknown): boolean {
  return isFinalRefusal(failure) && failure.status === 404
}
