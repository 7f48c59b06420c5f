import { SampleAccounts } from '@gateway/simulation/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { countPixels } from '@test/support/canvasPixels'
import { userOf } from '@test/support/webUser'
import { expect, it } from 'vitest'

const { futures, stocks } = SampleAccounts
const CURVE_BLACK = [10, 10, 10]

async function openTrading(options: WebOptions, accountId = '') {
  const route = `${MAIN_ROUTE}?section=trading&account_id=${accountId}`
  const app = await openWeb({ route, signedIn: true, ...options })
  const { page } = app
  const screen = page.locator('.simulation')

  const tab = (name: string | RegExp) => page.getByRole('tab', { name })
  const expectAccessible = async () => expect(await accessibilityViolations(page, '.simulation')).toEqual([])
  return { ...app, ...userOf(page), screen, tab, expectAccessible }
}

it('creates one account in spite of a lost reply, then starts, upgrades and deletes it, on a phone', async () => {
  const app = await openTrading({ viewport: 'phone', storage: { 'mirt.ui.theme': 'dark' } })
  const { page, gateway, screen, button, choose } = app
  const dialog = page.getByRole('dialog', { name: '新建仿真盘' })
  const name = page.getByRole('textbox', { name: '仿真盘名称' })
  await screen.getByText('共 3 个仿真盘').waitFor()
  await app.expectAccessible()

  await button('新建').click()
  await choose('绑定策略', '期货 · 螺纹钢趋势')
  await choose('运行版本', /^v1/)
  await name.fill('夜盘试验')
  await page.getByRole('textbox', { name: '初始资金' }).fill('8888888.88')
  await page.getByRole('combobox', { name: '绑定策略' }).click()
  await page.getByRole('listbox').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('listbox').waitFor({ state: 'detached' })
  await app.setVisibility('hidden')
  await dialog.waitFor({ state: 'detached' })
  await app.setVisibility('visible')
  expect(await name.inputValue()).toBe('夜盘试验')

  gateway.faults.loseReply('POST simulation-accounts')
  await button('创建仿真盘').click()
  await dialog.getByText(/^创建结果待确认/).waitFor()
  await app.expectAccessible()
  await button('取消').click()
  await button('新建').click()
  await button('重试创建').click()
  await screen.getByText('¥ 8,888,888.88').waitFor()
  expect(gateway.simulation.accountsOf(1001).filter(account => account.accountName === '夜盘试验')).toHaveLength(1)

  await button('启动').click()
  await button('停止').waitFor()
  await button('有新版本 v2').click()
  await button('保存').click()
  await screen.getByText('运行 v2').waitFor()
  await app.expectAccessible()

  await button('删除').click()
  await button('确定').click()
  await screen.getByText('共 3 个仿真盘').waitFor()
  await button(new RegExp(stocks.name)).click()
  await screen.getByRole('listitem', { name: '第 1 条记录' }).waitFor()
  await app.expectAccessible()
  await page.evaluate(() => history.back())
  await button('新建').waitFor()
})

it('follows an account through its tables, its log and its source, on a very wide window', async () => {
  const app = await openTrading({ viewport: { width: 2200, height: 1200 } }, stocks.id)
  const { page, gateway, screen, button, tab, choose } = app
  const rows = screen.getByRole('table').getByRole('row')
  await expect.poll(() => rows.count()).toBe(gateway.simulation.read(stocks.id, 'positions').items.length + 1)

  await button('最大回撤说明').click()
  await page.getByRole('dialog').getByText('min(净值 ÷ 历史峰值 − 1)').waitFor()
  await page.keyboard.press('Escape')

  const rejected = { orderId: '订单'.repeat(60), symbol: '600000.SH', status: 9, errCode: 1012 }
  gateway.simulation.override(stocks.id, 'orders', { items: [rejected, ...Array(30).fill({ status: 2 })] })
  await tab(/^持仓/).press('ArrowRight')
  await screen.getByText('1 / 2 · 共 31 条').waitFor()
  await choose('订单状态', '拒单')
  await expect.poll(() => rows.count()).toBe(2)
  await app.expectAccessible()

  // The long id has widened the table, and the bar under it moves it.
  await screen.locator('.bar').hover()
  await page.mouse.wheel(150, 0)
  await expect
    .poll(async () => (await screen.locator('.bar').boundingBox())!.x - (await rows.first().boundingBox())!.x)
    .toBeGreaterThan(100)
  await button('可用持仓不足').click()
  await button('知道了').click()

  gateway.simulation.addLog(stocks.id, '下单失败\n原因：<b>资金不足</b>', 4)
  await tab('日志').click()
  await button('下单失败 …').click()
  await screen.getByText('原因：<b>资金不足</b>').waitFor()
  const lines = screen.getByRole('list', { name: '运行日志' }).getByRole('listitem')
  await lines.last().scrollIntoViewIfNeeded()
  await button('加载更早日志').scrollIntoViewIfNeeded()
  await expect.poll(() => lines.count()).toBeGreaterThan(50)
  await app.expectAccessible()
  const log = gateway.faults.hold('GET simulation-accounts/:id/logs/download')
  const downloading = page.waitForEvent('download')
  await button('下载日志').click()
  await log.arrived
  await app.setVisibility('hidden')
  log.release()
  const download = await downloading
  await app.setVisibility('visible')
  expect(download.suggestedFilename()).toBe('simulation-logs.txt')

  await tab('策略源码').click()
  await screen.getByText('STRATEGY_PARAMS').first().waitFor()
})

it('keeps the zoom of the curve through a refresh, and shows no late figure under another account', async () => {
  const app = await openTrading({ viewport: 'desktop' })
  const { page, gateway, screen, button } = app
  const chart = screen.getByRole('group', { name: '分钟权益曲线' })
  const setCurve = (totalValue: number) => {
    const items = Array.from({ length: 60 }, (_, at) => ({ date: '20250306', minute: 1000 + at, totalValue }))
    gateway.simulation.override(futures.id, 'curves/minute', { items })
  }
  async function refresh() {
    await app.setVisibility('hidden')
    await app.setVisibility('visible')
  }
  async function tooltipAtLeftEdge() {
    // The plot begins where the labels end.
    for (let x = 60; x < 120; x += 2) {
      await chart.hover({ position: { x, y: 100 } })
      const text = await chart.innerText()
      if (text) return text
    }
    return ''
  }

  await expect.poll(() => countPixels(chart, CURVE_BLACK)).toBeGreaterThan(100)
  setCurve(1_000_100)
  await refresh()
  await expect.poll(tooltipAtLeftEdge).toMatch(/10:00:00[^]*1,000,100/)
  await chart.hover()
  await page.mouse.wheel(0, -600)
  await expect.poll(tooltipAtLeftEdge).toMatch(/10:(?!00)\d\d:00/)
  const zoomedStart = /10:\d\d:00/.exec(await tooltipAtLeftEdge())![0]
  setCurve(1_000_200)
  await refresh()
  await expect.poll(tooltipAtLeftEdge).toMatch(new RegExp(`${zoomedStart}[^]*1,000,200`))

  gateway.simulation.override(futures.id, 'funds', { totalValue: 111 })
  gateway.simulation.override(stocks.id, 'funds', { totalValue: 222 })
  const late = gateway.faults.hold('GET simulation-accounts/:id/funds')
  await refresh()
  await late.arrived
  await button(new RegExp(stocks.name)).click()
  await screen.getByText('¥ 222.00').waitFor()
  const arrival = page.waitForEvent('requestfinished', request => request.url().endsWith(`${futures.id}/funds`))
  late.release()
  await arrival
  await app.tab(/^成交记录/).click()
  await screen.getByText(/共 \d+ 条/).waitFor()
  expect(await screen.locator('.equity__value').innerText()).toBe('¥ 222.00')
})
