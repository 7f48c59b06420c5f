// @vitest-environment jsdom
import { config, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { installChartRig } from '@test/support/chartSurface'
import { platform } from '@test/support/fakePlatform'
import { entriesOf, zoomEntries, type ChartOption } from '../chartOption'
import { strategyEquityOption } from '../equity/equityOption'
import { deferredFactorChart } from '../factor/factorSource'
import ChartCanvas from '../host/ChartCanvas.vue'
import NextResearchChartCard from './NextResearchChartCard.vue'

vi.mock('../host/ChartSurface.vue', () => import('@test/support/chartSurface'))
enableAutoUnmount(afterEach)

let rig: ReturnType<typeof installChartRig>
/**
 * Runs 400 ms of faked time together with the promises in between, so what a mount or a new prop
 * has set off is finished before the next expectation.
 */
const settle = () => vi.advanceTimersByTimeAsync(400)

beforeEach(() => {
  // Only these three are faked. Other clocks and the frame callbacks keep running for real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  config.global.plugins = [createPinia()]
  rig = installChartRig()
})
afterEach(() => void vi.useRealTimers())

/**
 * Five evenly spaced days make four steps, so index k stands at k × 25 percent: a zoom from 0 to
 * 50 shows the indexes 0 to 2.
 */
const Days = ['2024-01-02', '2024-01-03', '2024-01-04', '2024-01-05', '2024-01-06']

const factorChart = (key: string, ...lists: unknown[][]) =>
  deferredFactorChart({ x: [{ data: Days }], y: lists.map((data, at) => ({ name: `group_${at + 1}`, data })) }, key)

/**
 * Only the fifth equity varies, so two options differ just outside a zoom to the first half. The
 * single buy on the fourth day yields one marker, and the balance of 100 makes an equity of 104 a
 * return of 4%.
 */
function equityOption(last: number) {
  const pointsOf = (values: number[]) => values.map((equity, at) => ({ ts: Days[at], equity }))
  const chart = {
    points: pointsOf([100, 102, 104, 150, last]),
    benchmark: { symbol: 'csi300', points: pointsOf([100, 101, 100, 101, 100]) },
    trade_days: [{ day: Days[3], equity: 150, buy_count: 1 }],
  }
  return strategyEquityOption(chart, { params: { init_balance: 100 } }, 400)
}

async function mountCard(option: ChartOption, props = {}) {
  const card = mount(NextResearchChartCard, { props: { title: '收益', option, runId: 1, active: true, ...props } })
  await settle()
  return card
}

/**
 * The newest chart, because a retry adds another one to the rig.
 */
const chart = () => rig.charts[rig.charts.length - 1]
const zoomTo = (start: number, end: number) => chart().dispatchAction({ type: 'dataZoom', start, end })
/**
 * Reads the window from the chart's model after the dispatch, so a window that the card has
 * widened shows its final ends and not the ones asked for.
 */
const zoomWindow = () => [zoomEntries(chart())[0].start, zoomEntries(chart())[0].end]
const yRanges = () => entriesOf(chart().getOption().yAxis).map(({ min, max }) => [min, max])

// 550 px still counts as narrow, so 551 is the first width with the tall main chart. A legend
// takes 22 px: 300 − 22 = 278 for two return series. The last row gives 280 − 22 = 258, so that
// chart has a legend even with one series, and its width plays no part.
it.each([
  ['return_chart', 1, 500, 300],
  ['return_chart', 2, 500, 278],
  ['return_chart', 1, 551, 360],
  ['ic_decay_chart', 1, 900, 258],
])('gives %s with %d series in %d px the height %d', async (key, count, layoutWidth, height) => {
  const card = await mountCard(factorChart(key, ...Array(count).fill([1, 2])), { layoutWidth })
  expect(card.getComponent(ChartCanvas).props('height')).toBe(height)
})

it('says that it is computing, or has no numbers', async () => {
  // None of the three values reads as a number, so there is nothing to draw, and `loading` alone
  // decides which of the two messages appears.
  const card = await mountCard(factorChart('return_chart', [null, 'NaN', ' ']), { loading: true })
  expect(card.find('[aria-label=收益正在计算]').exists()).toBe(true)
  await card.setProps({ loading: false })
  expect(card.get('[role=status]').text()).toBe('暂无收益数据')
})

it('mounts a secondary chart when it comes near, and only pauses it afterwards', async () => {
  let report: (result: object) => void = () => {}
  // Keeps only the callback of the viewport observer, so the test decides when the card comes
  // near. Until it reports, no canvas may exist.
  const observe = (id: string, callback: typeof report) => id.includes('research-viewport') && (report = callback)
  platform.uni.createIntersectionObserver = () => ({ relativeToViewport: () => ({ observe }), disconnect() {} })
  const card = await mountCard(factorChart('ic_seq_chart', [1, 2]))
  expect(card.findComponent(ChartCanvas).exists()).toBe(false)

  // First 20% in sight, which mounts the canvas, then out of sight again. The same chart must
  // survive undisposed, merely inactive.
  for (const intersectionRatio of [0.2, 0]) {
    report({ intersectionRatio })
    await settle()
  }
  expect(card.getComponent(ChartCanvas).props('active')).toBe(false)
  expect(rig.charts.map(each => !!each.isDisposed())).toEqual([false])
})

it('widens a window without two dates, and fits the bars of the widened one', async () => {
  await mountCard(factorChart('ic_seq_chart', [90, 10, 20, 50, 90]))
  // 30 to 35 percent of four steps is 1.2 to 1.4, with no index inside. The widened window holds
  // the indexes 1 and 2 with the bars 10 and 20, and the axis ends 5% above the taller one, at 21.
  // A fit made before the widening would have had no bar to go by.
  zoomTo(30, 35)
  expect(zoomWindow()).toEqual([25, 50])
  expect(yRanges()[0]).toEqual([0, 21])
})

it('fits the axis to the series that its legend leaves on', async () => {
  const card = await mountCard(factorChart('return_chart', [0, 10], [0, 100]))
  // Switches off group_2, whose 100 would otherwise set the axis. What remains is 0 to 10, again
  // with 5% on top.
  await card.findAll('.chart-legend__item')[1].trigger('tap')
  await settle()
  expect(yRanges()).toEqual([[0, 10.5]])
})

it('keeps the zoom and its fitted axes through a live point, with one redraw when not zoomed', async () => {
  const card = await mountCard(equityOption(160))
  await card.setProps({ option: equityOption(170) })
  await settle()
  // One call for the mount and one for the live point. The fit of the whole window has the
  // signature that the option brings itself, so it is not drawn again. This has to be counted
  // before the zoom, which draws its own fit.
  expect(chart().setOption).toHaveBeenCalledTimes(2)

  zoomTo(0, 50)
  const fitted = yRanges()
  expect(fitted[0]).toEqual([99, 105])
  // The 400 lies outside the window with its 100, 102 and 104, so neither axis may move.
  await card.setProps({ option: equityOption(400) })
  await settle()
  expect([zoomWindow(), yRanges()]).toEqual([[0, 50], fitted])
})

it('makes room for the decimals of quiet days, and does not move the plot for each digit', async () => {
  // The first two amounts differ by 3 yuan. In units of 10,000 they need four decimals, as in
  // 102.8009, while the later amounts are far enough apart for short labels.
  const points = [1_028_009, 1_028_012, 1_028_070, 1_500_000, 2_000_000].map((equity, at) => ({ ts: Days[at], equity }))
  await mountCard(strategyEquityOption({ points }, { params: { init_balance: 1_000_000 } }, 400))
  function leftAfterZoom(end: number) {
    zoomTo(0, end)
    return Number(entriesOf(chart().getOption().grid)[0].left)
  }
  const room = leftAfterZoom(25)
  expect(room).toBeGreaterThan('102.8009'.length * 7.9)
  // While zoomed, the room already drawn is handed to the next fit and kept, even if the labels
  // get shorter. Only the whole window starts afresh and returns to 52.
  expect([50, 25, 100].map(leftAfterZoom)).toEqual([room, room, 52])
})

it('takes the trade markers away with the equity line', async () => {
  await mountCard(equityOption(160))
  // The buys are the second series, right after the equity line. They are emptied and not removed,
  // so the index still holds while the line is off.
  const buys = () => entriesOf(chart().getOption().series)[1].data
  chart().dispatchAction({ type: 'legendToggleSelect', name: '账户净值' })
  await settle()
  expect(buys()).toEqual([])
  // Only the benchmark, at most 101, is left to fit. With the equity line the axis would have to
  // reach beyond 160.
  expect(yRanges()[0][1]).toBeLessThan(102)

  chart().dispatchAction({ type: 'legendToggleSelect', name: '账户净值' })
  await settle()
  expect(buys()).toHaveLength(1)
})

it('puts crowded markers behind the curve until a zoom gives them room, also after a live point', async () => {
  const busyOption = (count: number) => {
    // One buy on each day, with the same list used for points and trade days: 200 markers over the
    // whole width, but only about 20 in the first tenth.
    const points = Array.from({ length: count }, (_, day) => ({ ts: day * 86_400_000, equity: 100, buy_count: 1 }))
    return strategyEquityOption({ points, trade_days: points }, {}, 400)
  }
  const areMarkersOnTop = () => {
    const [line, buys] = entriesOf(chart().getOption().series)
    return Number(buys.z) > Number(line.z)
  }
  const card = await mountCard(busyOption(200))
  expect(areMarkersOnTop()).toBe(false)

  zoomTo(0, 10)
  expect(areMarkersOnTop()).toBe(true)
  // The new option is styled for the whole run, where the markers are crowded, so the zoomed style
  // has to be put on again after it.
  await card.setProps({ option: busyOption(201) })
  await settle()
  expect(areMarkersOnTop()).toBe(true)
  zoomTo(0, 100)
  expect(areMarkersOnTop()).toBe(false)
})

it('gives a retried chart its zoom back, but not another run', async () => {
  const card = await mountCard(equityOption(160))
  zoomTo(0, 50)
  card.getComponent(ChartCanvas).vm.retry()
  await settle()
  // Two charts now exist, and the second has taken over the window and the axes of the first.
  expect([rig.charts.length, zoomWindow(), yRanges()[0]]).toEqual([2, [0, 50], [99, 105]])

  // A new run is a new subject, so the remembered zoom is dropped and the whole run shows.
  await card.setProps({ runId: 2, option: equityOption(170) })
  await settle()
  expect(zoomWindow()).toEqual([0, 100])
})
