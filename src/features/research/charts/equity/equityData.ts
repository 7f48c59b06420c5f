/** Reads a merged chart and its run into what the curve, its tooltip and the report draw. */
import { objectOrEmpty, ownValue, recordsIn, toNumberOrNull } from '@/utils/values'
import { BenchmarkLabels } from '../../results/format/labels'
import { lastNumber, valueText } from '../../results/format/looseValues'
import { parseResearchTime } from '../../results/format/researchTime'
import type { ExtentPoint } from '../axes/extents'

export const EQUITY_NAME = '账户净值'
export const UNNAMED_BENCHMARK = '基准权益'
/** The axes count in 万. */
export const YUAN_PER_UNIT = 10_000

export const EquitySeriesIds = {
  line: 'strategy-equity-line',
  benchmark: 'strategy-equity-benchmark',
  buy: 'strategy-equity-buys',
  sell: 'strategy-equity-sells',
  both: 'strategy-equity-both',
}

const backtestOf = (run: unknown) => objectOrEmpty(objectOrEmpty(objectOrEmpty(run).parameters).backtest)

/** Oldest first, with the instant as `x`. An equity that cannot be read is a gap. */
export function curvePoints(list: unknown): ExtentPoint[] {
  const points = recordsIn(list).flatMap(point => {
    const x = parseResearchTime(point.ts)
    return x === null ? [] : [{ x, y: lastNumber(point.equity), breakBefore: point.break_before === true }]
  })
  return points.sort((a, b) => a.x - b.x)
}

/** Without it there is no profit and no return. */
export function initialBalance(run: unknown): number | null {
  const balance = toNumberOrNull(backtestOf(run).init_balance ?? objectOrEmpty(objectOrEmpty(run).params).init_balance)
  return balance !== null && balance > 0 ? balance : null
}

/** Empty when neither the chart nor the run names its benchmark. */
export function benchmarkName(chart: unknown, run: unknown): string {
  const benchmark = objectOrEmpty(objectOrEmpty(chart).benchmark)
  const symbol = valueText(benchmark.standard_symbol || benchmark.symbol || backtestOf(run).standard_symbol)
  return ownValue(BenchmarkLabels, symbol) ?? symbol
}
