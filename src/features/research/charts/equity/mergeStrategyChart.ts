/** The curve of a backtest comes from three sources that overlap: live points, the fetched chart, the last merge. */
import type { EquityChart } from '@/services/api/records/research'
import {
  filledText,
  isRecord,
  listOrEmpty,
  objectOrEmpty,
  recordsIn,
  toNumberOrNull,
  type UnknownRecord,
} from '@/utils/values'
import { firstPresent, isFilled, valueText } from '../../results/format/looseValues'
import { beijingDay, parseResearchTime } from '../../results/format/researchTime'
import { isActiveRunStatus } from '../../results/runStatus'

type MaybeChart = EquityChart | null | undefined

/**
 * `ts` keeps the form it came in. The break is either true or absent.
 */
interface EquityPoint {
  ts: string | number
  equity: number | null
  break_before?: true
}

/** Each point under its instant; those without a readable time are left out. */
function pointsByInstant(list: unknown): [instant: number, point: EquityPoint][] {
  return listOrEmpty(list).flatMap(entry => {
    // An entry may be a pair of time and equity or a record with one of several field names.
    const given: UnknownRecord = Array.isArray(entry) ? { ts: entry[0], equity: entry[1] } : objectOrEmpty(entry)
    const time = firstPresent(given, ['ts', 'date', 'time'])
    const ts = typeof time === 'number' ? time : valueText(time)
    const instant = parseResearchTime(ts)
    if (instant === null) return []

    // An unreadable equity stays as null, so the point survives as a gap in the curve.
    const point: EquityPoint = { ts, equity: toNumberOrNull(firstPresent(given, ['equity', 'value', 'v'])) }
    if (given.break_before === true || given.breakBefore === true) point.break_before = true
    return [[instant, point]]
  })
}

function mergeTradeDays(isLive: boolean, preview: UnknownRecord, fetched: MaybeChart, previous: MaybeChart) {
  // A complete chart has the final list, so nothing is merged into it.
  if (fetched?.complete === true && Array.isArray(fetched.trade_days)) return fetched.trade_days

  // The newest source comes last: the preview while the run goes on, the fetched chart once it has ended.
  const sources = isLive ? [previous, fetched, preview] : [previous, preview, fetched]
  const lists = sources.map(source => source?.trade_days).filter(Array.isArray)
  // Undefined tells the caller to leave the chart's own trade days as they are.
  if (lists.length === 0) return undefined

  // A later list replaces the whole entry of a day, as a map keeps the last value for a key.
  const byDay = new Map(
    lists
      .flat()
      .filter(isRecord)
      .map(entry => [valueText(entry.day) || beijingDay(entry.ts), entry]),
  )
  // Entries without a day of their own or a readable time share the empty key.
  byDay.delete('')
  return [...byDay.keys()].sort().map(day => byDay.get(day))
}

function coverSameRange(first: EquityChart, second: EquityChart): boolean {
  const [one, other] = [first, second].map(chart => objectOrEmpty(chart.requested_range ?? chart.range))
  return ['from', 'to'].every(bound => {
    // A bound missing on both sides counts as equal. Missing on one side, or unreadable on both,
    // it does not.
    if (!isFilled(one[bound]) && !isFilled(other[bound])) return true
    const instant = parseResearchTime(one[bound])
    return instant !== null && instant === parseResearchTime(other[bound])
  })
}

/** Just after a run has ended the gateway may not have stored its curve yet; what was shown then stays. */
function finishedChart(fetched: EquityChart, previous: MaybeChart): EquityChart {
  // An empty chart marked complete is accepted as the result.
  const isStillEmpty = fetched.complete !== true && Array.isArray(fetched.points) && fetched.points.length === 0
  if (!isStillEmpty || !previous) return fetched

  // A missing strategy id on either side is no evidence of a difference.
  const isSameStrategy = !fetched.strategy_id || !previous.strategy_id || fetched.strategy_id === previous.strategy_id
  const hadCurve = recordsIn(previous.points).some(point => toNumberOrNull(point.equity) !== null)
  const keepsPoints = isSameStrategy && hadCurve && coverSameRange(fetched, previous)
  return keepsPoints ? { ...fetched, points: previous.points } : fetched
}

function liveChart(run: UnknownRecord, fetched: MaybeChart, previous: MaybeChart): EquityChart | null {
  const preview = objectOrEmpty(run.performance_preview)
  // The run's own equity list wins; the preview's curve serves when that list is empty.
  const live = pointsByInstant(listOrEmpty(run.equity).length > 0 ? run.equity : preview.curve)
  if (live.length === 0) return null

  const range = objectOrEmpty(fetched?.range)
  const [from, to] = [range.from, range.to].map(bound => filledText(bound)?.slice(0, 10))
  // Days compare correctly as text, and a missing bound leaves its side open.
  const isInRange = (day: string) => !(from && day < from) && !(to && day > to)
  // Keyed by instant, so the same moment written in two ways is one point. Live points overwrite
  // fetched ones, and those the previous ones: 100 before and 105 live gives 105.
  const merged = new Map([...pointsByInstant(previous?.points), ...pointsByInstant(fetched?.points), ...live])
  // The map keeps the order of insertion, so the points still have to be sorted by time.
  const points = [...merged]
    .filter(([instant]) => isInRange(beijingDay(instant)))
    .sort(([a], [b]) => a - b)
    .map(([, point]) => point)
  if (points.length === 0) return null

  const counts = [
    objectOrEmpty(objectOrEmpty(run.live_windows).equity).total,
    preview.source_count,
    fetched?.source_count,
  ]
  // Never below the number of points held: 300 points with a reported 1,200 give 1,200.
  const count = Math.max(points.length, ...counts.map(each => toNumberOrNull(each) ?? 0))
  // The fields after the spreads must stay there to override both charts. The benchmark is named
  // because an empty one in the fetched chart would otherwise hide the previous one.
  return {
    ...previous,
    ...fetched,
    run_id: runIdOf(run),
    points,
    source_count: count,
    total_count: count,
    complete: false,
    sampled: fetched?.sampled === true || preview.sampled === true,
    benchmark: fetched?.benchmark ?? previous?.benchmark,
  }
}

function runIdOf(run: UnknownRecord): string {
  return valueText(run.run_id ?? run.id)
}

/** `lastMerged` is the result of the call before, for the same attempt of the run. */
export function mergeStrategyChart(
  value: unknown,
  fetchedChart: MaybeChart,
  lastMerged: MaybeChart,
): EquityChart | null {
  const run = objectOrEmpty(value)
  // A chart without a run id is accepted; one that names another run is dropped.
  const isOfRun = (chart: MaybeChart) => !chart?.run_id || valueText(chart.run_id) === runIdOf(run)
  const [fetched, previous] = [fetchedChart, lastMerged].map(chart => (isOfRun(chart) ? chart : null))
  const isLive = isActiveRunStatus(run.status)

  // An ended run without a fetched chart also takes the live path, so its last preview can still
  // be drawn.
  const chart =
    fetched && !isLive ? finishedChart(fetched, previous) : (liveChart(run, fetched, previous) ?? fetched ?? previous)
  if (!chart) return null
  const tradeDays = mergeTradeDays(isLive, objectOrEmpty(run.performance_preview), fetched, previous)
  return tradeDays && tradeDays !== chart.trade_days ? { ...chart, trade_days: tradeDays } : chart
}
