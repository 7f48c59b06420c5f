/** The figures of quote, book and context as text. They round the binary value: 1.005 gives 1.00. */
import { fixedPointText } from '@/features/research/results/format/numberText'
import { beijingDateTime } from '@/features/research/results/format/researchTime'
import type { Market } from '@/services/api/records/market'
import { groupThousands, NO_VALUE } from '@/utils/text'
import { filledText, isFiniteNumber } from '@/utils/values'

/**
 * Empty when the value is unchanged or cannot be compared.
 */
export type Tone = 'up' | 'down' | ''

/**
 * Splits at any white space, so a list of keys may run over several lines.
 */
export const keysOf = (text: string) => text.trim().split(/\s+/)

/**
 * These get the decimals of their market and neither grouping nor a unit. A key in none of the
 * lists is written with up to two decimals.
 */
const PriceFieldKeys = keysOf(`
  last_price open high low prev_close previous_settlement settlement average_price vwap limit_up limit_down change
  high_52w low_52w`)
const PercentFieldKeys = keysOf('change_pct amplitude turnover real_turnover_rate roe_ttm dividend_yield_ttm')
const ShareCountFieldKeys = keysOf('total_shares float_shares free_float_shares')
const BigNumberFieldKeys = [
  ...keysOf('amount volume open_interest open_interest_change'),
  ...keysOf('total_market_cap float_market_cap free_float_market_cap market_cap'),
  ...ShareCountFieldKeys,
]
export const ChangeFieldKeys = ['change', 'change_pct']

const PriceDecimals: Record<Market, [fewest: number, most: number]> = { stock: [2, 2], etf: [3, 3], future: [0, 3] }
/**
 * The largest must come first, because bigUnitOf takes the first unit that fits.
 */
const BigUnits = [
  { size: 1e8, name: '亿' },
  { size: 1e4, name: '万' },
]
const SHARES_PER_LOT = 100

/**
 * Goes by the absolute value, so falls are shortened too; undefined below 10,000.
 */
const bigUnitOf = (value: number) => BigUnits.find(({ size }) => Math.abs(value) >= size)

/** Volumes are shown in 手. Those of futures arrive so, the others in shares. */
export const volumeInLots = (volume: number, market: Market) => (market === 'future' ? volume : volume / SHARES_PER_LOT)

export function formatMarketDecimal(value: number, minDecimals = 0, maxDecimals = 2, group = true): string {
  const numeral = fixedPointText(value, minDecimals, maxDecimals)
  return group ? groupThousands(numeral) : numeral
}

/**
 * Drops trailing zeros, unlike the market fields: 12,000 gives 1.2万 here and 1.20万 as an amount.
 */
export function formatWanYi(value: number, decimals = 2): string {
  const unit = bigUnitOf(value)
  if (!unit) return formatMarketDecimal(value, 0, decimals)
  return formatMarketDecimal(value / unit.size, 0, decimals, false) + unit.name
}

/**
 * `unit` is false for a key that is not shortened and undefined for a small value; both end in the
 * plain numeral.
 */
function numeralOf(value: number, key: string, market: Market): string {
  if (PriceFieldKeys.includes(key)) return formatMarketDecimal(value, ...PriceDecimals[market], false)
  const unit = BigNumberFieldKeys.includes(key) && bigUnitOf(value)
  return unit ? formatMarketDecimal(value / unit.size, 2, 2, false) + unit.name : formatMarketDecimal(value)
}

function unitOf(key: string): string {
  if (PercentFieldKeys.includes(key)) return '%'
  if (ShareCountFieldKeys.includes(key)) return '股'
  return key === 'volume' ? '手' : ''
}

/**
 * Volumes become lots before the unit is chosen: 1,500,000 shares of a stock are 15,000 lots and
 * read 1.50万手. Just the plus sign is added here, as a minus comes with the numeral.
 */
export function formatMarketField(value: unknown, key: string, market: Market): string {
  if (typeof value === 'boolean') return value ? '是' : '否'
  if (!isFiniteNumber(value)) return filledText(value) ?? NO_VALUE
  const sign = value > 0 && ChangeFieldKeys.includes(key) ? '+' : ''
  return sign + numeralOf(key === 'volume' ? volumeInLots(value, market) : value, key, market) + unitOf(key)
}

export function formatMarketTime(time: number | null | undefined): string {
  // A missing time goes in as NaN, and `||` rather than `??` also replaces an empty text.
  return beijingDateTime(time ?? NaN) || NO_VALUE
}

/**
 * Compares the unrounded numbers, so two that read alike can still have a tone.
 */
export function toneAgainst(value: unknown, base: number | null): Tone {
  if (!isFiniteNumber(value) || base === null || value === base) return ''
  return value > base ? 'up' : 'down'
}
