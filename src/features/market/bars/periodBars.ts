/** Carries today's minute bars into the loaded bars of a longer period. */
import type { Market, MarketBar, MarketInstrument, MarketPeriod } from '@/services/api/records/market'
import { dayOfDate, daysSinceMonday, periodBarTime, startOfDay, tradingDateOf, tradingDayOf } from './calendar'
import { mergeBarsByTimestamp, sumOfKnown } from './minuteBars'

type Bars = readonly MarketBar[]

/**
 * The earlier bar must come first: it gives the timestamp, the open and any partial flag, while
 * the later one gives the close. An unknown volume or turnover on either side makes that sum
 * unknown.
 */
function joined(first: MarketBar, second: MarketBar): MarketBar {
  return {
    ...first,
    high: Math.max(first.high, second.high),
    low: Math.min(first.low, second.low),
    close: second.close,
    volume: sumOfKnown([first.volume, second.volume]),
    turnover: sumOfKnown([first.turnover, second.turnover]),
  }
}

/**
 * Needs its bars oldest first, because joined takes the open from the first of a group and the
 * close from the last. The first bar of a group is copied under its new label, so the given bars
 * stay unchanged.
 */
function grouped(bars: Bars, labelOf: (time: number) => number): MarketBar[] {
  const groups = new Map<number, MarketBar>()
  for (const bar of bars) {
    const timestamp = labelOf(bar.timestamp)
    const group = groups.get(timestamp)
    groups.set(timestamp, group ? joined(group, bar) : { ...bar, timestamp })
  }
  return [...groups.values()]
}

/** Either side may have missed trades, so the wider range and the larger volume hold. */
function reconciled(live: MarketBar, loaded: MarketBar | undefined): MarketBar {
  if (!loaded) return live
  // Both figures come from one side, so that they belong together. With 800 loaded and 500 live
  // the loaded pair holds; an unknown loaded volume counts as 0 and leaves the live pair.
  const { volume, turnover } = live.volume === null || (loaded.volume ?? 0) > live.volume ? loaded : live
  // The sums made by joined are overwritten, since both bars cover the same trades and would count
  // them twice.
  return { ...joined(loaded, live), volume, turnover }
}

function mergeDays(loadedBars: Bars, liveBars: Bars, market: Market): MarketBar[] {
  const labelOf = (time: number) => startOfDay(tradingDayOf(time, market))
  const days = grouped(liveBars, labelOf)
  const isSameDay = (bar: MarketBar, day: MarketBar) => labelOf(bar.timestamp) === day.timestamp
  // Loaded bars of a live day are taken out first. Their timestamps need not be the start of the
  // day, and merging by time alone could then leave two bars for one day.
  return mergeBarsByTimestamp(
    loadedBars.filter(bar => !days.some(day => isSameDay(bar, day))),
    days.map(day =>
      reconciled(
        day,
        loadedBars.find(bar => isSameDay(bar, day)),
      ),
    ),
  )
}

function firstDayOf(period: '1w' | '1M', time: number, market: Market): number {
  if (period === '1M') return dayOfDate(`${tradingDateOf(time, market).slice(0, 7)}-01`)
  const day = tradingDayOf(time, market)
  return day - daysSinceMonday(day)
}

/** Only the prices move: how much of today the loaded volume already holds is unknown. */
function mergeWeekOrMonth(loadedBars: Bars, liveBars: Bars, period: '1w' | '1M', market: Market): MarketBar[] {
  // Needs at least one live bar, which mergePeriodBars ensures by returning early.
  const firstDay = firstDayOf(period, liveBars[liveBars.length - 1].timestamp, market)
  const prior = [...loadedBars].reverse().find(bar => firstDayOf(period, bar.timestamp, market) === firstDay)
  const today = liveBars.reduce(joined)
  // With a prior bar the result keeps its timestamp and so replaces it in the merge.
  const bar = prior
    ? { ...joined(prior, today), volume: prior.volume, turnover: prior.turnover }
    : { ...today, timestamp: startOfDay(firstDay), volume: null, turnover: null, partial: true }
  return mergeBarsByTimestamp(loadedBars, [bar])
}

export function mergePeriodBars(
  loadedBars: Bars,
  liveBars: Bars,
  period: MarketPeriod,
  market: Market,
  instrument: MarketInstrument,
): Bars {
  if (liveBars.length === 0) return loadedBars
  if (period === 'intraday') return liveBars
  if (period === '1d') return mergeDays(loadedBars, liveBars, market)
  if (period === '1w' || period === '1M') return mergeWeekOrMonth(loadedBars, liveBars, period, market)

  const loadedByTime = new Map(loadedBars.map(bar => [bar.timestamp, bar]))
  const groups = grouped(liveBars, time => periodBarTime(time, period, market, instrument))
  return mergeBarsByTimestamp(
    loadedBars,
    groups.map(group => reconciled(group, loadedByTime.get(group.timestamp))),
  )
}
