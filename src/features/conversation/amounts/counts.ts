/** Whole numbers as the app writes them. */
import { isCount } from '@/utils/values'

/** What stands for a figure that is not known. Never a zero. */
export const MISSING_FIGURE = '—'

export function groupDigits(digits: string): string {
  const head = digits.length % 3 || 3
  return digits.slice(0, head) + digits.slice(head).replace(/\d{3}/g, ',$&')
}

export function formatCount(value: unknown): string {
  return isCount(value) ? groupDigits(String(value)) : MISSING_FIGURE
}

function fromHundredths(hundredths: number): string {
  return (hundredths / 100).toFixed(2).replace(/\.?0{1,2}$/, '')
}

/** In 万, and in 亿 from where 万 would need five digits. */
export function formatTokenCount(count: unknown, fallback = MISSING_FIGURE): string {
  if (typeof count !== 'number' || !Number.isFinite(count) || count < 0) return fallback
  if (count === 0) return '0 万'
  if (count < 100) return '<0.01 万'

  const hundredthsOfWan = Math.round(count / 100)
  if (hundredthsOfWan < 1_000_000) return `${fromHundredths(hundredthsOfWan)} 万`
  return `${fromHundredths(Math.round(count / 1_000_000))} 亿`
}
