/*
 * Holds the wording that the upload code shares, and turns a row's status and size into the short
 * texts to show for it.
 */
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

/** What a row or its list tells beyond the status. */
export const UploadTexts = {
  restored: '文件数据已释放，请检查保存状态或重新选择原文件。',
  contentChanged: '所选文件内容已变化，请重新选择原文件',
  checkingReceipt: '上传结果待确认，正在核对回执。',
  unfinished: '上传未完成，请检查上传状态。',
  givenUp: '不会发送，但可能仍会存入工作区。',
  statusUnknown: '上传状态暂不可用',
  cancelUnclear: '取消结果待确认，请检查上传状态。',
  cancelling: '正在确认取消结果…',
  notUploaded: '文件尚未上传，请重试或重新选择。',
  unconfirmed: '保存结果待确认，请先检查状态。',
  cancelled: '已取消上传，请重新选择文件。',
  anotherFile: '请重新选择同名、同大小的原文件；其它文件请作为新上传添加',
  actionFailed: '上传操作未完成',
}

/**
 * The row's own error replaces the label of its status. A ready row has no label, so without an
 * error it gives an empty text.
 */
export function statusLine(row: UploadRow): string {
  return row.error || (UploadStatusLabels[row.status] ?? '')
}

/**
 * One decimal below 10 MB, none from there on: 1572864 bytes give "1.5 MB".
 */
export function uploadSizeText(bytes: number): string {
  if (bytes < KILOBYTE) return `${bytes} B`
  return `${(bytes / MEGABYTE).toFixed(bytes < 10 * MEGABYTE ? 1 : 0)} MB`
}
