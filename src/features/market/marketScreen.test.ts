// @vitest-environment jsdom
import { installChartRig } from '@test/support/chartSurface'
import { at } from '@test/support/market'
import { until } from '@test/support/nextStore'
import { firePage } from '@test/support/pageHooks'
import { useSectionRig } from '@test/support/section'
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { platform } from '@test/support/fakePlatform'
import ChartColumn from './chart/ChartColumn.vue'
import { sourceLabel } from './quotes/sources'
import { createMarketScreen, marketScreenKey, type NextMarketProps } from './useMarketScreen'

// vi.mock is hoisted above the imports, so ChartColumn gets the test surface although its import
// stands higher up.
vi.mock('@/features/research/charts/host/ChartSurface.vue', () => import('@test/support/chartSurface'))

const { gateway, open } = useSectionRig()
const LIST = 'GET market/instruments'
const FIRST = '600000.SH'
const EMPTY_PAGE = { items: [], total: 0, next_offset: null }

/**
 * The screen and the gateway must agree on the time, or quotes and ticks would be dated
 * differently from what the screen expects.
 */
function setClocks(time: string) {
  vi.setSystemTime(at(time))
  gateway.market.setClock(at(time))
}

beforeEach(() => {
  // Only these three are faked; intervals and the rest stay real. Fake time also runs on with real
  // time, so the search pause passes without being advanced by hand.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  setClocks('10:05:20')
})
afterEach(() => void vi.useRealTimers())

async function openScreen(link: NextMarketProps = {}) {
  // Reactive, so that a test can leave the screen by changing `active`.
  const props = reactive({ active: true, ...link })
  const { screen, auth } = await open('market', () => createMarketScreen(props))
  auth.status = 'authenticated'
  await nextTick()
  const { list, quotes, chart } = screen
  return {
    ...screen,
    screen,
    props,
    // "idle" means that neither the pause after typing nor a request is left.
    listed: () => until(() => list.status === 'idle'),
    // The parts load independently, so all of them are awaited; a test that expects one to fail
    // needs its own condition.
    loaded: () => until(() => quotes.record.source && quotes.book && quotes.context && !chart.isLoading),
    subscribed: () => until(() => gateway.market.broker.topics().length === 1),
    async leaveAndReturn() {
      props.active = false
      // Without this tick Vue would merge both changes, and the screen would never notice that it
      // was left.
      await nextTick()
      props.active = true
      await nextTick()
    },
  }
}

it('loads the first instrument behind the list, pages, and keeps a selection that a search finds', async () => {
  const { list, view, handleBack, loaded, listed } = await openScreen()
  await loaded()
  // The first instrument is selected without `onOpened`, so the list stays in front while its data
  // is already loaded, once.
  expect([list.selected?.symbol, view.isListShown, gateway.requests('GET market/intraday').length]).toEqual([
    FIRST,
    true,
    1,
  ])
  // A page holds 50 instruments, so the second brings the remaining 20 of 70.
  await list.loadInstruments('more')
  expect([list.instruments.length, list.hasMore]).toEqual([70, false])

  list.selectInstrument(list.instruments[1])
  await nextTick()
  view.areDetailsOpen = true
  // Evaluated from left to right: the first step back closes the details and leaves the list
  // hidden, the second shows the list, and the third finds nothing to undo.
  expect([handleBack(), view.isListShown, handleBack(), handleBack()]).toEqual([true, false, true, false])

  // The three searches cover a selection that is among the results, one that is not and gives way
  // to the first result, and an empty result that leaves nothing selected.
  for (const [text, name] of [
    ['银行', '招商银行'],
    ['茅台', '贵州茅台'],
    ['无此证券', undefined],
  ]) {
    // The second call comes within the pause and replaces the first, so the single character is
    // never requested.
    list.search(text![0])
    list.search(text!)
    await listed()
    expect(list.selected?.name).toBe(name)
  }
  // The first two list requests were the opening page and the one for "more".
  expect(
    gateway
      .requests(LIST)
      .slice(2)
      .map(call => call.query.q),
  ).toEqual(['银行', '茅台', '无此证券'])
})

it('makes up on return for a page that was dropped and a search that was skipped', async () => {
  const { list, listed, leaveAndReturn } = await openScreen()
  await listed()
  // Holds the answer back, so that the screen is hidden while the request is under way.
  const held = gateway.faults.hold(LIST)
  void list.loadInstruments('more')
  await held.arrived
  firePage('hide')
  // Hiding cancels the load at once, but the list remembers that it was for "more" and not for the
  // first page.
  expect(list.status).toBe('idle')
  firePage('show')
  // 70 rows prove that the second page was repeated and added to the first; a fresh first page
  // would leave 50.
  await until(() => list.instruments.length === 70)

  list.search('茅台')
  // Leaves during the pause after typing, before any request for the new text has gone out.
  await leaveAndReturn()
  await until(() => list.instruments.length === 1)
})

it('never mixes two searches', async () => {
  const { list, listed } = await openScreen()
  await listed()
  // Status 200 with a body that is not JSON: the request succeeds but cannot be read.
  gateway.faults.answer(LIST, 200, '<html>')
  list.search('银行')
  // Checked before any answer: the old offset is gone at once, so no further page of the old
  // search can be added to the new one.
  expect(list.hasMore).toBe(false)
  await listed()
  // The rows belonged to the earlier search, so they are cleared instead of standing under a text
  // they do not answer.
  expect([list.instruments, list.total, list.error]).toEqual([[], 0, '服务返回的数据格式有误，请稍后重试'])
})

it('keeps a link that failed for the retry, but not for a search', async () => {
  // The context answers without an instrument, and the failure applies to one request only.
  gateway.faults.answer('GET market/context', 200, {})
  const { list, listed } = await openScreen({ initialSymbol: 'a&b\n' })
  await listed()
  expect([list.error, list.selected]).toEqual(['未能解析所选证券', null])
  // The symbol is still pending, so a plain reload resolves it again. This time the gateway itself
  // answers, hence the other message.
  await list.loadInstruments()
  // The ampersand and the line break arrive unchanged, although the list trims its own search
  // text.
  expect([list.error, gateway.requests('GET market/context')[1].query.symbol]).toEqual(['未找到该证券', 'a&b\n'])
  // Typing gives up the linked symbol, so the old error cannot return with the new results.
  list.search('茅台')
  await listed()
  expect([list.error, list.selected?.name]).toEqual(['', '贵州茅台'])
})

it('opens a linked symbol that only its context knows, and still has it on return', async () => {
  // Applies to every list request of this test, so the symbol can only be found through its
  // context.
  gateway.faults.answer(LIST, 200, EMPTY_PAGE, { times: Infinity })
  const { list, view, listed, leaveAndReturn } = await openScreen({
    initialSymbol: 'RB_DOMINANT.SHFE',
    initialMarket: 'future',
  })
  await listed()
  await leaveAndReturn()
  await listed()
  // An empty list is loaded again on return, hence two requests. The list stays hidden because a
  // link opens its instrument directly.
  expect([gateway.requests(LIST).length, view.isListShown]).toEqual([2, false])
  // The selection survives the empty answer because the search has not changed; only a new search
  // drops a selection that it does not find.
  expect(list.selected).toMatchObject({ name: '螺纹钢主力', contract_multiplier: 10 })
})

it('lets each area fail and recover alone, and drops the answer for an earlier instrument', async () => {
  // The snapshot of the first instrument stays unanswered until another one is on screen.
  const late = gateway.faults.hold('GET market/snapshot')
  const { list, quotes, chart, loaded } = await openScreen()
  await late.arrived
  await until(() => quotes.context && !chart.isLoading)
  // Without a message the screen uses its own text; the next failure brings one, which is shown as
  // it is.
  gateway.faults.answer('GET market/context', 500)
  gateway.faults.answer('GET market/intraday', 500, { message: '行情源维护中' })
  list.selectInstrument(list.instruments[6])
  // Waits for two failures and two successes together: the book and the price must arrive although
  // context and chart do not.
  await until(() => quotes.contextError && chart.error && quotes.book && quotes.record.last_price)
  // The answer for the first instrument comes now and must neither replace the record nor raise an
  // error.
  late.release()
  expect([quotes.contextError, chart.error, quotes.snapshotError]).toEqual(['资料读取失败', '行情源维护中', ''])

  await Promise.all([quotes.loadContext(), chart.loadChartBars()])
  await loaded()
  // A limit above 500 shows that the record is that of the second instrument and was not
  // overwritten by the late snapshot.
  expect([quotes.contextError, chart.error, quotes.record.limit_up! > 500]).toEqual(['', '', true])
})

it('keeps the minutes of an earlier instrument out of the line of the next', async () => {
  const { list, chart, loaded } = await openScreen()
  await loaded()
  const late = gateway.faults.hold('GET market/intraday')
  // Not awaited, because this load cannot end before the held answer is released.
  void chart.loadChartBars(true)
  await late.arrived
  list.selectInstrument(list.instruments[6])
  await loaded()
  const { bars } = chart
  late.release()
  // Gives the late answer time to do harm; comparing at once would prove nothing.
  await vi.advanceTimersByTimeAsync(100)
  expect(chart.bars).toEqual(bars)
})

it('stays live through a poll, goes on by polls without the broker, and is silent once left', async () => {
  const { quotes, view, chart, props, loaded, subscribed } = await openScreen()
  await loaded()
  view.period = '1d'
  await until(() => chart.bars.length === 160)
  await subscribed()
  gateway.market.pushTick(FIRST, 12.34)
  await until(() => quotes.record.last_price === 12.34)
  // Taken after the tick, to check that the last daily bar carries the same volume as the quote.
  const { volume } = quotes.record
  // A poll brings the gateway's own snapshot; price, labels and last bar must nevertheless stay
  // those of the live feed.
  await Promise.all([quotes.loadQuoteData(), chart.loadChartBars(true)])
  expect([sourceLabel(quotes.record), quotes.bookStatus]).toEqual(['实时成交', '实时盘口'])
  expect(chart.bars[159]).toMatchObject({ close: 12.34, volume })

  // Refusing comes before dropping, so the reconnect attempts fail as well.
  gateway.market.broker.refuseConnections()
  gateway.market.broker.dropAll()
  // With no socket left, this price can reach the screen only through a poll.
  gateway.market.pushTick(FIRST, 12.56)
  vi.advanceTimersByTime(10_000)
  await until(() => quotes.record.last_price === 12.56)
  expect(sourceLabel(quotes.record)).toBe('最近价（非实时）')

  props.active = false
  await nextTick()
  const counts = () => [
    platform.uni.connectSocket.mock.calls.length,
    platform.uni.request.mock.calls.filter(([call]) => call.url.includes('/market/')).length,
  ]
  const before = counts()
  await vi.advanceTimersByTimeAsync(60_000)
  // A minute is longer than the longest reconnect delay, so a surviving retry or poll would show
  // in the counts.
  expect(counts()).toEqual(before)
})

it('keeps its line and its price through frames of the wrong form, and takes the next tick', async () => {
  const { quotes, chart, loaded, subscribed } = await openScreen()
  await Promise.all([loaded(), subscribed()])
  const [firstBar] = chart.bars
  // The id in the header has to be the one the screen subscribes with, or the frames would be
  // ignored for the wrong reason.
  const message = (body: string) => `MESSAGE\nsubscription:mirt-next-market\n\n${body}\0`
  // The given fields come last and replace the good ones, so a case is wrong in just the field it
  // names.
  const tick = (fields: object) => message(JSON.stringify({ lastPrice: 9, tickTime: at('10:05:20'), ...fields }))
  // From the outside in: frames without a usable header or id, bodies that are no tick, then ticks
  // with a bad price, time, date, total or book.
  const frames = [
    '<html>\0',
    'MESSAGE\0',
    'MESSAGE\nsubscription:other\n\n{}\0',
    ...['', 'null', '"text"', '7', '{}', '[null]', '{"data":[null]}', '{"lastPrice":'].map(message),
    ...[{ lastPrice: {} }, { lastPrice: -1 }, { lastPrice: 'x' }, { symbol: {} }].map(tick),
    ...[{ tickTime: {} }, { tickTime: 1e30 }, { tickTime: 'x' }, { tickTime: 1 }].map(tick),
    ...[{ tradingDate: 'unknown' }, { tradingDate: {} }, { volume: [], amount: 'x', preClose: {} }].map(tick),
    ...[{ asks: 7, bids: [null, {}], bid_volumes: 'x' }, { ask1: {} }].map(tick),
  ]
  for (const [index, frame] of frames.entries()) {
    const lastPrice = 10 + index
    // A good tick follows in the same message. Once its price is on the chart, the bad frame
    // before it has been dealt with.
    gateway.market.broker.sendRaw(frame + tick({ lastPrice }))
    await until(() => chart.bars[chart.bars.length - 1].close === lastPrice)
    // The first bar would change if a wrong time such as 1 were drawn. The frame is passed as the
    // message, so a failure names its case.
    expect([chart.bars[0], quotes.record.last_price], frame).toEqual([firstBar, lastPrice])
  }
})

it('follows the contract that becomes the dominant one overnight', async () => {
  // Ten seconds before midnight; on the next day the gateway names another dominant contract for
  // the same symbol.
  setClocks('03-31 23:59:50')
  const symbol = 'RB_DOMINANT.SHFE'
  const { list, quotes, loaded, subscribed } = await openScreen({
    initialSymbol: symbol,
    initialMarket: 'future',
  })
  await Promise.all([loaded(), subscribed()])
  gateway.market.pushTick(symbol, 3150)
  await until(() => quotes.record.last_price === 3150)
  expect(list.selected?.dominant_id).toBe('RB2505.SHF')

  setClocks('04-01 00:00:05')
  // This poll brings the new contract. The symbol stays the same, so only the contract code in the
  // quote's key makes the screen load again.
  await quotes.loadQuoteData()
  await Promise.all([loaded(), subscribed()])
  // Selection and list row must change together, or choosing the row again would bring back the
  // old contract.
  expect([list.selected, list.instruments[0]].map(one => one?.dominant_id)).toEqual(['RB2510.SHF', 'RB2510.SHF'])
  gateway.market.pushTick(symbol, 3345)
  // The tick proves that the feed works after the change of contract, not only the polls.
  await until(() => quotes.record.last_price === 3345)
})

it('loads a stock once, also when only its context names a trading code', async () => {
  // A trading code for a stock must not count as a change of contract; that would change the key
  // and load the chart a second time.
  gateway.faults.answer('GET market/context', 200, { symbol: FIRST, trading_code: '600000', sections: [] })
  const { list, loaded } = await openScreen()
  await loaded()
  // One more tick, so that a reload caused by the context would have been requested by now.
  await nextTick()
  expect([list.selected?.symbol, gateway.requests('GET market/intraday').length]).toEqual([FIRST, 1])
})

it('rests at the close after hours', async () => {
  setClocks('16:00')
  const { quotes, chart, loaded } = await openScreen()
  await loaded()
  // 240 bars are the minutes of a full trading day of four hours.
  expect([sourceLabel(quotes.record), quotes.bookStatus, chart.bars.length]).toEqual([
    '收盘价（非实时）',
    '收盘报价',
    240,
  ])
})

it('draws ten ticks of one frame once, and nothing for the clock', async () => {
  const rig = installChartRig()
  const { screen, quotes, loaded, subscribed } = await openScreen()
  await Promise.all([loaded(), subscribed()])
  const column = mount(ChartColumn, {
    props: { fills: false },
    global: { provide: { [marketScreenKey as symbol]: screen } },
  })
  onTestFinished(() => column.unmount())
  await until(() => rig.charts.length === 1)
  // Lets the first draws finish; they are cleared on the next line, so only those caused by the
  // ticks are counted.
  await vi.advanceTimersByTimeAsync(1000)
  const draws = vi.mocked(rig.charts[0].setOption).mockClear().mock

  // The peak stands in the middle: a high of 99 shows that all ticks were counted, although only
  // the state after the last one is drawn.
  const prices = [1, 2, 3, 4, 99, 6, 7, 8, 9, 10]
  const frameOf = (lastPrice: number) =>
    `MESSAGE\nsubscription:mirt-next-market\n\n${JSON.stringify({ lastPrice, tickTime: at('10:05:20') })}\0`
  // Joined into one message, so the ten frames are handled in one go.
  gateway.market.broker.sendRaw(prices.map(frameOf).join(''))
  await until(() => draws.calls.length > 0)
  // Three more seconds without a tick must not cause another draw.
  await vi.advanceTimersByTimeAsync(3000)
  expect([draws.calls.length, quotes.record.high]).toEqual([1, 99])
  // The ticks fall into the current minute, so the time axis need not be sent again.
  expect(draws.calls[0][0]).not.toHaveProperty('xAxis')
})
