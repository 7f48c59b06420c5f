import type { UploadRow, UploadStatus } from './uploadRow'

const KILOBYTE = 1024
const MEGABYTE = 1024 * KILOBYTE

const UploadStatusLabels: Partial<Record<UploadStatus, string>> = {
  pending: '准备中',
  uploading: '上传中',
  failed: '上传失败',
  uncertain: '保存结果待确认',
  reselect: '需要重新选择原文件',
  cancelled: '已取消',
}

export function statusLine(row: UploadRow): string {
  return row.error || (UploadStatusLabels[row.status] ?? '')
}

export function uploadSizeText(bytes: number): string {
  if (bytes < KILOBYTE) return `${bytes} B`
  return `${(bytes / MEGABYTE).toFixed(bytes < 10 * MEGABYTE ? 1 : 0)} MB`
}
