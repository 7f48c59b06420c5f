import type { PickedFile } from '@/platform/files/pickedFile'

export type UploadStatus = 'pending' | 'uploading' | 'ready' | 'failed' | 'uncertain' | 'reselect' | 'cancelled'

export type UploadAction = 'retry' | 'check' | 'reselect' | 'cancel'

/** One picked file as the list shows it. */
export interface UploadRow {
  /** Stays through every retry, check and cancel, so that they all mean the same record. */
  requestId: string
  uploadId?: string
  name: string
  size: number
  type?: string
  status: UploadStatus
  /** Shown in place of the status label. */
  error?: string
  canRetry: boolean
  /** A check completes the cancel instead of reading the record. */
  cancelRequested: boolean
}

/** A row with what only the running app knows of it. */
export interface UploadEntry {
  row: Omit<UploadRow, 'canRetry'>
  /** Held only while it may still have to be sent. */
  file?: PickedFile
  /** Of the content that the first attempt read; every later one must read the same. */
  fingerprint?: string
  /** Raised by each attempt, check and cancel. Only the latest may still change the row. */
  token: number
  /** False while it is certain that the gateway holds no record under the request id. */
  mayHaveRecord: boolean
  /** The creation under way. A cancel waits for it, or it would come before the record exists. */
  creation?: Promise<unknown>
  /** Aborts the content while it is being sent. */
  abort?: () => void
}

export function isUnfinished({ status }: Pick<UploadRow, 'status'>): boolean {
  return status !== 'ready' && status !== 'cancelled'
}
