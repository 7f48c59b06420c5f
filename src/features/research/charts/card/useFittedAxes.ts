import { watch } from 'vue'
import { attempt } from '@/utils/attempt'
import { zoomEntries, type Chart, type LegendSelection, type ZoomEntry } from '../chartOption'
import type { AxisFit, AxisFitter } from './fitAxes'

interface FittedAxesOptions {
  getChart(): Chart | null | undefined
  fitter(): AxisFitter | undefined
  selection(): LegendSelection
  /** The user has switched a series in the chart's own legend. */
  onSelect(selection: LegendSelection): void
  /** What the chart shows; its zoom is forgotten when this changes. */
  subject(): unknown
}

/** Keeps the y axes of a card's chart fitted while it is zoomed, and gives a retried chart its zoom back. */
export function useFittedAxes({ getChart, fitter, selection, onSelect, subject }: FittedAxesOptions) {
  let attached: Chart | undefined
  let userZoom: ZoomEntry | undefined
  let drawnSignature: string | undefined
  let sides: AxisFit['sides']

  function refit(chart: Chart) {
    const fit = fitter()?.fit(chart, selection(), sides)
    sides = fit?.sides
    if (!fit || fit.signature === drawnSignature) return
    drawnSignature = fit.signature
    chart.setOption(fit.changes)
  }

  /** The listeners need no release: they end with the chart, which the host disposes of. */
  function attachChart(chart: Chart) {
    attached = chart
    if (userZoom) chart.dispatchAction({ type: 'dataZoom', ...userZoom })

    chart.on('legendselectchanged', event => onSelect((event as { selected?: LegendSelection }).selected ?? {}))
    chart.on('datazoom', () => {
      refit(chart)
      // Noted as it happens, because a chart that has failed can no longer be asked.
      const [{ start, end }] = zoomEntries(chart)
      userZoom = { start, end }
    })
  }

  /** Call whenever an option has reached the chart: it has brought its own axes. */
  function followOption() {
    const chart = getChart()
    if (!chart) return
    drawnSignature = fitter()?.ownSignature
    // A chart that could not take its option cannot take axes either, and keeps the picture it has.
    attempt(() => {
      if (chart !== attached) attachChart(chart)
      refit(chart)
    })
  }

  watch(subject, () => (userZoom = sides = undefined))

  return followOption
}
