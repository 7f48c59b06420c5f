/** The upload of files that the app made itself, in one call. The composer's uploads keep a row for each file instead. */
import type { PickedFile } from '@/platform/files/pickedFile'
import { readPickedFileBytes } from '@/platform/files/readPickedFile'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { FinishedUpload, UploadReceipt } from '@/services/api/records/uploads'
import { newRequestId } from '@/services/api/requestId'
import { registerLogoutHook } from '@/stores/auth/logoutHooks'
import { fileFingerprint } from './fileFingerprint'
import { assertWithinLimits, readBatchLimits } from './uploadLimits'
import {
  assertUnchangedSize,
  createUploadRecord,
  isFinished,
  isRecordGone,
  isUnclear,
  readUploadRecord,
  sendUploadContent,
} from './uploadProtocol'
import { currentAuthorization } from './workspaceTransfer'

interface Attempt {
  /**
   * Kept from before the first request, so that a creation whose reply was lost is repeated under
   * the same id.
   */
  requestId: string
  receipt?: UploadReceipt
}

/** Unfinished attempts by fingerprint, so that trying the same file again continues its record. */
const uploadAttemptCache = new Map<string, Attempt>()
/**
 * The authorization under which the cached attempts were made.
 */
let cachedAuthorization = ''

registerLogoutHook('next-files', () => {
  uploadAttemptCache.clear()
  cachedAuthorization = ''
})

/** The account that an upload starting now belongs to. */
export function uploadAuthorization(): string {
  const authorization = currentAuthorization()
  // A record belongs to one account, so attempts made under another authorization must not be
  // continued.
  if (authorization !== cachedAuthorization) uploadAttemptCache.clear()
  cachedAuthorization = authorization
  return authorization
}

/**
 * Called after each wait during which the user could have changed, before anything more is sent or
 * stored.
 */
function assertUploadAccount(authorization: string): void {
  if (currentAuthorization() !== authorization) throw new Error('登录状态已变化，请重新选择文件')
}

async function uploadFile(file: PickedFile, account: string): Promise<FinishedUpload> {
  const bytes = await readPickedFileBytes(file)
  assertUploadAccount(account)
  assertUnchangedSize(bytes, file.size)
  const fingerprint = await fileFingerprint(file, bytes)
  assertUploadAccount(account)

  const attempt = uploadAttemptCache.get(fingerprint) ?? { requestId: newRequestId() }
  // Stored before the network is used; a failure in the very first request would otherwise lose
  // the request id.
  uploadAttemptCache.set(fingerprint, attempt)

  // Both creating and sending pass through here, so the latest receipt is remembered only while
  // the account is still the same.
  async function keep(reply: Promise<UploadReceipt>): Promise<UploadReceipt> {
    const receipt = await reply.catch(failure => {
      // Otherwise every later try would ask for the same lost record.
      if (isRecordGone(failure)) uploadAttemptCache.delete(fingerprint)
      throw failure
    })
    assertUploadAccount(account)
    attempt.receipt = receipt
    return receipt
  }

  const known = attempt.receipt
  // With a receipt the record is read for its present state; without one it is created under the
  // attempt's request id.
  const record = await keep(known ? readUploadRecord(known.id) : createUploadRecord(attempt.requestId, file))
  // The gateway may still be saving the content. The attempt stays cached, so a later try asks
  // about this record again.
  if (isUnclear(record)) throw new Error('文件保存尚未确认，请先检查上传状态，避免重复上传')
  if (record.status === 'cancelled') {
    uploadAttemptCache.delete(fingerprint)
    throw new Error('上次上传已取消，请重新选择文件')
  }

  // A failed send does not prove that the content was not stored, so the record decides. The
  // account is checked first, since the failure may have come after a change of user.
  const readAfterFailure = () => {
    assertUploadAccount(account)
    return readUploadRecord(record.id)
  }
  // A record that is already ready needs no content, for instance when an earlier try succeeded
  // but could not read the outcome.
  const result =
    record.status === 'ready' ? record : await keep(sendUploadContent(record.id, file, bytes).catch(readAfterFailure))
  // The attempt is kept here, and the next call with the same file continues from its record.
  if (!isFinished(result)) throw new Error(result.user_message ?? '文件保存尚未确认，请先查询上传状态，避免重复上传')
  // Once finished, the attempt is dropped, so uploading the same file again later makes a record
  // of its own.
  uploadAttemptCache.delete(fingerprint)
  return result
}

/** One file after another; the first failure ends the call. */
export async function uploadFilesToWorkspace(files: PickedFile[]): Promise<FinishedUpload[]> {
  // Taken once for the whole batch, so a change of account between two files stops the rest.
  const account = uploadAuthorization()
  const limits = await GatewayApi.workspace.uploadLimits()
  assertUploadAccount(account)
  assertWithinLimits(files, readBatchLimits(limits))

  const finished: FinishedUpload[] = []
  for (const file of files) finished.push(await uploadFile(file, account))
  return finished
}
