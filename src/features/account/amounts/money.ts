import { groupThousands } from '@/utils/text'

function withTwoDecimals(amount: number): string {
  // From 1e21 up, toFixed answers with an exponent.
  if (amount < 1e21) return amount.toFixed(2)
  const [digits, exponent] = amount.toExponential(100).replace('.', '').split('e+')
  const length = Number(exponent) + 1
  return `${digits.padEnd(length, '0').slice(0, length)}.00`
}

/** "-1,234.50". By hand, because WeChat on Android has no Intl. */
export function formatMoneyText(value?: number | null): string {
  if (value == null || !Number.isFinite(value)) return '--'
  const grouped = groupThousands(withTwoDecimals(Math.abs(value)))
  return value < 0 ? `-${grouped}` : grouped
}
