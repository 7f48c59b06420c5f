/** Where a value stands on a metric's reference scale. */
import { clamp } from '@/utils/values'
import type { MetricScale } from './glossary/entry'

export type MetricGrade = 'good' | 'warn' | 'bad'

/** `left` and `width` are percentages of the scale. */
interface ScaleBand {
  grade: MetricGrade
  left: number
  width: number
}

/** The lowest and the highest mark of a scale that grades at all. */
function thresholdsOf({ marks, better }: MetricScale): [number, number] | undefined {
  return marks.length === 0 || better === 'mid' ? undefined : [marks[0].at, marks[marks.length - 1].at]
}

export function metricGrade(scale: MetricScale | undefined, value: number | null): MetricGrade | undefined {
  const thresholds = scale && thresholdsOf(scale)
  if (!thresholds || value === null) return undefined
  const [first, last] = thresholds
  if (scale.better === 'high') return value >= last ? 'good' : value >= first ? 'warn' : 'bad'
  return value <= first ? 'good' : value <= last ? 'warn' : 'bad'
}

/** In percent of the scale's width. A value beyond the scale stands at its end. */
export function scalePosition({ domain: [low, high] }: MetricScale, value: number): number {
  return low === high ? 0 : clamp(((value - low) / (high - low)) * 100, 0, 100)
}

export function scaleBands(scale: MetricScale): ScaleBand[] {
  const thresholds = thresholdsOf(scale)
  if (!thresholds) return []
  const edges = [0, ...thresholds.map(at => scalePosition(scale, at)), 100]
  const grades: MetricGrade[] = scale.better === 'high' ? ['bad', 'warn', 'good'] : ['good', 'warn', 'bad']
  return grades.map((grade, index) => ({ grade, left: edges[index], width: edges[index + 1] - edges[index] }))
}

export function scaleMarkText(value: number, { domain, unit }: MetricScale): string {
  const reach = Math.max(...domain.map(Math.abs))
  const plain = String(Math.round(value * 100) / 100)
  if (unit === 'num') return plain
  if (unit === 'k' || reach >= 1000) return `${Math.round(value / 1000)}k`
  return reach <= 1.5 ? `${Math.round(value * 100)}%` : plain
}
