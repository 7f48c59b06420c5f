/** Finished uploads whose conversation was not on screen, kept over a restart until they join its message. */
import { readStorage, removeStorage, writeStorage } from '@/platform/storage'
import type { FinishedUpload } from '@/services/api/records/uploads'
import { list, shaped, text } from '@/services/api/shape'
import { parkedUploadsStorageKey } from '@/stores/userStorage'

export interface ParkedUpload {
  conversationKey: string
  receipt: FinishedUpload
}

const MAX_SAVED_UPLOADS = 40

const receiptIn = shaped({ name: text, reference: shaped({ kind: text, path: text }, 'path') }, 'reference')
const savedUploadsIn = list(shaped({ conversationKey: text, receipt: receiptIn }, 'receipt'))

export function readParkedUploads(userId: string): ParkedUpload[] {
  return (userId && (savedUploadsIn(readStorage(parkedUploadsStorageKey(userId))) as ParkedUpload[] | undefined)) || []
}

export function saveParkedUploads(userId: string, uploads: ParkedUpload[]): void {
  if (!userId) return
  if (uploads.length > 0) writeStorage(parkedUploadsStorageKey(userId), uploads.slice(-MAX_SAVED_UPLOADS))
  else removeStorage(parkedUploadsStorageKey(userId))
}
