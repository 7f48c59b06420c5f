/**
 * No source is run here. What a factor or a strategy does is guessed from a few words in it and from the numbers
 * in its `FACTOR_PARAMS` or `STRATEGY_PARAMS`.
 */
import { closesOf, volumesOf } from '../../prices/history'
import type { Instrument } from '../../prices/instruments'
import { deviation } from '../../core/statistics'

const PARAMS_BLOCK = /^((?:FACTOR|STRATEGY)_PARAMS\s*=\s*)\{([^}]*)\}/m
const NUMBER_ENTRY = /(["'](\w+)["']\s*:\s*)(-?\d+(?:\.\d+)?)/g
const MAX_WINDOW = 250

type Tunables = Record<string, number>

/** A factor's value for an instrument at the close of a trading day. */
type Signal = (instrument: Instrument, dayIndex: number) => number

export function tunablesOf(code: string): Tunables {
  const entries = [...(PARAMS_BLOCK.exec(code)?.[2] ?? '').matchAll(NUMBER_ENTRY)]
  return Object.fromEntries(entries.map(([, , name, value]) => [name, Number(value)]))
}

/** The source with other numbers. One that has none gets a block of them at its top. */
export function withTunables(code: string, blockName: string, tunables: Tunables): string {
  if (!Object.keys(tunablesOf(code)).length) return `${blockName} = ${JSON.stringify(tunables)}\n${code}`
  const rewrite = (entry: string, head: string, name: string) => (name in tunables ? head + tunables[name] : entry)
  return code.replace(PARAMS_BLOCK, block => block.replace(NUMBER_ENTRY, rewrite))
}

/** A count from the source, kept to what makes sense. */
export function windowOf(wanted: number | undefined, usual: number): number {
  return Math.min(MAX_WINDOW, Math.max(1, Math.round(wanted ?? usual)))
}

/** The number of the first line that raises, counted from 1; 0 when there is none. */
export function raisingLine(code: string): number {
  return code.split('\n').findIndex(line => /^[^#]*\braise\b/.test(line)) + 1
}

/** Of the `count` days that end with this one. */
export function movingAverage(series: Float64Array, dayIndex: number, count: number): number {
  const first = Math.max(0, dayIndex - count + 1)
  let total = 0
  for (let index = first; index <= dayIndex; index += 1) total += series[index]
  return total / (dayIndex - first + 1)
}

export function momentum(window: number): Signal {
  return (instrument, dayIndex) => {
    const closes = closesOf(instrument)
    return closes[dayIndex] / closes[Math.max(0, dayIndex - window)] - 1
  }
}

function volatility(window: number): Signal {
  return (instrument, dayIndex) => {
    const closes = Array.from(closesOf(instrument).subarray(Math.max(0, dayIndex - window - 1), dayIndex + 1))
    return deviation(closes.slice(1).map((close, index) => close / closes[index] - 1))
  }
}

function volumeSurge(window: number): Signal {
  return (instrument, dayIndex) => {
    const volumes = volumesOf(instrument)
    return movingAverage(volumes, dayIndex, window) / movingAverage(volumes, dayIndex, window * 3)
  }
}

function distanceFromAverage(window: number): Signal {
  return (instrument, dayIndex) => {
    const closes = closesOf(instrument)
    return closes[dayIndex] / movingAverage(closes, dayIndex, window + 1) - 1
  }
}

const SignalsByWord: [RegExp, (window: number) => Signal][] = [
  [/std/, volatility],
  [/volume/, volumeSurge],
  [/mean/, distanceFromAverage],
]

export function signalOf(code: string): Signal {
  const written = /[(,]\s*(\d+)\s*\)/.exec(code)?.[1]
  const window = windowOf(tunablesOf(code).window ?? (written ? Number(written) : undefined), 20)
  const signal = (SignalsByWord.find(([word]) => word.test(code))?.[1] ?? momentum)(window)
  const isNegated = /^\s*-|return\s+-/.test(code)
  return isNegated ? (instrument, dayIndex) => -signal(instrument, dayIndex) : signal
}
