import type { EChartsType } from 'echarts/core'
import { isRecord, recordsIn, type UnknownRecord } from '@/utils/values'

/** What the charting library draws. A plain record, made anew for every change and never edited. */
export type ChartOption = UnknownRecord

export type Chart = EChartsType

export type ChartStatus = 'loading' | 'ready' | 'error'

/** What a `ref` to ChartCanvas offers. */
export interface ChartCanvasHandle {
  /** Another instance after a retry: ask again on every `ready`. */
  getChart(): Chart | null
  /** For a change of layout that the host cannot see. */
  resize(): void
  retry(): void
  status: ChartStatus
}

/** A zoom component as it stands now. `start` and `end` are percentages, the values are in the axis's own unit. */
export interface ZoomEntry {
  id?: string
  start?: number
  end?: number
  startValue?: number
  endValue?: number
}

/** Series, axes and the other components may be given as one record or as a list of them. */
export function entriesOf(component: unknown): UnknownRecord[] {
  return isRecord(component) ? [component] : recordsIn(component)
}

/** Reads the chart's model, because `getOption()` copies every data point and this runs on each step of a drag. */
export function zoomEntries(chart: Chart): ZoomEntry[] {
  const model = (chart as unknown as { getModel(): { option: ChartOption } | undefined }).getModel()
  return entriesOf(model?.option.dataZoom)
}

/** Which series are switched on, by name. One that is not listed is on. */
export type LegendSelection = Record<string, boolean>
