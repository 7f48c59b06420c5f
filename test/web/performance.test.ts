/*
 * Checks the performance tab of a simulated trading account, on a phone for the futures sample and
 * in a very wide window for the stocks one. Expected months, day counts and dates are read from
 * the gateway's simulation, not written down here. The first test covers chart, months,
 * explanation and range; the second covers failure, paging, keyboard and download.
 */
import { SampleAccounts } from '@gateway/simulation/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { countPixels } from '@test/support/canvasPixels'
import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'

const { futures, stocks } = SampleAccounts
const NAV_LINE = [0x42, 0x42, 0x4a]

async function openPerformance(id: string, options: WebOptions) {
  const route = `${MAIN_ROUTE}?section=trading&account_id=${id}`
  const app = await openWeb({ route, signedIn: true, ...options })
  await app.page.getByRole('tab', { name: '绩效分析' }).click()
  const tab = app.page.locator('.performance')
  // Buttons are sought inside the tab only; the dialogs are looked up on the page.
  return { ...app, tab, button: (name: string | RegExp) => tab.getByRole('button', { name }) }
}

it('shows the chart, a day and an explanation on a phone, and narrows the range', async () => {
  const { page, gateway, tab, button } = await openPerformance(futures.id, { viewport: 'phone', touch: true })
  await expect
    .poll(() => countPixels(tab.getByRole('group', { name: '净值曲线与水下回撤' }), NAV_LINE))
    .toBeGreaterThan(50)
  expect(await accessibilityViolations(page)).toEqual([])
  // Zero means that nothing sticks out sideways.
  expect(await tab.evaluate(element => element.scrollWidth - element.clientWidth)).toBe(0)

  const [firstMonth] = gateway.simulation.read(futures.id, 'performance').monthly!
  await button(firstMonth.month).tap()
  await button(/当月最佳/).tap()
  // For a month of 2025-05 this matches 2025-05-14 with the label after it, and nothing else.
  await page.getByText(new RegExp(`^${firstMonth.month}-\\d\\d · 当月最佳$`)).waitFor()
  await page.getByRole('button', { name: '知道了' }).tap()

  await button('Profit Factor，查看指标说明').tap()
  const popup = page.getByRole('dialog', { name: 'Profit Factor' })
  // The popup's box is measured only after it has become fully opaque.
  await expect.poll(() => popup.evaluate(element => getComputedStyle(element).opacity)).toBe('1')
  expect(await popup.locator('b').innerText()).toContain('<1')
  const box = (await popup.boundingBox())!
  // This keeps 12 pixels free on the left and ends the popup at 378 or before, so the tap at x 380
  // below lands beside it.
  expect([box.x >= 12, box.x + box.width <= 378]).toEqual([true, true])
  await page.touchscreen.tap(380, 20)
  await popup.waitFor({ state: 'detached' })

  await tab.getByRole('radio', { name: '本月' }).tap()
  const { daily } = gateway.simulation.read(futures.id, 'performance', { range: 'mtd' })
  await tab.getByText(`本月 · ${daily!.length} 个交易日`).waitFor()
})

it('recovers from a lost reply, explains by keyboard, pages the reports and saves them', async () => {
  const { page, gateway, tab, button } = await openPerformance(stocks.id, {
    viewport: { width: 2200, height: 1000 },
    beforeStart: ({ gateway }) => gateway.faults.loseReply('GET simulation-accounts/:id/reports/daily'),
  })
  await button('重试').click()
  await button('下一页').click()
  const [{ tradeDate }] = gateway.simulation.read(stocks.id, 'reports/daily', { pageNo: '2' }).items
  await tab
    .getByRole('table')
    .last()
    .getByText(tradeDate.replace(/(....)(..)/, '$1-$2-'))
    .waitFor()
  expect(await tab.locator('.attribution__line').first().getAttribute('title')).toMatch(/笔 · 手续费 \d/)

  const label = button('卡玛比率，查看指标说明')
  await label.press('Enter')
  await page
    .getByRole('dialog', { name: '卡玛比率' })
    .getByRole('img', { name: /^当前 / })
    .waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => label.evaluate(element => element === document.activeElement)).toBe(true)

  const [download] = await Promise.all([page.waitForEvent('download'), button('下载日报').click()])
  expect(download.suggestedFilename()).toBe('simulation-daily-report.xlsx')
  // Read as plain text, so the gateway's file has to hold the date uncompressed, unlike a usual
  // workbook.
  expect(await readFile(await download.path(), 'utf8')).toContain(tradeDate)
})
