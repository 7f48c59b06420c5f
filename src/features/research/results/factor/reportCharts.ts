import { factorChartOption } from '../../charts/factor/factorOption'
import { factorChartLeaves } from './factorChartPayload'
import { fieldLabel } from '../format/labels'
import type { FactorSurfaceData } from './returnSurface'

export interface ReportChart {
  title: string
  dates: readonly unknown[]
  series: readonly { name: string; type: string; yAxisIndex?: number; data: readonly (number | null)[] }[]
  /** In place of series. */
  surface?: FactorSurfaceData
}

/** Every chart in a payload, with the series and names that the screen shows. */
export function factorReportCharts(payload: unknown, key = ''): ReportChart[] {
  return factorChartLeaves(payload, key).map(leaf => ({
    title: fieldLabel(leaf.key),
    dates: leaf.dates,
    series: factorChartOption(leaf).series,
  }))
}
