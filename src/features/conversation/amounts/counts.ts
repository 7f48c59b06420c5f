/** Whole numbers as the app writes them. */
import { groupThousands, NO_VALUE } from '@/utils/text'
import { isCount, isFiniteNumber } from '@/utils/values'

export function formatCount(value: unknown): string {
  return isCount(value) ? groupThousands(String(value)) : NO_VALUE
}

function fromHundredths(hundredths: number): string {
  return (hundredths / 100).toFixed(2).replace(/\.?0{1,2}$/, '')
}

/** In 万, and in 亿 from where 万 would need five digits. */
export function formatTokenCount(count: unknown, fallback = NO_VALUE): string {
  if (!isFiniteNumber(count) || count < 0) return fallback
  if (count === 0) return '0 万'
  if (count < 100) return '<0.01 万'

  const hundredthsOfWan = Math.round(count / 100)
  if (hundredthsOfWan < 1_000_000) return `${fromHundredths(hundredthsOfWan)} 万`
  return `${fromHundredths(Math.round(count / 1_000_000))} 亿`
}
