/** Uploads to the workspace as the gateway tells them. */

export interface UploadLimits {
  max_file_bytes: number
  max_batch_files: number
  max_batch_bytes: number
  max_references: number
}

export interface UploadCreation {
  /** A repeated creation under the same id gives the same record. */
  request_id: string
  name: string
  size: number
  media_type?: string
}

export type UploadRecordStatus = 'pending' | 'uploading' | 'saving' | 'uncertain' | 'ready' | 'failed' | 'cancelled'

/** The upload record, in the state it had when the gateway answered. */
export interface UploadReceipt {
  id: string
  request_id?: string
  name?: string
  size?: number
  status: UploadRecordStatus
  reference?: { kind: 'file'; path: string }
  user_message?: string
}

export interface FinishedUpload extends UploadReceipt {
  status: 'ready'
  reference: { kind: 'file'; path: string }
}
