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
import { equitySides, type EquitySides } from '../equity/equitySides'
import { FACTOR_SLIDER_ID, type FactorChartOption } from '../factor/factorOption'
import { isDateAxisChart, type FactorChartSource } from '../factor/factorSource'

export interface AxisFit {
  /** Merges into the chart. */
  changes: ChartOption
  /** Equal for two fits that look the same, of which the second need not be drawn. */
  signature: string
  /** The room that this fit leaves for the labels, where the library doesn't see to it. */
  sides?: EquitySides
}

export interface AxisFitter {
  /** The signature of the axes that the option brings itself. */
  ownSignature?: string
  /** May first widen the zoom window. `sides` are those of the last fit. */
  fit(chart: Chart, selection: LegendSelection, sides?: EquitySides): AxisFit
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
  function fitTo(window: EquityChartModel['window'], selection?: LegendSelection, drawnSides?: EquitySides) {
    const ranges = visibleEquityRanges(model, window, selection)
    const isCrowded = areMarkersCrowded(model, window)
    const yAxis = equityAxisRanges(model, ranges)
    const sides = equitySides(yAxis, drawnSides)
    const changes = { grid: sides, yAxis, series: markerStyles(isCrowded) }
    return { changes, signature: String([ranges, isCrowded, sides.left, sides.right]), sides }
  }

  return {
    ownSignature: fitTo(model.window).signature,
    fit(chart, selection, sides) {
      const { start, end, startValue, endValue } = zoomOf(chart, EQUITY_SLIDER_ID)
      const isWhole = start === 0 && end === 100
      return fitTo([startValue ?? model.window[0], endValue ?? model.window[1]], selection, isWhole ? undefined : sides)
    },
  }
}
