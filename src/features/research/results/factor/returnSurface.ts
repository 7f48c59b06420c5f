/** The groups' cumulative returns as bars in space. The interactive view and the report draw the same projection. */
import { clamp, isRecord, listOrEmpty, recordsIn } from '@/utils/values'
import { groupSeriesLabel } from '../../charts/factor/seriesLabels'
import { chartDates, chartSeries } from './factorChartPayload'
import { lastNumber, valueText } from '../format/looseValues'

export interface FactorSurfaceData {
  dates: string[]
  /** One value for each date. */
  groups: { name: string; values: (number | null)[] }[]
}

interface ProjectedPoint {
  x: number
  y: number
  /** Greater is farther from the viewer. */
  depth: number
}

export interface SurfaceFace {
  points: ProjectedPoint[]
  depth: number
  color: string
  /** Index into all dates, not into the sampled ones. */
  date: number
  group: number
  value: number
  /** Brightness, from 0 to 1. */
  light: number
}

export const SurfacePalette: readonly string[] = [
  '#E06A82',
  '#5BD0A0',
  '#5BA9F6',
  '#F5D74E',
  '#7C5BD0',
  '#5BD0CB',
  '#F59E5B',
  '#D0915B',
]

/** More would make dragging slow and the report large. The last date may come on top. */
export const MAX_DATES = 120

/** The three painted faces of a bar. A corner is: side along the dates, side along the groups, share of the height. */
// prettier-ignore
const BarFaces = [
  { light: 0.4, corners: [[-1, -1, 0], [-1, 1, 0], [-1, 1, 1], [-1, -1, 1]] },
  { light: 0.892403876506104, corners: [[-1, 1, 0], [1, 1, 0], [1, 1, 1], [-1, 1, 1]] },
  { light: 1, corners: [[-1, -1, 1], [1, -1, 1], [1, 1, 1], [-1, 1, 1]] },
]

/** The first chart in the payload that has numbers. */
export function groupReturnSurface(payload: unknown): FactorSurfaceData | null {
  if (!isRecord(payload)) return null
  if (isRecord(payload.option)) return groupReturnSurface(payload.option)

  const series = chartSeries(payload)
  if (!series) {
    return Object.values(payload).reduce<FactorSurfaceData | null>(
      (found, member) => found ?? groupReturnSurface(member),
      null,
    )
  }

  const dates = chartDates(payload).map(valueText)
  const groups = recordsIn(series)
    .filter(({ data }) => Array.isArray(data))
    .map(({ name, data }, index) => ({
      name: groupSeriesLabel(name, index),
      values: dates.map((_, date) => lastNumber(listOrEmpty(data)[date])),
    }))
  return groups.some(({ values }) => values.some(value => value !== null)) ? { dates, groups } : null
}

function sampleDates(count: number) {
  const stride = Math.max(1, Math.ceil(count / MAX_DATES))
  const steps = Array.from({ length: Math.ceil(count / stride) }, (_, step) => step * stride)
  return { stride, dates: [...new Set([...steps, count - 1])] }
}

/** The angles are in degrees. The faces come farthest first: paint them in order, and hit-test them backwards. */
export function projectSurface(
  data: FactorSurfaceData,
  width: number,
  height: number,
  yaw: number,
  pitch: number,
  zoom = 1,
) {
  const values = data.groups.flatMap(group => group.values)
  const min = values.reduce<number>((lowest, value) => Math.min(lowest, value ?? 0), 0)
  const max = values.reduce<number>((highest, value) => Math.max(highest, value ?? 0), 0)
  const valueSpan = max - min || 1
  const [turn, tilt] = [yaw, pitch].map(degrees => (degrees * Math.PI) / 180)
  const scale = Math.min(width / 3.2, height / 2.5) * clamp(zoom, 0.5, 2)

  /** `x` runs from -1 to 1 along the dates, `y` from -0.5 to 0.5 along the groups, and `z` is a value. */
  function project(x: number, y: number, z: number): ProjectedPoint {
    const across = 1.1 * x * Math.cos(turn) - y * Math.sin(turn)
    const away = 1.1 * x * Math.sin(turn) + y * Math.cos(turn)
    return {
      x: width / 2 + across * scale,
      y: 0.64 * height - ((0.8 * z) / valueSpan + away * Math.sin(tilt)) * scale,
      depth: away * Math.cos(tilt) - (z / valueSpan) * Math.sin(tilt),
    }
  }

  const { stride, dates } = sampleDates(data.dates.length)
  const halfWidth = Math.min(0.03, 1.6 / dates.length)
  const halfDepth = Math.min(0.1, 0.7 / Math.max(data.groups.length, 1))

  function barFaces(date: number, group: number): SurfaceFace[] {
    const value = data.groups[group].values[date]
    if (value === null) return []
    const x = (date / Math.max(1, data.dates.length - 1)) * 2 - 1
    const y = group / Math.max(1, data.groups.length - 1) - 0.5
    const color = SurfacePalette[group % SurfacePalette.length]
    return BarFaces.map(({ light, corners }) => {
      const points = corners.map(([dx, dy, rise]) => project(x + dx * halfWidth, y + dy * halfDepth, rise * value))
      const depth = points.reduce((sum, point) => sum + point.depth, 0) / points.length
      return { points, depth, color, date, group, value, light }
    })
  }

  const faces = dates.flatMap(date => data.groups.flatMap((_, group) => barFaces(date, group)))
  return { min, max, faces: faces.sort((a, b) => b.depth - a.depth), project, sampled: stride > 1, stride, dates }
}
