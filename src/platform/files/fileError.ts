import { filledText, isRecord } from '@/utils/values'

/** The failure of a platform call as an error with the platform's own message. */
export function platformFileError(failure: unknown, fallback = '文件操作失败'): Error {
  const message = isRecord(failure) ? (filledText(failure.errMsg) ?? filledText(failure.message)) : undefined
  return new Error(message ?? fallback)
}

export function downloadRefused(status: number | undefined): Error {
  return new Error(`下载失败（HTTP ${status || '无响应'}）`)
}
