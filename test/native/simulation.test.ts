/*
 * Runs the trading section against the gateway's sample accounts: opening one, creating another,
 * and pinching a chart. Charts are judged by their pixels, because a canvas has no text to look
 * for. Both tests first wait for enough curve-coloured pixels, since drawing may finish after the
 * group element appears.
 */
import { SampleAccounts } from '@gateway/simulation/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { countPixels } from '@test/support/canvasPixels'
import { expect, it } from 'vitest'

const CURVE_BLACK = [10, 10, 10]
const NAV_GREY = [0x42, 0x42, 0x4a]

it('opens an account with its charts, creates another, and backs out to the list', async () => {
  const app = await openNative({ route: `${MAIN_ROUTE}?section=trading`, signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const button = (name: string | RegExp) => view.getByRole('button', { name, exact: true })

  await button(new RegExp(SampleAccounts.futures.name)).tap()
  const curve = view.getByRole('group', { name: '分钟权益曲线' })
  await expect.poll(() => countPixels(curve, CURVE_BLACK)).toBeGreaterThan(100)
  await view.getByRole('tab', { name: '绩效分析' }).tap()
  const nav = view.getByRole('group', { name: '净值曲线与水下回撤' })
  await nav.scrollIntoViewIfNeeded()
  await expect.poll(() => countPixels(nav, NAV_GREY)).toBeGreaterThan(50)

  await app.pressBack()
  await button('新建').tap()
  await view.getByRole('combobox', { name: '绑定策略' }).tap()
  await view.getByText('股票 · 动量选股').tap()
  await view.locator('[aria-label=仿真盘名称] input').fill('手机上的账户')
  await button('创建仿真盘').tap()
  await view.getByText('¥ 10,000,000.00').waitFor()
})

it('zooms the minute curve by two fingers', async () => {
  // The account's id goes into the route, so this test starts on the account without tapping
  // through the list.
  const { id } = SampleAccounts.futures
  const app = await openNative({ route: `${MAIN_ROUTE}?section=trading&account_id=${id}`, signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const curve = view.getByRole('group', { name: '分钟权益曲线' })
  await expect.poll(() => countPixels(curve, CURVE_BLACK)).toBeGreaterThan(100)
  await curve.scrollIntoViewIfNeeded()
  async function timeAtLeftEdge() {
    await curve.tap({ position: { x: 90, y: 100 } })
    // The tooltip text is cut to its first 16 characters, the length of the pattern. Year-first
    // times of fixed width sort as text in the order of time, which the comparison at the end
    // relies on.
    return (await curve.locator('.chart-tooltip').allInnerTexts()).join().slice(0, 'YYYY/MM/DD HH:MM'.length)
  }
  // A tap may come before the chart can answer it, which gives an empty string, so it is repeated
  // until a time is shown.
  await expect.poll(timeAtLeftEdge).toBeTruthy()
  const start = await timeAtLeftEdge()

  const { x, y, width } = (await curve.boundingBox())!
  const session = await app.page.context().newCDPSession(app.page)
  for (let step = 0; step <= 8; step++) {
    // Each finger moves from 30 to 110 pixels off the middle, so the gap between them grows from
    // 60 to 220 in eight moves after the initial touch.
    const reach = 30 + 10 * step
    const touchPoints = [-reach, reach].map((side, finger) => ({ x: x + width / 2 + side, y: y + 100, id: finger }))
    await session.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints })
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  // Spreading the fingers narrows the span on show, so the same spot near the left edge must now
  // stand for a later minute.
  await expect.poll(async () => (await timeAtLeftEdge()) > start).toBe(true)
})
