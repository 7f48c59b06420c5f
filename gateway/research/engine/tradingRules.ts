/** What a strategy wants to hold. With `fast` and `slow` it follows two averages; otherwise it rotates. */
import type { BacktestParameters } from '../../../src/services/api/records/research'
import { closesOf } from '../../prices/history'
import { instrumentsOf, type Instrument, type Market } from '../../prices/instruments'
import { momentum, movingAverage, signalOf, tunablesOf, windowOf } from './source'

export interface BacktestInput {
  market: Market
  code: string
  parameters: BacktestParameters
  /** The source of the bound factor version, which then ranks the candidates. */
  factorCode?: string
}

/** Long or short. */
export type Direction = 1 | -1

export interface TradingRule {
  /** Into how many equal parts the account is divided. */
  slots: number
  /** Trading days between two decisions. */
  interval: number
  reasons: { enter: string; leave: string }
  /** Decided at the close of this day, for the next. */
  targets(dayIndex: number, held: ReadonlySet<Instrument>): Map<Instrument, Direction>
}

/** The instruments that the source names, else the usual ones of its market. */
function universeOf({ market, code, parameters }: BacktestInput): Instrument[] {
  const all = instrumentsOf(market)
  if (market === 'etf') return all.filter(({ symbol }) => parameters.symbols?.includes(symbol))
  const named = all.filter(({ symbol, product }) =>
    product ? new RegExp(`["']${product}(_DOMINANT|\\d|["'])`).test(code) : code.includes(symbol),
  )
  if (named.length) return named
  return market === 'future' ? all.slice(0, 1) : all.filter(({ size }) => size === 'large')
}

export function tradingRuleOf(input: BacktestInput): TradingRule {
  const { fast, slow, window, holdings, rebalance_days } = tunablesOf(input.code)
  const universe = universeOf(input)
  const slots = Math.min(universe.length, windowOf(holdings, 3))
  const score = input.factorCode ? signalOf(input.factorCode) : momentum(windowOf(window ?? slow, 20))

  function ranked(candidates: Instrument[], dayIndex: number): Instrument[] {
    const scores = new Map(candidates.map(instrument => [instrument, score(instrument, dayIndex)]))
    return [...scores].sort((a, b) => b[1] - a[1]).map(([instrument]) => instrument)
  }

  function trend(instrument: Instrument, dayIndex: number): Direction {
    const average = (days: number) => movingAverage(closesOf(instrument), dayIndex, days)
    return average(windowOf(fast, 5)) > average(windowOf(slow ?? window, 20)) ? 1 : -1
  }

  const long = (chosen: Instrument[]) => new Map<Instrument, Direction>(chosen.slice(0, slots).map(one => [one, 1]))

  if (input.market === 'future') {
    return {
      slots: universe.length,
      interval: windowOf(rebalance_days, 1),
      reasons: { enter: '趋势确认', leave: '趋势反转' },
      targets: dayIndex => new Map(universe.map(instrument => [instrument, trend(instrument, dayIndex)])),
    }
  }
  if (fast === undefined || slow === undefined) {
    return {
      slots,
      interval: windowOf(rebalance_days, 20),
      reasons: { enter: '排名进入前列', leave: '排名跌出前列' },
      targets: dayIndex => long(ranked(universe, dayIndex)),
    }
  }
  return {
    slots,
    interval: windowOf(rebalance_days, 1),
    reasons: { enter: '均线金叉', leave: '均线死叉' },
    targets(dayIndex, held) {
      const rising = universe.filter(instrument => trend(instrument, dayIndex) === 1)
      return long([
        ...rising.filter(one => held.has(one)),
        ...ranked(
          rising.filter(one => !held.has(one)),
          dayIndex,
        ),
      ])
    },
  }
}
