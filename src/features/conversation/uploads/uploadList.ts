/** The rows of one store: what they show, what is kept of them, and who may still change them. */
import { shallowRef } from 'vue'
import { removePickedCopies } from '@/platform/files/pickedCopies'
import { holdAlone } from '@/platform/holdAlone'
import { credentialHeaders } from '@/services/api/http'
import type { FinishedUpload, UploadReceipt } from '@/services/api/records/uploads'
import { ignore } from '@/utils/attempt'
import { isFinished } from '../transfer/uploadProtocol'
import { currentAuthorization } from '../transfer/workspaceTransfer'
import { restoreRows, saveRows, uploadStorageKey } from './savedUploads'
import { outcomeOfReceipt, type UploadOutcome } from './uploadOutcome'
import { isUnfinished, type UploadEntry, type UploadRow } from './uploadRow'

export type UploadList = ReturnType<typeof createUploadList>

export function releaseFile(entry: UploadEntry): void {
  void removePickedCopies([entry.file?.path])
  entry.file = undefined
}

function shownRow({ row, file }: UploadEntry): UploadRow {
  return { ...row, canRetry: row.status === 'failed' && file !== undefined }
}

/** Signing in again gives the same user another token. */
function currentUser(): string {
  return credentialHeaders().uid ?? currentAuthorization()
}

export function createUploadList(
  firstConversationKey: string,
  onReady: (receipt: FinishedUpload, conversationKey: string) => void,
  /** Told of a row that another browser tab has left behind. */
  onTakenOver: (requestId: string) => void,
) {
  const user = currentUser()
  let conversationKey = firstConversationKey
  const entries: UploadEntry[] = []
  const rows = shallowRef<UploadRow[]>([])
  /** Every request id that a row here has had. */
  const ownIds = new Set<string>()
  /** By request id: how to leave the row to other browser tabs. */
  const holds = new Map<string, () => void>()
  const reportedIds = new Set<string>()
  let isDisposed = false

  /** Once this is false, nothing more is sent, written or reported: the rows belong to another user. */
  const isAlive = () => !isDisposed && currentUser() === user

  function publish(): void {
    if (!isAlive()) return
    rows.value = entries.map(shownRow)
    for (const { row } of entries) {
      ownIds.add(row.requestId)
      if (isUnfinished(row)) hold(row.requestId, ignore)
    }
    save(entries.map(({ row }) => row))
    for (const { row } of entries) if (!isUnfinished(row)) letGo(row.requestId)
  }

  function save(ownRows: UploadEntry['row'][]): void {
    saveRows(uploadStorageKey(conversationKey), ownRows, requestId => ownIds.has(requestId))
  }

  function hold(requestId: string, begin: () => void): void {
    if (holds.has(requestId)) return
    holds.set(requestId, ignore)
    holds.set(requestId, holdAlone(`mirt.upload:${requestId}`, begin))
  }

  function letGo(requestId: string): void {
    holds.get(requestId)?.()
    holds.delete(requestId)
  }

  /** Another browser tab may be at work on some rows. Those stay its own until it has been closed. */
  function takeUpSavedRows(): void {
    const key = uploadStorageKey(conversationKey)
    for (const { requestId } of restoreRows(key)) {
      let isLate = false
      hold(requestId, () => {
        const isWanted = isAlive() && key === uploadStorageKey(conversationKey)
        const row = isWanted && restoreRows(key).find(saved => saved.requestId === requestId)
        if (!row) return letGo(requestId)
        entries.push({ row, token: 0, mayHaveRecord: true })
        publish()
        if (isLate) onTakenOver(requestId)
      })
      isLate = true
    }
  }

  /** The rows join those that are saved for the other conversation. */
  function moveTo(otherConversationKey: string): void {
    if (!isAlive()) return
    save([])
    conversationKey = otherConversationKey
    const moved = entries.splice(0)
    takeUpSavedRows()
    entries.push(...moved)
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
    holds.forEach(release => release())
  }

  takeUpSavedRows()
  return { entries, rows, isAlive, publish, moveTo, beginWork, show, applyReceipt, dispose }
}
