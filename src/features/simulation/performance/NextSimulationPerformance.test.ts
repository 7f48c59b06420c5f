// @vitest-environment jsdom
import { config, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { installChartRig } from '@test/support/chartSurface'
import { firePage } from '@test/support/pageHooks'
import type { Query } from '@/services/api/operations/calls'
import type { UnknownRecord } from '@/utils/values'
import { SimulationAccountsApi } from '../api/accountsApi'
import NextSimulationPerformance from './NextSimulationPerformance.vue'

vi.mock('@/features/research/charts/host/ChartSurface.vue', () => import('@test/support/chartSurface'))
// Unmounting after each test keeps the polling of one tab from running on into the next test.
enableAutoUnmount(afterEach)

type Answer = (query: Query, id: string) => UnknownRecord | Promise<UnknownRecord>

/**
 * The daily returns cover December only, so November is the month that has to be fetched. The two
 * months are written in different forms on purpose of the matching: both must lead to the same
 * kind of key.
 */
const aPerformance = (fields = {}) => ({
  updateTime: '2024-12-03 20:35:00.123',
  performance: { trading_days: 3, calmar_ratio: 2.5 },
  insufficient: { var_95: { need: 20, have: 3 } },
  daily: [
    { date: '20241202', ret: 0.01 },
    { date: '20241203', ret: -0.02 },
  ],
  monthly: [
    { month: '2024-11', ret: 0.01, days: 1 },
    { month: '202412', ret: -0.0102, days: 2 },
  ],
  ...fields,
})
/**
 * Serves pages of 20: a page has a row while (pageNo − 1) × 20 is below the total, so 21 reports
 * make two pages and 20 make one. The row carries its page number as its date, which lets a test
 * read from the text which page is shown.
 */
const reportsOf =
  (total: number): Answer =>
  ({ pageNo }) => ({
    total,
    items: (Number(pageNo) - 1) * 20 < total ? [{ tradeDate: `第${pageNo}页` }] : [],
  })
const fail = (message: string) => () => Promise.reject(new Error(message))
/**
 * Advances the faked clock and lets promises settle between timers. The default of 400 ms is for
 * loads and presses; longer values reach the polls.
 */
const settle = (ms = 400) => vi.advanceTimersByTimeAsync(ms)

let answers: Record<string, Answer>
let asked: string[]
let rig: ReturnType<typeof installChartRig>

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  config.global.plugins = [createPinia()]
  rig = installChartRig()
  asked = []
  answers = { performance: () => aPerformance(), 'reports/daily': reportsOf(21) }
  // Each request is logged as account, resource and query values in the order of the query's keys,
  // hence "reports/daily 1 20" for page 1 of size 20. The answer is looked up at the time of the
  // call, so a test can replace one while the tab is mounted.
  vi.spyOn(SimulationAccountsApi, 'resource').mockImplementation(async (id, name, query = {}) => {
    asked.push([id, name, ...Object.values(query)].join(' '))
    return answers[name](query, id)
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function openTab(props = {}) {
  const tab = mount(NextSimulationPerformance, {
    props: { accountId: 'sim_a', market: 'future', active: true, ...props },
  })
  await settle()
  // Searches anew on each call, because a button may vanish or be replaced after a load. An
  // aria-label takes precedence over the visible text, and the start of the name is enough.
  const button = (name: string) =>
    tab.findAll('.app-button').find(one => (one.attributes('aria-label') ?? one.text()).startsWith(name))
  async function press(name: string) {
    await button(name)!.trigger('tap')
    await settle()
  }
  return { tab, button, press }
}

/** What was requested since the last look. */
const newRequests = () => asked.splice(0).sort()

it('builds the latest month from the daily returns, and fetches only one that they lack', async () => {
  const { tab, press } = await openTab()
  expect(newRequests()).toEqual(['sim_a performance all', 'sim_a reports/daily 1 20'])
  expect(tab.text()).toContain('绩效数据截至 2024-12-03 20:35:00 的日终结算 · 共 3 个交易日 · 今日盈亏见顶部实时资金')
  expect(tab.text()).toContain('2024 年 12 月')

  answers['performance/calendar'] = fail('日历失败')
  await press('2024-11')
  expect(newRequests()).toEqual(['sim_a performance/calendar 202411'])
  expect(tab.get('[role=alert]').text()).toContain('日历失败')

  // The row has no return of its own, so it is derived: 100 / (10100 − 100) = 1%, the best day
  // expected below.
  answers['performance/calendar'] = () => ({ items: [{ date: '2024-11-29', dailyPnl: 100, totalValue: 10100 }] })
  await press('重试')
  expect(tab.text()).toContain('最佳 +1.00% (29日)')
})

it('never shows a figure of one account or range under another', async () => {
  const { tab, press } = await openTab()
  await press('下一页')
  // Holds the replies back, so that the test decides when each arrives: late[0] is for sim_a and
  // late[1] for sim_b, both with the range mtd.
  const late: (() => void)[] = []
  answers.performance = ({ range }, id) =>
    new Promise(resolve => late.push(() => resolve(aPerformance({ updateTime: `${id}:${range}` }))))

  await press('本月')
  expect(tab.text()).toMatch(/正在加载绩效….*第2页/)
  newRequests()
  await tab.setProps({ accountId: 'sim_b' })
  expect(tab.text()).not.toContain('第2页')
  expect(newRequests()).toEqual(['sim_b performance mtd', 'sim_b reports/daily 1 20'])

  // The reply for the account that was left arrives first and must change nothing; the screen
  // waits for the one of sim_b.
  late[0]()
  await settle()
  expect(tab.text()).not.toContain('绩效数据截至')
  late[1]()
  await settle()
  expect(tab.text()).toContain('绩效数据截至 sim_b:mtd')
})

it('polls only a running account that can be seen, and redraws only for other days', async () => {
  const { tab } = await openTab()
  newRequests()
  await settle(600_000)
  expect(newRequests()).toEqual([])

  await tab.setProps({ running: true })
  answers.performance = () => aPerformance({ tradeQuality: { tradeCount: 77 } })
  // Just over 300 seconds hold one poll of the performance and 300 / 15 = 20 polls of the reports.
  await settle(300_400)
  expect(newRequests()).toEqual(['sim_a performance all', ...Array(20).fill('sim_a reports/daily 1 20')])
  expect(tab.text()).toContain('总成交笔数77')
  // The polled reply is a new object with the same days. Its trade count reaches the screen, but
  // the chart must not be drawn again.
  expect(rig.charts[0].setOption).toHaveBeenCalledTimes(1)

  firePage('hide')
  await settle(600_000)
  expect(newRequests()).toEqual([])

  answers.performance = () => aPerformance({ daily: [{ date: '20241202', ret: 1.5 }] })
  firePage('show')
  // One tick after the page returns, the old figures must still stand, since the reload has not
  // been answered yet.
  await tab.vm.$nextTick()
  expect(tab.text()).toContain('总成交笔数77')
  await settle()
  expect(tab.text()).toContain('1 个交易日收益率超出可信范围')
  expect(rig.charts[0].setOption).toHaveBeenCalledTimes(2)
})

it('keeps the figures under the error of a reload, until a retry succeeds', async () => {
  const { tab, press } = await openTab({ running: true })
  answers.performance = fail('服务暂时不可用')
  // Reaches the next poll of the performance, which now fails. The pattern below wants the error
  // first and the earlier figures still after it.
  await settle(300_000)
  expect(tab.text()).toMatch(/服务暂时不可用.*卡玛比率/)
  answers.performance = () => aPerformance()
  await press('重试')
  expect(tab.find('[role=alert]').exists()).toBe(false)
})

it('goes to the last page that exists when the reports become fewer', async () => {
  const { tab, button, press } = await openTab({ running: true })
  await press('下一页')
  expect(button('下一页')!.attributes('aria-disabled')).toBe('true')
  answers['reports/daily'] = reportsOf(20)
  // The poll asks for page 2 once more and learns that 20 reports are left. That makes one page,
  // so the tab steps back and loads page 1 by itself, and the paging buttons go away.
  await settle(15_000)
  expect(tab.text()).toContain('第1页')
  expect(button('下一页')).toBeUndefined()
})

it('tells a failed download, unless the account has changed meanwhile', async () => {
  const { tab, press } = await openTab()
  const download = vi.spyOn(SimulationAccountsApi, 'download').mockImplementation(fail('下载失败（HTTP 500）'))
  await press('下载日报')
  expect(tab.get('[role=alert]').text()).toBe('下载失败（HTTP 500）')

  // Rejects only after a second, which leaves time to change the account while the download is
  // under way.
  download.mockImplementation(() => new Promise((_, reject) => setTimeout(reject, 1000, new Error('已停止'))))
  await press('下载日报')
  expect(tab.text()).toContain('下载中…')
  await tab.setProps({ accountId: 'sim_b' })
  await settle(1000)
  // The fourth argument of the download is the check whether it is still wanted. It has to turn
  // false with the change of account, and the late rejection must then show no error.
  expect(download.mock.lastCall?.[3]?.()).toBe(false)
  expect(tab.find('[role=alert]').exists()).toBe(false)
})

it('explains a metric in its own popup, or hands that to the host', async () => {
  const { tab, press } = await openTab({ market: 'stock' })
  const popup = () => tab.find('[role=dialog]')
  await press('卡玛比率')
  expect(popup().text()).toMatch(/卡玛比率风险调整收益.*年化收益 ÷ \|最大回撤\|.*当前 2\.50.*参考 · >1 可接受/)
  await press('VaR')
  expect(popup().text()).toContain('样本不足 · 需 20 日 · 当前 3 日')
  await press('平均持仓天数')
  expect(popup().text()).toContain('股票撮合流水未提供可靠的开平时间配对')
  expect(popup().find('[role=img][aria-label^=当前]').exists()).toBe(false)
  // A change of range closes the popup, whose figure belonged to the range before.
  await press('本月')
  expect(popup().exists()).toBe(false)

  await tab.setProps({ externalDetails: true })
  await press('卡玛比率')
  expect(popup().exists()).toBe(false)
  // The list must hold exactly one event, so the presses before externalDetails was set emitted
  // none.
  expect(tab.emitted('metricInfo')).toMatchObject([[{ key: 'calmar_ratio', rawValue: 2.5, anchor: { width: 400 } }]])
})
