/** One instrument's trades of one day. Snapshot, bars and ticks are all read from it, so they always agree. */
import type { MarketBar } from '../../src/services/api/records/market'
import { MINUTE_MS } from '../core/time'
import { dayIndexes, tradingDays } from '../prices/calendar'
import { barAt, roundToTick, type DailyBar } from '../prices/history'
import type { Instrument } from '../prices/instruments'
import { seedOf, shock, uniform } from '../prices/random'
import { adjacentTradingDay, sessionsOn, type Session } from './sessions'

const TRADE_INTERVAL_MS = 2000

export type Bar = MarketBar & { volume: number; turnover: number }

interface Trade {
  time: number
  price: number
  volume: number
}

export function joinBars(first: Bar, second: Bar): Bar {
  return {
    ...first,
    high: Math.max(first.high, second.high),
    low: Math.min(first.low, second.low),
    close: second.close,
    volume: first.volume + second.volume,
    turnover: first.turnover + second.turnover,
  }
}

/** The history ends today, but tonight's session belongs to a later day: that one plays today's again. */
function plannedBar(instrument: Instrument, day: string): DailyBar {
  const [index = tradingDays().length - 1] = dayIndexes(day, day)
  return barAt(instrument, index)
}

/** A walk from the day's open to its close that turns back at its high and low, busiest at both ends. */
function plannedTrades(instrument: Instrument, day: string, sessions: Session[]): Trade[] {
  const { open, high, low, close, volume } = plannedBar(instrument, day)
  const seed = seedOf(`trades ${instrument.symbol} ${day}`)
  const lot = instrument.market === 'future' ? 1 : 100
  const times = sessions.flatMap(({ start, end }) =>
    Array.from({ length: (end - start) / TRADE_INTERVAL_MS }, (_, step) => start + step * TRADE_INTERVAL_MS),
  )
  const stride = (0.8 * (high - low)) / Math.sqrt(times.length)

  let level = open
  return times.map((time, step) => {
    const price = roundToTick(step === times.length - 1 ? close : level, instrument)
    level += (close - level) / (times.length - step) + stride * shock(seed, step)
    level = Math.min(high, Math.max(low, level))
    const bustle =
      (0.55 + 5.4 * (step / times.length - 0.5) ** 2) * (0.4 + 1.2 * uniform(seed, -Math.ceil(time / MINUTE_MS)))
    return { time, price, volume: Math.ceil((volume * bustle) / times.length / lot) * lot }
  })
}

export class Tape {
  readonly sessions: Session[]
  /** Labelled by their end. */
  readonly minutes: Bar[] = []
  /** Also the previous settlement: the made-up exchange settles at the close. */
  readonly previousClose: number
  lastTradeAt = 0
  private readonly planned: Trade[]
  private played = 0

  constructor(
    readonly instrument: Instrument,
    readonly day: string,
  ) {
    this.sessions = sessionsOn(instrument, day)
    this.planned = plannedTrades(instrument, day, this.sessions)
    this.previousClose = plannedBar(instrument, adjacentTradingDay(day, -1)).close
  }

  get closesAt(): number {
    return this.sessions[this.sessions.length - 1].end
  }

  /** The day so far, as one bar. */
  get total(): Bar {
    return this.minutes.reduce(joinBars)
  }

  /** Answers whether anything was traded. */
  playUntil(now: number): boolean {
    const before = this.played
    while (this.planned[this.played]?.time <= now) this.trade(this.planned[this.played++])
    return this.played > before
  }

  trade({ time, price, volume }: Trade): void {
    const start = Math.floor(time / MINUTE_MS) * MINUTE_MS
    const timestamp = this.sessions.some(({ end }) => end === start) ? start : start + MINUTE_MS
    const turnover = Math.round(price * volume * this.instrument.multiplier)
    const bar = { timestamp, open: price, high: price, low: price, close: price, volume, turnover }
    const running = this.minutes.at(-1)?.timestamp === timestamp ? this.minutes.pop() : undefined
    this.minutes.push(running ? joinBars(running, bar) : bar)
    this.lastTradeAt = time
  }
}
