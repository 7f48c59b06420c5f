// @vitest-environment jsdom
import { config, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { installChartRig } from '@test/support/chartSurface'
import { platform, usePlatform } from '@test/support/fakePlatform'
import { firePage } from '@test/support/pageHooks'
import { useFontSizeStore } from '@/stores/fontSize'
import { entriesOf, zoomEntries } from '../chartOption'
import { attachCanvasTooltip } from '../theme/tooltip'
import ChartCanvas from './ChartCanvas.vue'
import { createPinchZoom } from './pinchZoom'
import { placeTooltip } from './tooltipOverlay'

vi.mock('./ChartSurface.vue', () => import('@test/support/chartSurface'))
enableAutoUnmount(afterEach)

let rig: ReturnType<typeof installChartRig>
/**
 * Moves the fake clock and lets pending promises run; the default of 400 ms is enough for a chart
 * to start or redraw.
 */
const settle = (ms = 400) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => {
  // Only these three are faked; everything else, promises included, keeps its real timing.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  config.global.plugins = [createPinia()]
  rig = installChartRig()
})
afterEach(() => void vi.useRealTimers())

const anOption = (last = 3, more = {}) => ({
  xAxis: { type: 'category', data: ['a', 'b', 'c'] },
  yAxis: {},
  dataZoom: [{ type: 'inside' }],
  series: [{ type: 'line', data: [1, 2, last] }],
  ...more,
})

async function mountHost(props = {}) {
  const host = mount(ChartCanvas, { props: { option: anOption(), ...props } })
  await settle()
  return { host, chart: rig.charts[0] }
}

/**
 * Reads the newest chart, in case the host has made another one since mounting.
 */
const drawnData = () => entriesOf(rig.charts[rig.charts.length - 1].getOption().series)[0].data

describe('options', () => {
  it('draws only the last of ten options in a frame', async () => {
    const { host, chart } = await mountHost({ resetKey: 'run' })
    expect(host.emitted('ready')).toHaveLength(1)
    // Waiting for the props lets Vue update but does not move the fake clock, so all ten options
    // arrive before the next draw. The two calls expected below are the one at mounting and one
    // for the tenth option.
    for (let last = 1; last <= 10; last++) await host.setProps({ option: anOption(last) })
    await settle()
    expect(chart.setOption).toHaveBeenCalledTimes(2)
    expect(chart.resize).not.toHaveBeenCalled()
    expect(drawnData()).toEqual([1, 2, 10])
  })

  it.each(['inactive', 'on a hidden page', 'under a hidden parent'])(
    'draws nothing while %s, then catches up',
    async way => {
      const { host, chart } = await mountHost()
      async function setShown(isShown: boolean) {
        if (way === 'inactive') await host.setProps({ active: isShown })
        else if (way === 'on a hidden page') firePage(isShown ? 'show' : 'hide')
        else {
          // A parent that is not displayed is measured with a width of 0, and the host learns of
          // it only through `resize`.
          rig.box.width = isShown ? 400 : 0
          host.vm.resize()
        }
        await settle()
      }
      await setShown(false)
      await host.setProps({ option: anOption(7) })
      await settle()
      // The one call is the draw at mounting, so the new option is still waiting.
      expect(chart.setOption).toHaveBeenCalledTimes(1)

      await setShown(true)
      expect(drawnData()).toEqual([1, 2, 7])
    },
  )

  // The zoom survives a new option only under the same, defined reset key. Without a key it starts
  // over even though nothing changed.
  it.each([
    { from: 'run', to: 'run', start: 40 },
    { from: 'run', to: 'other', start: 0 },
    { from: undefined, to: undefined, start: 0 },
  ])('from the reset key $from to $to the zoom starts at $start', async ({ from, to, start }) => {
    const { host, chart } = await mountHost({ resetKey: from })
    chart.dispatchAction({ type: 'dataZoom', start: 40, end: 100 })
    await host.setProps({ option: anOption(4), resetKey: to })
    await settle()
    expect(zoomEntries(chart)[0].start).toBe(start)
  })

  it('follows the font size and converts colours, leaving the option as it was', async () => {
    const option = anOption(3, { color: ['#E06A8224'], textStyle: { fontSize: 12, lineHeight: 20 } })
    const { chart } = await mountHost({ option })
    // The last two hex digits are the opacity: 24 is 36, and 36 / 255 is 0.1411. The default size
    // adds 1 to the font and leaves the line height alone.
    expect(chart.getOption()).toMatchObject({
      animation: false,
      color: ['rgba(224,106,130,0.1411764705882353)'],
      textStyle: { fontSize: 13, lineHeight: 20 },
    })
    useFontSizeStore().setFontSize('sm')
    await settle()
    // The small size is worked out from the original 12 and 20, each less 0.5 and 2.5. Had the
    // first draw written 13 into the option, this one would start from the wrong number, which the
    // check below rules out.
    expect(chart.getOption().textStyle).toMatchObject({ fontSize: 11.5, lineHeight: 17.5 })
    expect(option).toMatchObject({ color: ['#E06A8224'], textStyle: { fontSize: 12 } })
  })

  it('resizes for half a pixel, not for less', async () => {
    const { host, chart } = await mountHost()
    // 400.5 is only 0.1 more than the measurement before it and still resizes, so the comparison
    // is with the size last drawn and not with the one last measured.
    for (const width of [400.4, 400.5]) {
      rig.box.width = width
      host.vm.resize()
      await settle()
    }
    expect(vi.mocked(chart.resize).mock.calls).toEqual([[{ width: 400.5, height: 280 }]])
  })
})

it('draws in the mini-program as sharply as the largest canvas allows, also after a rotation', async () => {
  usePlatform('weixin')
  Object.assign(platform.windowInfo, { pixelRatio: 3 })
  rig.box = { width: 390, height: 564 }
  const { host, chart } = await mountHost()
  const canvas = (chart.getZr().painter as unknown as { root: HTMLCanvasElement }).root
  const size = () => [canvas.width, canvas.height]
  // At a pixel ratio of 3 the height would be 1692. The longer side is held to 1365, which makes
  // the ratio 1365 / 564, about 2.42, and the width 943 after rounding down.
  expect(size()).toEqual([943, 1365])

  rig.box = { width: 780, height: 300 }
  host.vm.resize()
  await settle()
  // The ratio is worked out anew: 1365 / 780 is 1.75, and 300 × 1.75 is 525.
  expect(size()).toEqual([1365, 525])
})

describe('failures', () => {
  it('recovers by its button after a failed measurement', async () => {
    // Without the selector query the host cannot measure its box.
    delete platform.uni.createSelectorQuery
    const { host } = await mountHost()
    expect(host.get('[role=alert]').text()).toContain('图表无法初始化，请重试')

    rig = installChartRig()
    // Measuring works again from here on, but a resize alone must not leave the error state; only
    // the button does.
    host.vm.resize()
    await settle()
    expect(host.vm.status).toBe('error')
    await host.get('.app-button').trigger('tap')
    await settle()
    expect(host.vm.status).toBe('ready')
  })

  it('gives a chart eight active seconds to start', async () => {
    rig.starts = false
    const { host } = await mountHost()
    await host.setProps({ active: false })
    await settle(20_000)
    await host.setProps({ active: true })
    // The 400 ms spent active while mounting do not count, as 400 + 7900 would already be past
    // eight seconds. The time starts afresh when the chart becomes active again, so 7900 is still
    // loading and 8100 has failed.
    await settle(7900)
    expect(host.text()).toBe('图表加载中')
    await settle(200)
    expect(host.text()).toContain('图表初始化失败，请重试')
  })

  it('says so when the first option cannot be drawn', async () => {
    // There is no y axis 4, so drawing this option fails.
    const { host } = await mountHost({ option: anOption(3, { series: [{ type: 'line', yAxisIndex: 4, data: [1] }] }) })
    expect(host.vm.status).toBe('error')
  })

  // A failure is recognised by its message in any letter case or by an error code, even one given
  // as text.
  it.each([
    [{ errMsg: 'drawCanvas:ok' }, 'ready'],
    [{ errMsg: 'drawCanvas:FAIL' }, 'error'],
    [{ errCode: '7' }, 'error'],
  ])('on iOS waits for the commit, and after %j is %s', async (answer, status) => {
    usePlatform('ios')
    const { host } = await mountHost()
    expect(host.vm.status).toBe('loading')

    const commits = rig.canvasCalls.filter(([name]) => name === 'draw')
    // A single draw call carries the callback, and the host stays in loading until the platform
    // calls it.
    expect(commits).toEqual([['draw', true, expect.any(Function)]])
    const done = commits[0][2] as (result: object) => void
    done(answer)
    await settle()
    expect(host.vm.status).toBe(status)
    expect(host.text().includes('原生图表绘制失败，请重试')).toBe(status === 'error')
  })
})

describe('tooltip', () => {
  it('shows the attached HTML a pixel larger, until the tip is hidden', async () => {
    // The odd spelling of the style is deliberate: the size must be found despite capitals and a
    // space before the colon, and comes out as a plain `font-size:12px`.
    const html = () => '<span style="FONT-SIZE : 11px">收益</span>'
    const formatter = attachCanvasTooltip(html, () => '收益', {}, html)
    const { host, chart } = await mountHost({ option: anOption(3, { tooltip: { trigger: 'axis', formatter } }) })
    chart.dispatchAction({ type: 'showTip', seriesIndex: 0, dataIndex: 1 })
    await settle()
    expect(host.get('.chart-tooltip').html()).toContain('<span style="font-size:12px">收益</span>')

    chart.dispatchAction({ type: 'hideTip' })
    await settle()
    expect(host.find('.chart-tooltip').exists()).toBe(false)
  })

  // The tip stands 12 px from the pointer and is 100 px high. In the second case it would end at
  // 362 in a chart of 280, so it goes above, 250 - 12 - 100 = 138, and to the left, 700 - 12 - 340
  // = 348. In the third neither side has room, so it fills the width less 8 px at each edge.
  it.each([
    { x: 100, y: 50, viewWidth: 800, place: { left: 112, top: 62, width: 340, side: 'left' } },
    { x: 700, y: 250, viewWidth: 800, place: { left: 348, top: 138, width: 340, side: 'right' } },
    { x: 60, y: 50, viewWidth: 320, place: { left: 8, top: 62, width: 304, side: 'right' } },
  ])('keeps clear of a pointer at $x in a chart of $viewWidth px', ({ x, y, viewWidth, place }) => {
    expect(placeTooltip([x, y], [viewWidth, 280], 100)).toEqual(place)
  })
})

describe('pinch', () => {
  const fingers = (distance: number) => [{ clientX: 0 }, { clientX: distance }]

  async function startPinch(start: number, end: number) {
    const { chart } = await mountHost()
    chart.dispatchAction({ type: 'dataZoom', start, end })
    const zooms: unknown[] = []
    chart.on('datazoom', () => void zooms.push([zoomEntries(chart)[0].start, zoomEntries(chart)[0].end]))
    const pinch = createPinchZoom(() => chart)
    // One finger does not start a pinch. The two fingers start 100 px apart, so later distances
    // read as percentages.
    expect([pinch.start([{ clientX: 0 }]), pinch.start(fingers(100))]).toEqual([false, true])
    return { pinch, zooms }
  }

  // The span is divided by the change in distance and kept around its middle. Half the distance
  // turns 0..10 into a span of 20, which is shifted from -5..15 to 0..20. The span stays between 5
  // and 100, as the last two cases show.
  it.each([
    [0, 100, 200, [25, 75]],
    [0, 10, 50, [0, 20]],
    [40, 60, 5000, [47.5, 52.5]],
    [80, 100, 1, [0, 100]],
  ])('from %d..%d to %d percent of the distance gives %j', async (start, end, distance, zoom) => {
    const { pinch, zooms } = await startPinch(start, end)
    pinch.move(fingers(distance))
    expect(zooms).toEqual([zoom])
  })

  it('skips moves that come too fast, but never the last', async () => {
    const { pinch, zooms } = await startPinch(0, 100)
    // The moves come at 0, 10 and 20 ms. The first is drawn at once and the other two are held
    // back; `end` then draws the latest, 100 / 4 = 25 wide, while the one at 300 never appears.
    for (const distance of [200, 300, 400]) {
      pinch.move(fingers(distance))
      await settle(10)
    }
    pinch.end()
    expect(zooms).toEqual([
      [25, 75],
      [37.5, 62.5],
    ])
  })
})
