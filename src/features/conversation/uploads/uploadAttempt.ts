/** One try at bringing a row's file into the workspace. */
import { UploadTexts } from './uploadWording'
import { readPickedFileBytes } from '@/platform/files/readPickedFile'
import type { RequestTask } from '@/platform/network/request'
import { failureText } from '@/services/api/errorText'
import { ignore } from '@/utils/attempt'
import { fileFingerprint } from '../transfer/fileFingerprint'
import { assertUnchangedSize, isOpen, readUploadRecord, sendUploadContent } from '../transfer/uploadProtocol'
import type { UploadList } from './uploadList'
import { ensureUploadRecord, showRefusal } from './uploadRecord'
import type { UploadEntry } from './uploadRow'

/** Failures of the file itself; the network has other words. */
const ABOUT_THE_FILE = /文件|读取/

async function upload(list: UploadList, entry: UploadEntry, isCurrent: () => boolean): Promise<void> {
  const { file } = entry
  if (!file || !isCurrent()) return
  const bytes = await readPickedFileBytes(file)
  if (!isCurrent()) return
  assertUnchangedSize(bytes, entry.row.size)

  const fingerprint = await fileFingerprint(entry.row, bytes)
  if (!isCurrent()) return
  entry.fingerprint ??= fingerprint
  if (entry.fingerprint !== fingerprint) throw new Error(UploadTexts.contentChanged)

  const record = await ensureUploadRecord(list, entry)
  if (!isCurrent()) return
  if (!isOpen(record)) return list.applyReceipt(entry, record)

  list.show(entry, { status: 'uploading' })
  const holdTask = (task: RequestTask) => {
    if (isCurrent()) entry.abort = () => task.abort()
    else task.abort()
  }
  const reply = await sendUploadContent(record.id, file, bytes, holdTask).catch(ignore)
  if (!isCurrent()) return
  entry.abort = undefined
  if (reply) return list.applyReceipt(entry, reply)

  list.show(entry, { status: 'uncertain', error: UploadTexts.checkingReceipt })
  const receipt = await readUploadRecord(record.id)
  if (isCurrent()) list.applyReceipt(entry, receipt)
}

/** Never fails: what goes wrong shows on the row. */
export async function runUploadAttempt(list: UploadList, entry: UploadEntry, isCurrent: () => boolean): Promise<void> {
  try {
    await upload(list, entry, isCurrent)
  } catch (failure) {
    if (!isCurrent() || showRefusal(list, entry, failure)) return
    const error = failureText(failure, UploadTexts.unfinished)
    const isCertain = !entry.row.uploadId && ABOUT_THE_FILE.test(error)
    list.show(entry, { status: isCertain ? 'failed' : 'uncertain', error })
  }
}
