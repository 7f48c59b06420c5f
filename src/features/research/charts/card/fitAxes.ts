/** Fitting the y axes of a drawn chart to what its zoom window and its legend leave in sight. */
import { dateAxisLabelFormatter } from '../axes/axisLabels'
import { hasDuplicateDates } from '../axes/dateLabels'
import { visibleAxisExtents } from '../axes/extents'
import { moveZoom, zoomOf } from '../axes/zoomSlider'
import { snapZoomRange } from '../axes/zoomWindow'
import { type Chart, type ChartOption, type LegendSelection } from '../chartOption'
import { equityAxisRanges, visibleEquityRanges, type EquityChartModel } from '../equity/equityAxes'
import { EQUITY_SLIDER_ID } from '../equity/equityOption'
import { areMarkersCrowded, markerStyles } from '../equity/equitySeries'
import { FACTOR_SLIDER_ID, type FactorChartOption } from '../factor/factorOption'
import { isDateAxisChart, type FactorChartSource } from '../factor/factorSource'

interface AxisFit {
  /** Merges into the chart. */
  changes: ChartOption
  /** Equal for two fits that look the same, of which the second need not be drawn. */
  signature: string
}

export interface AxisFitter {
  /** The signature of the axes that the option brings itself. */
  ownSignature?: string
  /** May first widen the zoom window. */
  fit(chart: Chart, selection: LegendSelection): AxisFit
}

function snapFactorZoom(chart: Chart, { key, dates }: FactorChartSource) {
  const { start = 0, end = 100 } = zoomOf(chart, FACTOR_SLIDER_ID)
  moveZoom(chart, FACTOR_SLIDER_ID, [start, end], snapZoomRange([start, end], dates, isDateAxisChart(key)))
}

export function factorAxisFitter(source: FactorChartSource, option: FactorChartOption): AxisFitter {
  const thinsLabels = isDateAxisChart(source.key) && hasDuplicateDates(source.dates)
  const series = option.series.map(({ name, type, yAxisIndex, smooth, data }) => ({
    name,
    axisIndex: yAxisIndex,
    kind: type,
    smooth,
    points: data.map((y, x) => ({ x, y })),
  }))

  return {
    fit(chart, selection) {
      snapFactorZoom(chart, source)
      // Read only now: snapping may have moved the window.
      const { startValue: first = 0, endValue: last = source.dates.length - 1 } = zoomOf(chart, FACTOR_SLIDER_ID)
      const shown = series.filter(({ name }) => selection[name] !== false)
      const extents = visibleAxisExtents(shown, [first, last], option.yAxis.length)
      const yAxis = extents.map(extent => (extent ? { min: extent[0], max: extent[1] } : {}))
      if (!thinsLabels) return { changes: { yAxis }, signature: String(extents) }

      const xAxis = { axisLabel: { formatter: dateAxisLabelFormatter(source.dates, first, last) } }
      return { changes: { xAxis, yAxis }, signature: String([extents, first, last]) }
    },
  }
}

export function equityAxisFitter(model: EquityChartModel): AxisFitter {
  return {
    ownSignature: String([visibleEquityRanges(model), areMarkersCrowded(model, model.window)]),
    fit(chart, selection) {
      const { startValue = model.window[0], endValue = model.window[1] } = zoomOf(chart, EQUITY_SLIDER_ID)
      const ranges = visibleEquityRanges(model, [startValue, endValue], selection)
      const isCrowded = areMarkersCrowded(model, [startValue, endValue])
      const changes = { yAxis: equityAxisRanges(model, ranges), series: markerStyles(isCrowded) }
      return { changes, signature: String([ranges, isCrowded]) }
    },
  }
}
