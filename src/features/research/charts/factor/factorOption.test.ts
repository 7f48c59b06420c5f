/*
 * Checks the options of factor charts from payload to drawn labels. Most cases go through
 * `optionOf`, which skips the payload and hands a source straight to `factorChartOption`; the
 * first case takes the whole way through the deferred handle, because identity is what it tests.
 * The last case renders real charts with ECharts, as the distance between labels is known only
 * after layout.
 */
import { init } from 'echarts'
import { expect, it } from 'vitest'
import { strategyEquityOption } from '../equity/equityOption'
import { factorChartOption } from './factorOption'
import { deferredFactorChart, factorChartSource } from './factorSource'

const Dates = ['2024-01-02', '2024-01-03']

/**
 * No chart has an axis 7, so any series that kept the given index would show up in the expected
 * names below.
 */
const optionOf = (key: string, names: unknown[], dates: unknown[] = Dates) =>
  factorChartOption({ key, dates, series: names.map(name => ({ name, data: [0.1234, -1], yAxisIndex: 7 })) })

it('builds a chart once for each payload and theme', () => {
  const payload = { xAxis: { data: Dates }, series: [{ data: ['0.5', { value: 2 }, [0, 3], 'x', true, Infinity] }] }
  const handle = deferredFactorChart(payload, 'return_chart')
  const source = factorChartSource(handle)!
  const option = factorChartOption(source)

  expect(deferredFactorChart(payload, 'return_chart')).toBe(handle)
  // The dark build comes between two light ones on purpose: it must not push the light option out
  // of the cache.
  expect(factorChartOption(source, 'dark')).not.toBe(option)
  expect(factorChartOption(source)).toBe(option)
  expect(factorChartSource(option)).toBe(source)
  // A list gives its last number, an object its `value`; text, booleans and infinity become gaps.
  expect(option.series[0].data).toEqual([0.5, 2, 3, null, null, null])
})

// `constructor` is a name that every plain object inherits, so it must come back as it is and not
// as a looked-up label.
it.each([
  ['return_chart', ['GROUP_2', 'long_short', null], ['第 2 组 line 0', '多空组合 line 0', '序列 3 line 0']],
  ['ic_den_chart', ['factor.series.density', 'factor.series.density'], ['样本密度 bar 0', '参考密度 bar 0']],
  ['ic_seq_chart', ['factor.series.ic', 'factor.series.cumulative_ic'], ['IC bar 0', '累计 IC line 1']],
  ['rank_ic_decay_chart', ['factor.axis.ic_value'], ['Rank IC bar 0']],
  ['ic_self_correlation_chart', ['constructor'], ['constructor line 0']],
])('names the series of %s and puts them on axes that exist', (key, names, expected) => {
  const { series } = optionOf(key, names)
  expect(series.map(({ name, type, yAxisIndex }) => `${name} ${type} ${yAxisIndex}`)).toEqual(expected)
})

it.each([
  ['return_chart', '0.10', '0.1234'],
  ['simple_return_chart', '10%', '12.34%'],
  ['ic_seq_chart', '0.1', '0.1234'],
])('%s shows 0.1 as %s on the axis and 0.1234 as %s in the tooltip', (key, onAxis, inTooltip) => {
  const { yAxis, tooltip } = optionOf(key, ['<b>{x}', 'group_2'])
  // The first item has no series index and counts as series 0; neither has a name, so both names
  // come from the built series.
  const items = [
    { axisValue: Dates[0], value: 0.1234 },
    { seriesIndex: 1, value: NaN },
  ]
  expect(yAxis[0].axisLabel.formatter(0.1)).toBe(onAxis)
  // Braces are the syntax of rich text and turn into full-width ones, while the HTML below keeps
  // them and escapes the tags.
  expect(tooltip.formatter.canvasFormatter(items)).toBe(
    `{heading|2024/01/02}\n{swatch0|●} {label|<b>｛x｝}  {value|${inTooltip}}\n{swatch1|●} {label|第 2 组}  {value|—}`,
  )
  expect(tooltip.formatter.canvasHtml?.(items)).toContain(`&lt;b&gt;{x}\u2002${inTooltip}`)
})

it('locks the zoom of a chart with a single date', () => {
  const isLocked = (dates: unknown[]) => optionOf('return_chart', ['a'], dates).dataZoom[0].zoomLock
  // Two times on one day are two entries but a single date, so the third chart is locked as well.
  expect([Dates, [Dates[0]], ['2024-01-02 09:30', '2024-01-02 15:00']].map(isLocked)).toEqual([false, true, true])
})

/**
 * Day 0 of January is 31 December 2020, so the list starts there; later days roll over into the
 * next months.
 */
const daysFrom2021 = (length: number) =>
  Array.from({ length }, (_, day) => new Date(Date.UTC(2021, 0, day)).toISOString().slice(0, 10))

it.each([
  ['a factor', optionOf('return_chart', ['a'], daysFrom2021(780))],
  ['a backtest', strategyEquityOption({ points: daysFrom2021(8).map(ts => ({ ts, equity: 1 })) }, {}, 390)],
])('keeps the dates under the curve of %s apart at every width', (_, option) => {
  function closestLabels(width: number) {
    const chart = init(null, null, { renderer: 'svg', ssr: true, width, height: 300 })
    chart.setOption(option)
    const labels = chart
      .getZr()
      .storage.getDisplayList(true)
      .flatMap(shape => {
        // The box is cloned before it is moved into chart coordinates, so the shape's own
        // rectangle stays untouched.
        const box = shape.getBoundingRect().clone()
        box.applyTransform(shape.getComputedTransform())
        return /^\d{4}\//.test((shape as { style: { text?: string } }).style.text ?? '') ? [box] : []
      })
    chart.dispose()
    labels.sort((one, other) => one.x - other.x)
    // The gap runs from the right edge of one label to the left edge of the next, which needs the
    // sorting by x above.
    return Math.min(...labels.slice(1).map(({ x }, index) => x - labels[index].x - labels[index].width))
  }
  const widths = Array.from({ length: 20 }, (_, step) => 320 + 4 * step)
  expect(Math.min(...widths.map(closestLabels))).toBeGreaterThan(5)
})
