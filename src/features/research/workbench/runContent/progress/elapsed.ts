import { NO_VALUE } from '@/utils/text'

export function formatElapsed(ms: number | null): string {
  if (ms === null || !Number.isFinite(ms) || ms < 0) return NO_VALUE
  const seconds = Math.floor(ms / 1000)
  if (seconds < 1) return '< 1 秒'
  if (seconds < 60) return `${seconds} 秒`
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return `${minutes} 分${seconds % 60 ? ` ${seconds % 60} 秒` : ''}`
  return `${Math.floor(minutes / 60)} 小时${minutes % 60 ? ` ${minutes % 60} 分` : ''}`
}

/** Negative when the end lies before the start, which `formatElapsed` shows as unknown. */
export function spanBetween(start: number | null, end: number | null): number | null {
  return start === null || end === null ? null : end - start
}
