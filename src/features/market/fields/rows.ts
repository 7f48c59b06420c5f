/** The rows of the summary, the book and the context. */
import type { Market, MarketContextItem, MarketSnapshot } from '@/services/api/records/market'
import { NO_VALUE } from '@/utils/text'
import { ownValue } from '@/utils/values'
import { multiplierOf } from '../bars/turnover'
import { readBook } from '../quotes/book'
import type { MarketBook, MarketBookLevel } from '../quotes/types'
import { formatMarketDecimal, formatMarketField, formatWanYi, keysOf } from './fieldText'
import { MarketFieldLabels } from './labels'

export type BookUnit = 'volume' | 'amount'

/**
 * The order of the keys is the order of the rows. Primary figures are listed even when unknown,
 * further ones only when the quote has them.
 */
const FuturesSummary = {
  primary: keysOf(`
    open high low prev_close previous_settlement settlement amplitude average_price amount volume open_interest
    open_interest_change`),
  further: keysOf(`
    change change_pct limit_up limit_down trading_code contract_multiplier trading_hours has_night_session`),
}

const StockSummary = {
  primary: keysOf(`
    open high low prev_close average_price amplitude total_market_cap float_market_cap amount volume_ratio turnover
    real_turnover_rate`),
  further: keysOf(`
    volume limit_up limit_down ps_ttm pe_ttm pe_static pb float_shares total_shares free_float_shares
    free_float_market_cap eps_ttm bps roe_ttm dividend_ttm dividend_yield_ttm factor_date`),
}

const UnitSuffixes: Record<string, string> = { ratio: '%', days: ' 天', shares: ' 股', currency: ' CNY' }
const UnitDecimals: Record<string, number> = { days: 0, ratio: 2 }
/**
 * Units whose values are shortened with 万 and 亿; other units are written out in full.
 */
const CountedUnits = ['currency', 'shares', 'quantity']

/**
 * Stands in for a missing book, so the rows keep their places and show dashes.
 */
const EMPTY_BOOK = readBook(() => [null, null])
const MAX_BOOK_DECIMALS = 8

/**
 * `count` limits the collapsed list only; the expanded one has all primary figures.
 */
export function marketSummaryRows(quote: MarketSnapshot, market: Market, expanded: boolean, count = 6) {
  const { primary, further } = market === 'future' ? FuturesSummary : StockSummary
  // `!= null` drops both null and undefined but keeps 0 and false, which are real values.
  const keys = expanded ? [...primary, ...further.filter(key => quote[key] != null)] : primary.slice(0, count)
  return keys.map(key => ({ key, label: MarketFieldLabels[key], value: formatMarketField(quote[key], key, market) }))
}

export function contextSectionKeys(market: Market): string[] {
  return market === 'future' ? ['fundamentals', 'positions', 'contracts'] : ['risks', 'events', 'flows']
}

/**
 * A ratio is not multiplied by 100: 0.1234 becomes "0.12%". A unit without an entry gets up to
 * four decimals and no suffix.
 */
function contextValue(value: number, unit = ''): string {
  const numeral = CountedUnits.includes(unit)
    ? formatWanYi(value, 4)
    : formatMarketDecimal(value, 0, ownValue(UnitDecimals, unit) ?? 4)
  return numeral + (ownValue(UnitSuffixes, unit) ?? '')
}

/**
 * The sign is written by hand in front of the absolute value, with a true minus sign: -20,000
 * becomes "−2万".
 */
function signedChange(change: number): string {
  if (change === 0) return '0'
  return (change > 0 ? '+' : '−') + formatWanYi(Math.abs(change))
}

export function contextItemRow(item: MarketContextItem, index: number) {
  const { key = 'other', value, text, ratio, change } = item
  // The text joins the details only beside a value; without one it is the value itself, and would
  // otherwise appear twice.
  const details = [
    value !== undefined && text,
    item.detail,
    item.date?.slice(0, 10),
    ratio !== undefined && `比例：${ratio}%`,
  ]
  // The index keeps ids apart when several items share a key or have none.
  return {
    id: `${key}:${index}`,
    label: ownValue(MarketFieldLabels, key) ?? '其他资料',
    value: value === undefined ? text || NO_VALUE : contextValue(value, item.value_unit),
    detail: details.filter(Boolean).join(' · '),
    change: change === undefined ? '' : signedChange(change),
    severity: item.severity ?? 'normal',
  }
}

/** The asks from the fifth down, so that the best prices meet in the middle. */
export function bookRows(
  book: MarketBook | null,
  market: Market,
  contractMultiplier: number | undefined,
  unit: BookUnit,
) {
  const { asks, bids } = book ?? EMPTY_BOOK
  // Counts the decimals of the price as JavaScript prints it; a null price counts as 0.
  const decimalCounts = [...asks, ...bids].map(({ price }) => String(price).split('.')[1]?.length ?? 0)
  // One number of decimals for the whole book keeps the prices aligned: 10.125 beside 10.13 gives
  // three, so the latter reads 10.130. The limits are 2 and 8.
  const decimals = Math.min(MAX_BOOK_DECIMALS, Math.max(2, ...decimalCounts))
  const multiplier = multiplierOf(market, contractMultiplier)

  function quantityOf({ price, volume }: MarketBookLevel): string {
    if (unit === 'volume') return formatMarketField(volume, 'volume', market)
    // An amount needs all three factors, so one unknown factor gives a dash and not a zero.
    if (price === null || volume === null || multiplier === null) return NO_VALUE
    return formatMarketField(price * volume * multiplier, 'amount', market)
  }

  const rowsOf = (levels: MarketBookLevel[], side: string) =>
    levels.map((level, index) => ({
      label: `${side}${index + 1}`,
      rawPrice: level.price,
      price: level.price === null ? NO_VALUE : formatMarketDecimal(level.price, decimals, decimals),
      quantity: quantityOf(level),
    }))
  // Labels are numbered before the reversal, so 卖1 stays the best ask although it comes last.
  return { asks: rowsOf(asks, '卖').reverse(), bids: rowsOf(bids, '买') }
}
