/** The chart's figures as text. The units round the digits that a number prints with: 1.005 gives 1.01. */
import { roundedMagnitude, withoutTrailingZeros } from '@/features/research/results/format/numberText'
import { groupThousands } from '@/utils/text'

const UnitNames = ['', '万', '亿', '万亿']
const UNIT_DIGITS = 4

export const formatFixedGrouped = (value: number, decimals: number) => groupThousands(value.toFixed(decimals))

/** The point is moved in the text, because a division would change the digits. */
function inUnit(size: number, unit: number): string {
  const [digits, exponent = '0'] = String(size).split('e')
  return withoutTrailingZeros(roundedMagnitude(Number(`${digits}e${Number(exponent) - unit * UNIT_DIGITS}`), 2))
}

export function formatChineseUnits(value: number): string {
  if (Number.isNaN(value)) return 'NaN'
  const sign = value < 0 || Object.is(value, -0) ? '-' : ''
  const size = Math.abs(value)
  if (size === Infinity) return `${sign}∞`

  let unit = [1e4, 1e8, 1e12].filter(threshold => size >= threshold).length
  let numeral = inUnit(size, unit)
  if (numeral === '10000' && unit < UnitNames.length - 1) numeral = inUnit(size, ++unit)
  return sign + (Number(numeral) >= 1e4 ? groupThousands(numeral) : numeral) + UnitNames[unit]
}

/** A whole number. Only one without a unit is grouped: "1,234", but "1234.5万". */
export function formatRoundedChineseUnits(value: number): string {
  const whole = Number(value.toFixed(0))
  const text = formatChineseUnits(whole)
  return Math.abs(whole) < 1e4 ? groupThousands(text) : text
}
