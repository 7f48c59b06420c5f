import type { PickedFile } from '@/platform/files/pickedFile'
import type { UploadLimits } from '@/services/api/records/uploads'

type OfferedLimits = Partial<UploadLimits> | undefined
type BatchLimits = Omit<UploadLimits, 'max_references'>

function limitOf(reply: OfferedLimits, name: keyof UploadLimits, minimum: number): number {
  const value = reply?.[name]
  if (typeof value === 'number' && Number.isSafeInteger(value) && value >= minimum) return value
  throw new Error('上传限制无效，请稍后重试')
}

export function readBatchLimits(reply: OfferedLimits): BatchLimits {
  return {
    max_file_bytes: limitOf(reply, 'max_file_bytes', 0),
    max_batch_files: limitOf(reply, 'max_batch_files', 1),
    max_batch_bytes: limitOf(reply, 'max_batch_bytes', 0),
  }
}

export function readUploadLimits(reply: OfferedLimits): UploadLimits {
  return { ...readBatchLimits(reply), max_references: limitOf(reply, 'max_references', 1) }
}

export function assertWithinLimits(files: PickedFile[], limits: BatchLimits): void {
  const fits = ({ size }: PickedFile) => Number.isSafeInteger(size) && size >= 0 && size <= limits.max_file_bytes
  const totalSize = files.reduce((sum, file) => sum + file.size, 0)
  if (files.length > limits.max_batch_files || !files.every(fits) || totalSize > limits.max_batch_bytes) {
    throw new Error('所选文件超出上传限制')
  }
}
