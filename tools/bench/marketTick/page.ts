/** Runs in Chromium: one K-line chart, drawn by us or by lightweight-charts, that takes one tick a frame. */
import { CandlestickSeries, createChart, HistogramSeries, LineSeries, type UTCTimestamp } from 'lightweight-charts'
import { buildMarketChart } from '../../../src/features/market/chart/buildMarketChart'
import { averageFigures, defaultIndicatorParams, macdFigures } from '../../../src/features/market/chart/indicators'
import type { ChartOption } from '../../../src/features/research/charts/chartOption'
import { adaptOption } from '../../../src/features/research/charts/host/adaptOption'
import { echarts } from '../../../src/features/research/charts/host/echarts'
import { optionChanges } from '../../../src/features/research/charts/host/optionChanges'
import type { MarketBar } from '../../../src/services/api/records/market'

const SIZE = { width: 390, height: 520 }
/**
 * Takes the tooltip calls and does nothing, so that no tooltip adds to the cost.
 */
const NO_TOOLTIP = { show() {}, moveTo() {} }

/** Draws the first of the bar lists, and answers the function that goes on to another. */
type Contender = (box: HTMLElement, ticks: MarketBar[][]) => (tick: number) => void

/** What the chart component and its host do for a tick. */
const ours: Contender = (box, ticks) => {
  const chart = echarts.init(box)
  // The option that the chart was last given. It is empty at first, so the first call hands over
  // everything that `optionChanges` finds against nothing.
  let held: ChartOption = {}
  function show(tick: number) {
    const bars = ticks[tick]
    const look = { period: '1d', market: 'stock', volume: 'volume', theme: 'light', previousClose: null } as const
    const model = buildMarketChart({ bars, ...SIZE, ...look, fontScale: 1 })
    // Both results are dropped. The calls are here so that their work counts as part of the tick.
    model.header(bars.length - 1)
    model.readout(bars.length - 1)
    // The chart gets only what differs from the last option. `held` has to move on with each tick,
    // or the next comparison would be made with an older state than the chart shows.
    chart.setOption(adaptOption(optionChanges(held, model.option), 1, NO_TOOLTIP))
    held = model.option
  }
  // The first drawing belongs to `prepare`, before any round is measured.
  show(0)
  return show
}

/** It gets its indicators ready-made: only the drawing counts. */
const reference: Contender = (box, ticks) => {
  // The bars count in milliseconds, lightweight-charts in seconds.
  const timeOf = (bar: MarketBar) => (bar.timestamp / 1000) as UTCTimestamp
  const figuresByTick = ticks.map(bars => {
    const [closes, volumes] = [bars.map(bar => bar.close), bars.map(bar => bar.volume)]
    const panes = [
      averageFigures(closes, defaultIndicatorParams('MA')),
      [{ title: 'VOLUME', values: volumes }, ...averageFigures(volumes, defaultIndicatorParams('VOL'))],
      macdFigures(closes, defaultIndicatorParams('MACD')),
    ]
    // `pane` is the place in the list above: 0 for the prices, 1 for the volume, 2 for MACD. The
    // flat order must be the same for every tick, since the update finds the figures of a series
    // by its index.
    return panes.flatMap((figures, pane) => figures.map(figure => ({ ...figure, pane })))
  })

  const chart = createChart(box, { ...SIZE, timeScale: { barSpacing: 10, rightOffset: 2 } })
  const candles = chart.addSeries(CandlestickSeries)
  candles.setData(ticks[0].map(bar => ({ ...bar, time: timeOf(bar) })))
  const others = figuresByTick[0].map(({ title, values, pane }) => {
    const quiet = { lastValueVisible: false, priceLineVisible: false }
    const series = ['VOLUME', 'MACD'].includes(title)
      ? chart.addSeries(HistogramSeries, quiet, pane)
      : chart.addSeries(LineSeries, { ...quiet, lineWidth: 1 }, pane)
    // Bars without a figure yet are left out, while `at` still counts them: the values null, null,
    // 5 give one point, at the time of the third bar.
    series.setData(values.flatMap((value, at) => (value === null ? [] : [{ time: timeOf(ticks[0][at]), value }])))
    return series
  })

  // Each list ends with the same day, and an update at the time of the last point replaces that
  // point instead of adding one. Every series needs a figure for this last bar.
  return tick => {
    const last = ticks[tick].length - 1
    const time = timeOf(ticks[tick][last])
    candles.update({ ...ticks[tick][last], time })
    others.forEach((series, at) => series.update({ time, value: figuresByTick[tick][at].values[last]! }))
  }
}

const nextFrame = () => new Promise(requestAnimationFrame)

function prepare(name: 'ours' | 'reference', ticks: MarketBar[][]) {
  const box = document.body.appendChild(document.createElement('div'))
  box.style.cssText = `width:${SIZE.width}px;height:${SIZE.height}px`
  const show = { ours, reference }[name](box, ticks)
  // Can be played again and again: it goes back to tick 0 and uses the chart that is already
  // there.
  return async () => {
    for (let tick = 0; tick < ticks.length; tick++) {
      show(tick)
      await nextFrame()
    }
    // Animation callbacks run before their frame is painted. One more frame lets the last tick be
    // painted before the cost is read.
    await nextFrame()
  }
}

// The bundle keeps its own names to itself, but the bench calls `prepare` from outside by name.
Object.assign(window, { prepare })
