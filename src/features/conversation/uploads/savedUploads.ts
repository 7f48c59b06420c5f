/** The unfinished rows of a composer, kept over a restart. Their files are not kept. */
import { UploadTexts } from './uploadWording'
import { AppConfig } from '@/platform/config'
import { readStorage, removeStorage, writeStorage } from '@/platform/storage'
import { credentialHeaders } from '@/services/api/http'
import { filledText, isCount, isRecord, textOf } from '@/utils/values'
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

export function saveRows(key: string, rows: Row[]): void {
  if (!key) return
  const records = rows.filter(isUnfinished).map(({ error, ...record }) => record)
  if (records.length > 0) writeStorage(key, records.slice(-MAX_SAVED_ROWS))
  else removeStorage(key)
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
  const stored = key ? readStorage(key) : null
  return Array.isArray(stored) ? stored.slice(-MAX_SAVED_ROWS).flatMap(restoredRow) : []
}
