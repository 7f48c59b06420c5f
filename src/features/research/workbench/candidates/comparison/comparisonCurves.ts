/** The cumulative returns of a batch's finished candidates, on the union of their dates. */
import type { ResearchAssetKind, TuningCandidate } from '@/services/api/records/research'
import { hasOwn, objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { canvasSafeColor } from '../../../charts/theme/colors'
import { candidateParameterSummary } from '../../../results/tuning/candidateParameters'
import { seriesNameColors } from '../../../results/format/colors'
import { normalizeResearchTimestamp } from '../../../results/format/curveTimestamp'
import { firstPresent, lastNumber } from '../../../results/format/looseValues'
import {
  candidateId,
  candidateIndex,
  candidateRunPhase,
  isBaselineCandidate,
} from '../../../results/tuning/tuningCandidates'

/** All that a curve is made of, gathered without walking its points. */
interface CurveSource {
  id: string
  index: number
  /** "#1 基线". */
  shortName: string
  name: string
  color: string
  parameters: string
  sentPoints: unknown[]
}

export interface Curve extends Omit<CurveSource, 'sentPoints'> {
  /** By time, in ascending order. Null is a gap. */
  values: Map<string, number | null>
}

export interface Comparison {
  curves: Curve[]
  /** The start that all curves share, then every time of any of them. */
  labels: string[]
  /** The same places as they are written on the axis and in the tooltip. */
  labelTexts: string[]
}

export const START_LABEL = '起点'

const TimeFields = ['ts', 't', 'date', 'datetime', 'trade_date', 'time']
const EquityFields = ['equity', 'total_value', 'value', 'net_value', 'balance']

function sentPointsOf(kind: ResearchAssetKind, candidate: UnknownRecord): unknown[] | undefined {
  const metrics = objectOrEmpty(candidate.metrics)
  const { curve } = objectOrEmpty(candidate.performance_preview ?? metrics.performance_preview)
  const others = [metrics.equity_curve, metrics.equity, metrics.curve, metrics.net_value_series, candidate.equity]
  return (kind === 'factor' ? [curve] : [curve, ...others]).find(Array.isArray)
}

export function curveSources(kind: ResearchAssetKind, candidates: TuningCandidate[], batch: unknown): CurveSource[] {
  const ids = candidates.map(
    (candidate, position) => candidateId(kind, candidate) || (kind === 'strategy' ? `candidate-${position}` : ''),
  )
  // Of the unfinished ones too, so that a curve keeps its colour when others join it.
  const colors = seriesNameColors(ids)

  return candidates.flatMap((candidate, position) => {
    const id = ids[position]
    const sentPoints = sentPointsOf(kind, candidate)
    if (candidateRunPhase(candidate) !== 'succeeded' || !id || !sentPoints) return []

    const index = candidateIndex(candidate, position)
    const shortName = `#${index + 1}${isBaselineCandidate(candidate) ? ' 基线' : ''}`
    const name = kind === 'factor' ? `${shortName} · ${candidateParameterSummary(candidate, kind, batch)}` : shortName
    return {
      id,
      index,
      shortName,
      name,
      color: canvasSafeColor(colors[position]),
      parameters: candidateParameterSummary(candidate, kind, batch, true),
      sentPoints,
    }
  })
}

/** A point holds either the cumulative return or the account's equity. */
function readPoint(kind: ResearchAssetKind, point: UnknownRecord) {
  const time = normalizeResearchTimestamp(kind === 'factor' ? point.t : firstPresent(point, TimeFields), kind)
  const isReturn = kind === 'factor' || (hasOwn(point, 'v') && point.t !== undefined)
  const field = isReturn ? 'v' : EquityFields.find(name => hasOwn(point, name))
  if (time === null || !field) return []
  const sent = point[field]
  return [{ time, isReturn, value: typeof sent === 'object' ? null : lastNumber(sent) }]
}

function returnsByTime(kind: ResearchAssetKind, sentPoints: unknown[]): Curve['values'] {
  const byTime = new Map(
    sentPoints.flatMap(sent => readPoint(kind, objectOrEmpty(sent))).map(point => [point.time, point]),
  )
  const points = [...byTime.values()].sort((a, b) => (a.time < b.time ? -1 : 1))
  const base = points.find(({ isReturn, value }) => !isReturn && value !== null)?.value
  const gainOf = (equity: number | null) => (equity !== null && base ? (equity - base) / base : null)
  return new Map(points.map(({ time, isReturn, value }) => [time, isReturn ? value : gainOf(value)]))
}

/** The time of day is written only on an axis that has several points in one day. */
function timeTexts(times: string[]): string[] {
  const days = times.map(time => time.slice(0, 10).replace(/-/g, '/'))
  const isIntraday = days.some((day, index) => day === days[index - 1])
  return isIntraday ? times.map((time, index) => `${days[index]} ${time.slice(11, 16)}`.trim()) : days
}

/** Null when no candidate has two values to draw a line between. */
export function compareCurves(kind: ResearchAssetKind, sources: CurveSource[]): Comparison | null {
  const curves = sources
    .map(({ sentPoints, ...source }) => ({ ...source, values: returnsByTime(kind, sentPoints) }))
    .filter(({ values }) => [...values.values()].filter(value => value !== null).length >= 2)
  if (curves.length === 0) return null

  const times = [...new Set(curves.flatMap(({ values }) => [...values.keys()]))].sort()
  return { curves, labels: [START_LABEL, ...times], labelTexts: [START_LABEL, ...timeTexts(times)] }
}
