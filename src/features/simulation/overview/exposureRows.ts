/*
 * Turns an account's funds and positions into labelled figures on exposure, with one set of rows
 * for futures and another for stocks. Amounts pass through a shared row builder that parses the
 * raw field and picks text and tone, so an unreadable field shows a placeholder instead of a zero.
 * Ratios not taken directly from the funds are computed here from equity and market values.
 */
import { NO_VALUE } from '@/utils/text'
import { toNumberOrNull } from '@/utils/values'
import type { SimulationFunds, SimulationMarket, SimulationPosition } from '../api/records'
import { formatFixedNumber, formatPercent, formatTrimmedNumber, signTone } from '../format/numbers'
import type { Figure } from './figure'
import { accountEquity } from './funds'

const Formats = {
  money: formatFixedNumber,
  pct: formatPercent,
  // The lambdas fix the digits at 2; the money and percent formatters are used with their
  // defaults.
  num: (value: number) => formatTrimmedNumber(value, 2),
  x: (value: number) => `${formatTrimmedNumber(value, 2)}×`,
}

interface RowOptions {
  kind?: keyof typeof Formats
  metric?: string
  note?: string
  isToned?: boolean
}

/**
 * Takes `unknown` so that raw fields and computed numbers go through the same parsing. Null, and
 * only null, becomes the placeholder; a real 0 is formatted like any other amount.
 */
function row(label: string, amount: unknown, { kind = 'money', metric, note = '', isToned }: RowOptions = {}): Figure {
  const value = toNumberOrNull(amount)
  const text = value === null ? NO_VALUE : Formats[kind](value)
  return { label, metric, value, text, note, tone: isToned ? signTone(value) : undefined }
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)
/**
 * For sums and comparisons only, where a missing field may count as nothing. A displayed amount
 * goes to `row` unparsed, so that its absence stays visible.
 */
const orZero = (value: unknown) => toNumberOrNull(value) ?? 0

function shareOfEquity(amount: number | null, funds: SimulationFunds): number | null {
  const equity = accountEquity(funds)
  // Equity of 0 gives null like unknown equity, which avoids a division by zero.
  return amount !== null && equity ? amount / equity : null
}

/** The sum of the squared shares of the positions, long and short alike. */
function concentration(positions: readonly SimulationPosition[]): number | null {
  // Absolute values keep a short position from cancelling a long one. Holdings of 600,000, 300,000
  // and -100,000 have shares of 0.6, 0.3 and 0.1, giving 0.36 + 0.09 + 0.01 = 0.46. A single
  // position gives 1; no positions, or none with a value, give null.
  const values = positions.map(position => Math.abs(orZero(position.marketValue)))
  const total = sum(values)
  return total ? sum(values.map(value => (value / total) ** 2)) : null
}

function futuresRows(funds: SimulationFunds, positions: readonly SimulationPosition[]): Figure[] {
  const [long, short] = [funds.buyMarketValue, funds.sellMarketValue].map(toNumberOrNull)
  // Both sides must be known, as treating a missing one as 0 would overstate the exposure. Long
  // 800,000 and short 300,000 on equity of 1,000,000 give 0.5; a negative result means net short.
  const netExposure = shareOfEquity(long !== null && short !== null ? long - short : null, funds)
  // The ratio is a fraction, so 1.2 is marked and exactly 1 is not. A missing ratio counts as 0
  // and gets no mark.
  const marginNote = orZero(funds.marginRatio) > 1 ? '超 100%' : ''
  return [
    row('保证金占用率', funds.marginRatio, { kind: 'pct', metric: 'marginRatio', note: marginNote }),
    row('杠杆倍数', funds.contractLeverage, { kind: 'x', metric: 'leverage' }),
    row('净敞口率', netExposure, { kind: 'pct', metric: 'netExposure', isToned: true }),
    row('品种集中度 HHI', concentration(positions), { kind: 'num', metric: 'hhi' }),
    row('多头市值', long),
    row('空头市值', short),
    row('占用保证金', funds.margin),
    row('可用资金', funds.availableFunds),
    row('累计手续费', funds.cumulativeCost, { note: '成立以来 · 实时' }),
    row('当日盈亏', funds.dailyPnl, { isToned: true }),
    row('当日收益率', funds.todayReturnRate, { kind: 'pct', metric: 'todayReturn', note: '较上日结算', isToned: true }),
    row('上日结算权益', funds.yesTotalCapital, { note: '当日盈亏由此起算' }),
  ]
}

function stockRows(funds: SimulationFunds, positions: readonly SimulationPosition[]): Figure[] {
  // Volume open to sale times last price: 500 shares at 12.4 add 6,200. A position lacking either
  // number adds 0, but an account with no positions shows the placeholder rather than 0.
  const sellable = positions.map(position => orZero(position.availVolume) * orZero(position.lastPrice))
  return [
    row('总资产', accountEquity(funds)),
    row('可用资金', funds.availableFunds),
    row('持仓市值', funds.marketValue),
    row('仓位比例', funds.positionRatio, { kind: 'pct', metric: 'positionRatio' }),
    row('现金比例', shareOfEquity(toNumberOrNull(funds.availableFunds), funds), { kind: 'pct', metric: 'cashRatio' }),
    row('冻结资金', funds.frozenCapital),
    row('个股集中度', concentration(positions), { kind: 'num', metric: 'hhi' }),
    row('T+1 可卖市值', positions.length > 0 ? sum(sellable) : null, { metric: 'sellableValue' }),
    row('累计手续费', funds.totalCommission),
  ]
}

export function exposureRows(
  funds: SimulationFunds,
  positions: readonly SimulationPosition[],
  market: SimulationMarket,
): Figure[] {
  // Both builders share one signature, so the market only selects between them; whatever is not
  // 'future' gets the stock rows.
  return (market === 'future' ? futuresRows : stockRows)(funds, positions)
}
