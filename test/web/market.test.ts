/*
 * Drives the market section in a browser against a simulated gateway whose market clock starts at
 * the same moment as the page's. openMarket waits for a drawn chart and hands back helpers; its
 * tick pushes a price through the gateway and returns once the page shows it. One test follows a
 * stock through hover, resize and lost connections, the other walks a phone from a linked future
 * back to the list.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { countPixels } from '@test/support/canvasPixels'
import { expect, it } from 'vitest'

const NOW = Date.parse('2025-05-14T14:05:20+08:00')
const MA5_ORANGE = [0xff, 0x96, 0x00]
const PATIENT = { timeout: 30_000 }

/**
 * The login, the route and beforeStart are set after the options are spread, so a caller's own
 * values for these have no effect.
 */
async function openMarket(query: string, options: WebOptions = {}) {
  const app = await openWeb({
    ...options,
    signedIn: true,
    route: `${MAIN_ROUTE}?section=market${query}`,
    async beforeStart({ gateway, page }) {
      gateway.market.setClock(NOW)
      await page.clock.setSystemTime(NOW)
    },
  })
  const { page, gateway } = app
  await page.locator('.chart-canvas[data-status=ready]').waitFor()
  return {
    ...app,
    broker: gateway.market.broker,
    press: (name: string) => page.getByRole('button', { name, exact: true }).click(),
    async tick(symbol: string, price: number) {
      // A tick sent before the page has subscribed could go unseen, so this waits for exactly one
      // topic.
      await expect.poll(() => gateway.market.broker.topics(), PATIENT).toHaveLength(1)
      gateway.market.setClock(await page.evaluate(() => Date.now()))
      gateway.market.pushTick(symbol, price)
      await page.locator('.quote__price', { hasText: String(price) }).waitFor()
    },
  }
}

it('follows a stock live, keeps the readout under the pointer, heals the socket and lets go when left', async () => {
  const { page, broker, press, tick } = await openMarket('')
  const [chart, readout] = [page.locator('.chart-canvas'), page.getByLabel('当前K线行情读数')]
  await press('日K')
  await page.getByText(/^DEA: -?\d/).waitFor()
  await expect.poll(() => countPixels(chart, MA5_ORANGE), PATIENT).toBeGreaterThan(20)

  const { height } = (await chart.boundingBox())!
  // An older candle lies this far left, so today's date, that of NOW, must leave the readout, and
  // the tick below may not change it.
  await chart.hover({ position: { x: 100, y: height - 50 } })
  await expect.poll(() => readout.innerText()).not.toContain('2025/05/14')
  const pointed = await readout.innerText()
  await tick('600000.SH', 12.34)
  await page.getByText(/^实时成交/).waitFor()
  expect(await readout.innerText()).toBe(pointed)
  await page.mouse.move(0, 0)
  await readout.getByText('12.34').first().waitFor()
  expect(await accessibilityViolations(page, '.market')).toEqual([])

  await page.setViewportSize({ width: 1440, height: 780 })
  await expect.poll(async () => (await chart.boundingBox())!.height, PATIENT).toBe(height - 120)

  // New connections stay unconfirmed while the page's clock jumps 16 seconds, which turns the
  // price label to not live. The second drop, with confirmation allowed again, makes the page
  // connect afresh.
  broker.withholdConnected()
  broker.dropAll()
  await page.clock.setSystemTime((await page.evaluate(() => Date.now())) + 16_000)
  await page.getByText(/^最近价（非实时）/).waitFor()
  broker.withholdConnected(false)
  broker.dropAll()
  await tick('600000.SH', 12.56)

  await press('对话工作台')
  await expect.poll(broker.connectionCount, PATIENT).toBe(0)
})

it('opens a linked future on a phone, and goes back step by step', async () => {
  const options = { viewport: 'phone', storage: { 'mirt.ui.theme': 'dark' } } as const
  const { page, press, tick } = await openMarket('&market=future&symbol=RB_DOMINANT.SHFE', options)
  await tick('RB_DOMINANT.SHFE', 3162)
  expect(await page.getByRole('button', { name: '周K' }).count()).toBe(0)
  await press('展开完整报价')
  await page.getByText('交易时段').waitFor()
  expect(await accessibilityViolations(page, '.market')).toEqual([])

  await page.evaluate(() => history.back())
  await page.getByText('交易时段').waitFor({ state: 'detached' })
  await press('返回标的列表')
  expect(await page.locator('.chart-canvas').count()).toBe(0)
  await page.getByRole('radio', { name: '股票' }).click()
  // The offset counts from the top of the window, so it is negative once the row is scrolled out
  // above; a search must bring it back into view.
  const topOfFirstRow = async () => (await page.getByRole('button', { name: /浦发银行/ }).boundingBox())!.y
  await page.getByRole('button', { name: /^加载更多/ }).evaluate(button => button.scrollIntoView())
  expect(await topOfFirstRow()).toBeLessThan(0)
  await page.getByLabel('搜索证券').fill('SH')
  await expect.poll(topOfFirstRow, PATIENT).toBeGreaterThan(0)
  await page.getByLabel('搜索证券').fill('无此合约')
  await page.getByText('暂无标的').waitFor()
})
