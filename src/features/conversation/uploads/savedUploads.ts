/** The unfinished rows of a composer, kept over a restart. Their files are not kept. */
import { UploadTexts } from './uploadWording'
import { AppConfig } from '@/platform/config'
import { readStorage, removeStorage, writeStorage } from '@/platform/storage'
import { credentialHeaders } from '@/services/api/http'
import { filledText, isCount, isRecord, listOrEmpty, textOf } from '@/utils/values'
import { isUnfinished, type UploadEntry } from './uploadRow'

type Row = UploadEntry['row']

const MAX_SAVED_ROWS = 40

/** Empty for a user without an id, whose rows are not kept. */
export function uploadStorageKey(conversationKey: string): string {
  const { uid } = credentialHeaders()
  // The form in which earlier versions have saved their rows.
  const scope = JSON.stringify([0, conversationKey, null])
  const address = encodeURIComponent(AppConfig.apiBaseUrl)
  return uid ? `mirt.uploads.v1:${address}:${uid}:${encodeURIComponent(scope)}` : ''
}

/** Rows that are not the store's own belong to another browser tab, and stay. */
export function saveRows(key: string, rows: Row[], isOwn: (requestId: string) => boolean): void {
  if (!key) return
  const others = storedItems(key).filter(item => restoredRow(item).some(({ requestId }) => !isOwn(requestId)))
  const records = rows.filter(isUnfinished).map(({ error, ...record }) => record)
  const kept = [...others, ...records].slice(-MAX_SAVED_ROWS)
  if (kept.length > 0) writeStorage(key, kept)
  else removeStorage(key)
}

function storedItems(key: string): unknown[] {
  return listOrEmpty(key && readStorage(key)).slice(-MAX_SAVED_ROWS)
}

function restoredRow(item: unknown): Row[] {
  if (!isRecord(item) || item.status === 'ready' || item.status === 'cancelled') return []
  const { requestId, name, size } = item
  if (typeof requestId !== 'string' || typeof name !== 'string') return []
  if (!isCount(size)) return []

  const file = { requestId, uploadId: filledText(item.uploadId), name, size, type: textOf(item.type) }
  return [{ ...file, cancelRequested: item.cancelRequested === true, status: 'reselect', error: UploadTexts.restored }]
}

export function restoreRows(key: string): Row[] {
  return storedItems(key).flatMap(restoredRow)
}
