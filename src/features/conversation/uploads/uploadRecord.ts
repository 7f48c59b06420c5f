/** A row's record on the gateway: finding it, checking it and cancelling it. */
import { UploadTexts } from './uploadWording'
import { isFinalRefusal } from '@/services/api/apiError'
import { errorText, failureText } from '@/services/api/errorText'
import { ForeignReceiptError } from '@/services/api/operations/transferReplies'
import type { UploadReceipt } from '@/services/api/records/uploads'
import { newRequestId } from '@/services/api/requestId'
import { ignore } from '@/utils/attempt'
import {
  createUploadRecord,
  isFinished,
  isRecordGone,
  isUnclear,
  readUploadRecord,
  requestUploadCancel,
} from '../transfer/uploadProtocol'
import type { UploadList } from './uploadList'
import { notUploaded, type UploadOutcome } from './uploadOutcome'
import type { UploadEntry } from './uploadRow'

const CANCELLED: UploadOutcome = { status: 'cancelled' }
const GIVEN_UP: UploadOutcome = { status: 'cancelled', error: UploadTexts.givenUp }

function ownReceipt({ row }: UploadEntry, receipt: UploadReceipt): UploadReceipt {
  const { request_id = row.requestId, name = row.name, size = row.size } = receipt
  if (request_id !== row.requestId || name !== row.name || size !== row.size) throw new ForeignReceiptError()
  return receipt
}

/** What it learns of the record is kept even when a cancel has come between: that needs the id. */
async function createRecord(list: UploadList, entry: UploadEntry): Promise<UploadReceipt> {
  const { row } = entry
  const { requestId } = row
  entry.mayHaveRecord = true
  try {
    const receipt = ownReceipt(entry, await createUploadRecord(requestId, row))
    row.uploadId = receipt.id
    list.publish()
    return receipt
  } catch (failure) {
    if (isFinalRefusal(failure) && row.requestId === requestId) entry.mayHaveRecord = false
    throw failure
  }
}

/** Reads the record, or creates it while its id is unknown; the gateway makes only one for each request id. */
export async function ensureUploadRecord(list: UploadList, entry: UploadEntry): Promise<UploadReceipt> {
  if (entry.row.uploadId) return ownReceipt(entry, await readUploadRecord(entry.row.uploadId))
  const creation = createRecord(list, entry)
  entry.creation = creation.catch(ignore)
  return creation
}

/** The next attempt makes a new record. */
export function forgetRecord(entry: UploadEntry): void {
  Object.assign(entry.row, { requestId: newRequestId(), uploadId: undefined })
  entry.mayHaveRecord = false
}

/** Shows the gateway's "no", after which the user can try again or cancel. False for any other failure. */
export function showRefusal(list: UploadList, entry: UploadEntry, failure: unknown): boolean {
  if (!isFinalRefusal(failure)) return false
  const isGone = entry.row.uploadId !== undefined && isRecordGone(failure)
  if (isGone) forgetRecord(entry)
  list.show(entry, notUploaded(entry, isGone ? undefined : errorText(failure)))
  return true
}

export async function checkUploadRecord(list: UploadList, entry: UploadEntry): Promise<void> {
  const isCurrent = list.beginWork(entry)
  try {
    const receipt = await ensureUploadRecord(list, entry)
    if (isCurrent()) list.applyReceipt(entry, receipt)
  } catch (failure) {
    if (!isCurrent() || showRefusal(list, entry, failure)) return
    list.show(entry, { status: 'uncertain', error: failureText(failure, UploadTexts.statusUnknown) })
  }
}

/** After a cancel that failed, the record tells what became of it. */
async function settleCancel(list: UploadList, entry: UploadEntry, wasRefused: boolean, isCurrent: () => boolean) {
  try {
    const receipt = await ensureUploadRecord(list, entry)
    if (!isCurrent()) return
    // A record that may not be cancelled must not keep the user from sending, whatever becomes of it.
    if (wasRefused && !isFinished(receipt)) list.show(entry, isUnclear(receipt) ? GIVEN_UP : CANCELLED)
    else list.applyReceipt(entry, receipt)
  } catch (failure) {
    if (!isCurrent()) return
    if (isFinalRefusal(failure) || failure instanceof ForeignReceiptError) list.show(entry, CANCELLED)
    else list.show(entry, { status: 'uncertain', error: UploadTexts.cancelUnclear })
  }
}

export async function cancelUploadRecord(list: UploadList, entry: UploadEntry): Promise<void> {
  const isCurrent = list.beginWork(entry)
  if (!entry.mayHaveRecord) return list.show(entry, CANCELLED)
  list.show(entry, { status: 'uncertain', error: UploadTexts.cancelling })

  await entry.creation
  if (!isCurrent()) return
  if (!entry.mayHaveRecord) return list.show(entry, CANCELLED)
  try {
    const id = entry.row.uploadId ?? (await ensureUploadRecord(list, entry)).id
    if (!isCurrent()) return
    const receipt = await requestUploadCancel(id)
    if (isCurrent()) list.applyReceipt(entry, receipt)
  } catch (failure) {
    if (!isCurrent()) return
    if (isRecordGone(failure) || !entry.mayHaveRecord) list.show(entry, CANCELLED)
    else await settleCancel(list, entry, isFinalRefusal(failure), isCurrent)
  }
}
