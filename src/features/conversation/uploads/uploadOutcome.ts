import type { UploadReceipt } from '@/services/api/records/uploads'
import { isFinished, isUnclear } from '../transfer/uploadProtocol'
import type { UploadEntry, UploadStatus } from './uploadRow'
import { UploadTexts } from './uploadWording'

export interface UploadOutcome {
  status: UploadStatus
  error?: string
}

/** The content has not arrived and may be sent: by a retry while the file is held, else after picking it again. */
export function notUploaded(entry: UploadEntry, error = UploadTexts.notUploaded): UploadOutcome {
  return { status: entry.file ? 'failed' : 'reselect', error }
}

export function outcomeOfReceipt(entry: UploadEntry, receipt: UploadReceipt): UploadOutcome {
  const told = receipt.user_message
  if (isFinished(receipt)) return { status: 'ready' }
  if (isUnclear(receipt)) return { status: 'uncertain', error: told ?? UploadTexts.unconfirmed }
  if (receipt.status === 'cancelled') return { status: 'cancelled', error: told ?? UploadTexts.cancelled }
  return notUploaded(entry, told)
}
