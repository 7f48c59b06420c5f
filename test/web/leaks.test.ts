/*
 * Looks for resources that pile up when parts of the app are opened and left repeatedly. Each tour
 * is a round trip through the app, built from the steps of `stepsOn` and run as a test of its own.
 * After one warm-up round, the test counts live resources between stretches of rounds and fails
 * for each kind that grew in all of them.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { SampleAccounts } from '@gateway/simulation/samples'
import { openWeb } from '@test/harness/web'
import { watchResources } from '@test/support/liveResources'

/** `MIRT_LEAK_ROUNDS=50` for a long hunt. Whatever a round leaves behind shows after a few already. */
const ROUNDS = Number(process.env.MIRT_LEAK_ROUNDS ?? 3)
const MAX_STRETCHES = 5
const ROUND_TIMEOUT_MS = 60_000

function stepsOn(page: Page) {
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()
  const press = (name: string | RegExp) => button(name).click()
  const tab = (name: string) => page.getByRole('tab', { name }).first().click()
  // Matches the given element itself or anything inside it. `:visible` is needed because sections
  // shown earlier stay in the page, where their hidden charts may be ready too.
  const chartIn = (selector: string) =>
    page.locator(`:is(${selector}, ${selector} *)[data-status=ready]:visible`).first().waitFor()

  // Popups can lie on top of each other, so one fewer is expected rather than none: with a drawer
  // over a dialog, the first call goes from 2 to 1 and the second from 1 to 0. Without the first
  // wait, the count could be taken before the popup is there.
  async function dismiss(role: 'dialog' | 'listbox' | 'menu' = 'dialog') {
    await page.getByRole(role).last().waitFor()
    const count = await page.getByRole(role).count()
    await page.keyboard.press('Escape')
    await expect.poll(() => page.getByRole(role).count()).toBe(count - 1)
  }

  return { page, button, press, tab, chartIn, dismiss }
}

type Tour = (steps: ReturnType<typeof stepsOn>) => Promise<void>

/**
 * The keys become the test names. A tour has to end where it can begin again, since it is repeated
 * on the same page without a reload, and has to close the popups it opens.
 */
const Tours: Record<string, Tour> = {
  async 'every section'({ page, button, press, chartIn }) {
    await press('因子库')
    await button('新建因子').waitFor()
    await press('策略库')
    await button('新建策略').waitFor()
    await press('仿真盘')
    await page.getByText('共 3 个仿真盘').waitFor()
    await press('行情')
    await chartIn('.market')
    await press('定时任务')
    await page.getByRole('tab', { name: '执行记录' }).waitFor()
    await press('个人中心')
    await page.getByText('累计算力消耗（最近一年）').waitFor()
    await press('对话工作台')
  },

  async 'a conversation with its popups and workbench tabs'({ page, button, press, chartIn, dismiss }) {
    await press('行业ETF动量轮动')
    await press('选择模型与思考强度')
    await dismiss()
    await press('打开工作区')
    await press('AGENTS.md')
    await page.locator('.file-text, .markdown-preview').first().waitFor()
    await press('关闭 AGENTS.md')
    await press('打开策略 螺纹钢趋势')
    await page.getByRole('tab', { name: '螺纹钢趋势', selected: true }).click({ button: 'right' })
    await dismiss('menu')
    await page.getByRole('tab', { name: '策略回测' }).click()
    await chartIn('.research')
    await press('关闭 螺纹钢趋势')
    await press('收起工作区')
    await press('新建对话')
    await button('打开工作区').waitFor({ state: 'hidden' })
  },

  async 'research documents with their charts, dialogs and drawers'({ page, button, press, tab, chartIn, dismiss }) {
    await press('因子库')
    await press('打开因子 五日动量')
    await chartIn('.research')
    await press('因子库')
    await press('策略库')
    await press('打开策略 沪深300双均线')
    await press('分享策略回测结果')
    await page.locator('.poster[aria-busy=false]').waitFor()
    await dismiss()
    await tab('调优历史')
    await chartIn('.comparison-chart')
    await press(/^查看第 2 组回测结果/)
    await page.getByRole('dialog').locator('.grid__link').first().click()
    await chartIn('[aria-label="标的 K 线与成交"]')
    // The first call closes the chart of the symbol, the second the dialog with the results under
    // it.
    await dismiss()
    await dismiss()
    await press('策略库')
    await button('打开策略 沪深300双均线').waitFor()
    await press('对话工作台')
  },

  async 'a paper-trading account and the forms'({ page, press, tab, chartIn, dismiss }) {
    await press('仿真盘')
    await press(new RegExp(SampleAccounts.stocks.name))
    await tab('交易数据')
    await chartIn('[aria-label=分钟权益曲线]')
    await tab('日志')
    await page.getByRole('list', { name: '运行日志' }).waitFor()
    await tab('绩效分析')
    await chartIn('[aria-label=净值曲线与水下回撤]')
    await press(new RegExp(SampleAccounts.futures.name))
    await page.locator('.account-header__title', { hasText: SampleAccounts.futures.name }).waitFor()
    await press('新建')
    await page.getByRole('combobox', { name: '绑定策略' }).click()
    await dismiss('listbox')
    await page.getByRole('dialog').getByRole('button', { name: '取消', exact: true }).click()
    await press('定时任务')
    await press('新建任务')
    await dismiss()
    await press(/^通知中心/)
    await dismiss()
    await press('对话工作台')
  },
}

it.each(Object.keys(Tours))(
  'leaves nothing behind after opening and leaving %s again and again',
  { timeout: (1 + MAX_STRETCHES * ROUNDS) * ROUND_TIMEOUT_MS },
  async name => {
    // Assigned in `beforeStart`, before the app runs, so that the watch also sees what the app
    // creates while starting.
    let count!: Awaited<ReturnType<typeof watchResources>>
    const { page } = await openWeb({
      signedIn: true,
      reducedMotion: true,
      beforeStart: async app => (count = await watchResources(app.page)),
    })
    const tour = () => Tours[name](stepsOn(page))

    // Sections stay alive once they were shown, so the first round is no measure.
    await tour()
    let before = await count()
    // A count may fall between two polls or before a list has come. A leak is what grows in every stretch.
    let growing = Object.keys(before)
    // `before` moves along, so each stretch is compared with the one before it. A kind counted 10,
    // 12, 12 is dropped after the second stretch, while 10, 13, 16, 19, 22, 25 stays to the end
    // and fails. The loop stops early once no kind is left.
    for (let stretch = 0; stretch < MAX_STRETCHES && growing.length > 0; stretch++) {
      for (let round = 0; round < ROUNDS; round++) await tour()
      const now = await count()
      growing = growing.filter(kind => now[kind] > before[kind])
      before = now
    }
    expect(growing).toEqual([])
  },
)
