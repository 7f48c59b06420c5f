import { groupThousands, NO_VALUE } from '@/utils/text'
import { decimalToText, parseDecimal, powerOfTen, type DecimalValue } from './decimals'

const SHOWN_DECIMALS = 4

function roundHalfUp(amount: DecimalValue): DecimalValue {
  if (amount.scale <= SHOWN_DECIMALS) return amount
  const step = powerOfTen(amount.scale - SHOWN_DECIMALS)
  return { coefficient: (amount.coefficient + step / BigInt(2)) / step, scale: SHOWN_DECIMALS }
}

/** "1,234.5678 算力". Anything but a decimal text without a minus sign gives the dash. */
export function formatComputeAmount(value: unknown, unit = '算力'): string {
  const amount = parseDecimal(value)
  if (!amount || String(value).trim().startsWith('-')) return NO_VALUE

  const [whole, fraction] = decimalToText(roundHalfUp(amount)).split('.')
  return `${groupThousands(whole)}${fraction ? `.${fraction}` : ''} ${unit}`
}

export function formatCredits(value: unknown, locale: string): string {
  return formatComputeAmount(value, locale === 'en' ? 'Credits' : '算力')
}
