/**
 * Daily prices, made on first use. A past day never changes, so the same backtest always gives the same result.
 * Prices trend for months and overshoot for weeks, which gives factors and strategies something to find.
 */
import { dayIndexes, tradingDays } from './calendar'
import type { Instrument } from './instruments'
import { seedOf, shock, uniform } from './random'

/** Under the daily limit of 10 %, with room for the day's high and low. */
const MAX_DAILY_MOVE = 0.085
const DAYS_PER_YEAR = 245
/** Prices rise by this much a year and pass their base price about ten years into the history. */
const YEARLY_DRIFT = 0.05
const BASE_DAY = 2500

export interface DailyBar {
  day: string
  open: number
  high: number
  low: number
  close: number
  /** Shares, or contracts. */
  volume: number
  /** Yuan. */
  amount: number
}

/** Daily deviations: of the lasting steps, of the trend, and of the overshoot that is taken back. */
interface Motion {
  step: number
  trend: number
  overshoot: number
}

const MarketMotion: Motion = { step: 0.009, trend: 0.00012, overshoot: 0 }
const SectorMotion: Motion = { step: 0.007, trend: 0.0002, overshoot: 0 }
const StockMotion: Motion = { step: 0.008, trend: 0.00005, overshoot: 0.011 }
const BasketMotion: Motion = { step: 0.003, trend: 0.00003, overshoot: 0 }

const series = new Map<string, Float64Array>()

/** Made again when the calendar has grown overnight. */
function remembered(name: string, make: (length: number) => Float64Array): Float64Array {
  const { length } = tradingDays()
  const known = series.get(name)
  if (known?.length === length) return known
  const made = make(length)
  series.set(name, made)
  return made
}

/** The logarithm of a price that is slowly drawn back to where it began. */
function wander(name: string, motion: Motion): Float64Array {
  return remembered(`wander ${name}`, length => {
    const seed = seedOf(name)
    const path = new Float64Array(length)
    let [level, trend, overshoot] = [0, 0, 0]
    for (let index = 0; index < length; index += 1) {
      trend = trend * 0.985 + motion.trend * shock(seed, index * 3)
      level = level * 0.997 + trend + motion.step * shock(seed, index * 3 + 1)
      overshoot = overshoot * 0.96 + motion.overshoot * shock(seed, index * 3 + 2)
      path[index] = level + overshoot
    }
    return path
  })
}

export function roundToTick(price: number, { tick }: Instrument): number {
  return Math.round(Math.max(1, Math.round(price / tick)) * tick * 1000) / 1000
}

/** The closing prices, by the index of the trading day. */
export function closesOf(instrument: Instrument): Float64Array {
  const { symbol, sector, basePrice } = instrument
  return remembered(symbol, length => {
    const isStock = instrument.market === 'stock'
    const followsStocks = instrument.market !== 'future' && sector !== '贵金属'
    const [marketShare, sectorShare] = [followsStocks ? 1 : 0.2, sector === '宽基' ? 0.1 : 1]
    const ownShare = 0.6 + uniform(seedOf(symbol), -2)
    const market = wander('A股', MarketMotion)
    const peers = wander(sector, SectorMotion)
    const own = wander(symbol, isStock ? StockMotion : BasketMotion)

    const closes = new Float64Array(length)
    let level = 0
    for (let index = 0; index < length; index += 1) {
      const drift = (YEARLY_DRIFT * (index - BASE_DAY)) / DAYS_PER_YEAR
      const aim = drift + marketShare * market[index] + sectorShare * peers[index] + ownShare * own[index]
      level = index === 0 ? aim : Math.min(level + MAX_DAILY_MOVE, Math.max(level - MAX_DAILY_MOVE, aim))
      closes[index] = roundToTick(basePrice * Math.exp(level), instrument)
    }
    return closes
  })
}

/** The volumes, by the index of the trading day: higher on days of large moves. */
export function volumesOf(instrument: Instrument): Float64Array {
  return remembered(`volume ${instrument.symbol}`, () => {
    const { symbol, market, basePrice, multiplier, size } = instrument
    const usualAmount = { stock: size === 'large' ? 2e9 : 3e8, etf: 1e9, future: 2e10, index: 3e11 }[market]
    const lot = market === 'future' ? 1 : 100
    const seed = seedOf(`volume ${symbol}`)
    return closesOf(instrument).map((close, index, closes) => {
      const move = Math.abs(close / closes[Math.max(0, index - 1)] - 1)
      const amount = usualAmount * (0.6 + 0.5 * uniform(seed, index) + 20 * move)
      return Math.ceil(amount / basePrice / multiplier / lot) * lot
    })
  })
}

export function barAt(instrument: Instrument, index: number): DailyBar {
  const closes = closesOf(instrument)
  const [previous, close] = [closes[Math.max(0, index - 1)], closes[index]]
  const draw = (position: number) => uniform(seedOf(`bar ${instrument.symbol}`), index * 3 + position)
  const open = roundToTick(previous * (1 + 0.008 * (draw(0) - 0.5)) + 0.15 * (close - previous), instrument)
  const high = roundToTick(Math.max(open, close) * (1 + 0.008 * draw(1)), instrument)
  const low = roundToTick(Math.min(open, close) * (1 - 0.008 * draw(2)), instrument)
  const volume = volumesOf(instrument)[index]
  const amount = Math.round((volume * instrument.multiplier * (open + high + low + close)) / 4)
  return { day: tradingDays()[index], open, high, low, close, volume, amount }
}

/** Oldest first. Today's bar, on a trading day, is the one that the day will end with. */
export function dailyBars(instrument: Instrument, from = '', to = '9999'): DailyBar[] {
  return dayIndexes(from, to).map(index => barAt(instrument, index))
}

/** The cash per share that is credited on this day. Each stock pays once a year, in June or July. */
export function dividendAt(instrument: Instrument, index: number): number {
  const days = tradingDays()
  const month = days[index].slice(5, 7)
  if (instrument.market !== 'stock' || (month !== '06' && month !== '07')) return 0
  const seed = seedOf(`dividend ${instrument.symbol}`)
  const due = `${days[index].slice(0, 4)}-0${6 + (seed % 2)}-${10 + (seed % 17)}`
  if (days[index] < due || days[index - 1] >= due) return 0
  return Math.round(closesOf(instrument)[index] * (0.5 + 2.5 * uniform(seed, 0))) / 100
}
