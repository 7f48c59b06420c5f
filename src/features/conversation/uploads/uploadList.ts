/** The rows of one store: what they show, what is kept of them, and who may still change them. */
import { shallowRef } from 'vue'
import { removePickedCopies } from '@/platform/files/pickedCopies'
import type { FinishedUpload, UploadReceipt } from '@/services/api/records/uploads'
import { uploadAuthorization } from '../transfer/uploadFiles'
import { isFinished } from '../transfer/uploadProtocol'
import { currentAuthorization } from '../transfer/workspaceTransfer'
import { restoreRows, saveRows, uploadStorageKey } from './savedUploads'
import { isUnfinished, outcomeOfReceipt, type UploadEntry, type UploadOutcome, type UploadRow } from './uploadRow'

export type UploadList = ReturnType<typeof createUploadList>

export function releaseFile(entry: UploadEntry): void {
  void removePickedCopies([entry.file?.path])
  entry.file = undefined
}

function shownRow({ row, file }: UploadEntry): UploadRow {
  return { ...row, canRetry: row.status === 'failed' && file !== undefined }
}

function restoreEntries(conversationKey: string): UploadEntry[] {
  return restoreRows(uploadStorageKey(conversationKey)).map(row => ({ row, token: 0, mayHaveRecord: true }))
}

export function createUploadList(
  firstConversationKey: string,
  onReady: (receipt: FinishedUpload, conversationKey: string) => void,
) {
  const account = uploadAuthorization()
  let conversationKey = firstConversationKey
  const entries = restoreEntries(conversationKey)
  const rows = shallowRef(entries.map(shownRow))
  const reportedIds = new Set<string>()
  let isDisposed = false

  /** Once this is false, nothing more is sent, written or reported: the rows belong to another user. */
  const isAlive = () => !isDisposed && currentAuthorization() === account

  function publish(): void {
    if (!isAlive()) return
    rows.value = entries.map(shownRow)
    saveRows(
      uploadStorageKey(conversationKey),
      entries.map(entry => entry.row),
    )
  }

  /** The rows join those that are saved for the other conversation. */
  function moveTo(otherConversationKey: string): void {
    if (!isAlive()) return
    saveRows(uploadStorageKey(conversationKey), [])
    conversationKey = otherConversationKey
    entries.unshift(...restoreEntries(conversationKey))
    publish()
  }

  /** Stops whatever was under way for the row. The returned test tells whether this work is still the latest. */
  function beginWork(entry: UploadEntry): () => boolean {
    const token = ++entry.token
    entry.abort?.()
    entry.abort = undefined
    return () => isAlive() && entry.token === token
  }

  function show(entry: UploadEntry, { status, error }: UploadOutcome): void {
    Object.assign(entry.row, { status, error })
    if (!isUnfinished(entry.row)) releaseFile(entry)
    publish()
  }

  function applyReceipt(entry: UploadEntry, receipt: UploadReceipt): void {
    entry.row.uploadId = receipt.id
    if (isFinished(receipt) && !reportedIds.has(receipt.id)) {
      reportedIds.add(receipt.id)
      onReady({ ...receipt, name: receipt.name ?? entry.row.name }, conversationKey)
    }
    show(entry, outcomeOfReceipt(entry, receipt))
  }

  function dispose(): void {
    isDisposed = true
    for (const entry of entries) {
      beginWork(entry)
      releaseFile(entry)
    }
  }

  return { entries, rows, isAlive, publish, moveTo, beginWork, show, applyReceipt, dispose }
}
