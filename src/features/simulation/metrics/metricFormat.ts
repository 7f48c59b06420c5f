import { NO_VALUE } from '@/utils/text'
import { isFiniteNumber } from '@/utils/values'
import { formatPercent, formatTrimmedNumber } from '../format/numbers'

export type MetricFormatKind = keyof typeof Formats

function minutesText(minutes: number): string {
  const whole = Math.max(0, Math.floor(minutes))
  const parts: [number, string][] = [
    [Math.floor(whole / 1440), '天'],
    [Math.floor((whole % 1440) / 60), '小时'],
    [whole % 60, '分钟'],
  ]
  return parts.map(([count, unit]) => (count > 0 ? count + unit : '')).join('') || '0分钟'
}

// `|| 0` takes the sign off a negative zero.
const wholeText = (value: number) => formatTrimmedNumber(Math.round(value) || 0, 0)

const Formats = {
  pct: (value: number) => formatPercent(value),
  num: (value: number) => value.toFixed(2),
  num3: (value: number) => value.toFixed(3),
  num4: (value: number) => value.toFixed(4),
  money: (value: number) => formatTrimmedNumber(value || 0, 2),
  int: wholeText,
  days: (value: number) => `${wholeText(value)} 日`,
  duration: minutesText,
  x: (value: number) => `${value.toFixed(2)}x`,
}

/** Null for anything but a finite number. */
export function formatMetricValue(value: unknown, kind: MetricFormatKind): string | null {
  return isFiniteNumber(value) ? Formats[kind](value) : null
}

export function formatSignedPercent(value: number | null): string {
  return (value !== null && value >= 0 ? '+' : '') + formatPercent(value)
}

export function signedMoney(value: number | null): string {
  if (value === null) return NO_VALUE
  return (value >= 0 ? '+' : '') + Formats.money(value)
}

/** The colour of a figure that is written with its sign. Zero counts as a gain, like its "+"; "—" has none. */
export function signColor(value: number | null): string {
  if (value === null) return ''
  return value < 0 ? 'var(--color-down)' : 'var(--color-up)'
}
