import { NO_VALUE } from '@/utils/text'
import { clamp, toNumberOrNull } from '@/utils/values'
import { lastNumber, valueText } from '../../results/format/looseValues'
import { formatNumberText, MAX_DECIMALS, withoutTrailingZeros } from '../../results/format/numberText'
import { normalizeDateLabel } from './dateLabels'

function valueAxisLabel(value: unknown): string {
  const number = toNumberOrNull(value)
  return number === null || Number.isInteger(number) ? valueText(value) : formatNumberText(number)
}

export function axisValueLabel(value: unknown, allowsDates = true): string {
  return (allowsDates && normalizeDateLabel(value)) || valueAxisLabel(value)
}

export function fixedDecimals(value: unknown, digits: number): string {
  const number = lastNumber(value)
  if (number === null) return NO_VALUE
  return number.toFixed(digits === 2 && Math.abs(number) >= 100 ? 0 : digits).replace(/^-(?=[0.]+$)/, '')
}

/** How many decimals tell the labels of two ticks apart that are one step away from each other. */
export function decimalsFor(step: number, fewest = 0): number {
  return step > 0 ? clamp(Math.ceil(-Math.log10(step)), fewest, MAX_DECIMALS) : fewest
}

/** Ticks are round values, so one that needs more than the usual decimals gets them. */
export function tickText(value: unknown, digits: number): string {
  const [usual, exact] = [fixedDecimals(value, digits), withoutTrailingZeros(fixedDecimals(value, 8))]
  return exact.length > usual.length ? exact : usual
}

/** How many dates fit under a chart of this width. */
export function dateLabelCount(width: number): number {
  return clamp(Math.floor((width - 100) / 85), 2, 8)
}

function shortCategoryLabel(text: string): string {
  if (/^\d{4}-\d{2}-\d{2}/.test(text)) return text.slice(0, 10)
  return text.length > 14 ? `${text.slice(0, 12)}…` : text
}

export function categoryAxisLabels(count: number, width = 560) {
  return {
    fontSize: 10,
    hideOverlap: true,
    showMinLabel: true,
    showMaxLabel: true,
    interval: Math.max(0, Math.ceil(count / dateLabelCount(width)) - 1),
    formatter: shortCategoryLabel,
  }
}

/**
 * For an axis with several points a day: names each date once, and always at both ends of the window.
 * The library counts `index` from the first visible point.
 */
export function dateAxisLabelFormatter(labels: readonly unknown[], firstIndex = 0, lastIndex = labels.length - 1) {
  const maxIndex = Math.max(0, labels.length - 1)
  const first = clamp(Math.round(firstIndex), 0, maxIndex)
  const last = clamp(Math.round(lastIndex), first, maxIndex)

  const positions = new Map<string | null, number>()
  for (let at = last; at >= first; at--) positions.set(normalizeDateLabel(labels[at]), at)
  const lastDate = normalizeDateLabel(labels[last])
  if (lastDate !== normalizeDateLabel(labels[first])) positions.set(lastDate, last)

  return (value: unknown, index: number): string => {
    const date = normalizeDateLabel(labels[first + index])
    return date === null || positions.get(date) === first + index ? axisValueLabel(value) : ''
  }
}
