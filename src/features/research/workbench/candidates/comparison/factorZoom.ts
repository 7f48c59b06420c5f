/*
 * Keeps a factor chart's date ticks and value range fitted to the part in view. The points are
 * prepared once per comparison; each call then reads the slider, snaps its window to the labels,
 * updates both axes and moves the zoom to the snapped window.
 */
import { visibleAxisExtents, type ExtentSeries } from '../../../charts/axes/extents'
import { moveZoom, zoomOf } from '../../../charts/axes/zoomSlider'
import { snapZoomRange } from '../../../charts/axes/zoomWindow'
import { type Chart } from '../../../charts/chartOption'
import type { Comparison } from './comparisonCurves'
import { curvePoints, factorDateAxis, TUNING_SLIDER_ID } from './comparisonOption'

/** Answers the function that brings a chart's dates and value range in step with its zoom window. */
export function createFactorZoomSync(comparison: Comparison): (chart: Chart) => void {
  const { labels } = comparison
  const series = curvePoints(comparison).map((points): ExtentSeries => ({
    axisIndex: 0,
    kind: 'line',
    smooth: true,
    points,
  }))
  // With 101 labels, 25 percent is place 25.
  const positionOf = (percent: number) => (percent / 100) * (labels.length - 1)

  return chart => {
    const { start = 0, end = 100 } = zoomOf(chart, TUNING_SLIDER_ID)
    const [from, to] = snapZoomRange([start, end], labels, false)
    // Without an extent, the value axis is left as it was.
    const [extent] = visibleAxisExtents(series, [positionOf(from), positionOf(to)], 1)
    chart.setOption({
      xAxis: factorDateAxis(labels, [from, to]),
      yAxis: extent ? { min: extent[0], max: extent[1] } : {},
    })
    moveZoom(chart, TUNING_SLIDER_ID, [start, end], [from, to])
  }
}
