/*
 * Checks where the navigation drawer leads, and when the wallet is read. Both tests start from
 * openMainScreen, which waits for the balance text, so the first wallet read has already arrived
 * before a test taps anything. The drawer counts as open while an element carries its open class.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { expect, it } from 'vitest'

async function openMainScreen() {
  const app = await openWeixin({ route: MAIN_ROUTE, signedIn: true })
  await app.waitForText('12,860.50 算力')
  return { app, isDrawerOpen: () => app.findAll('.navigation--open').length > 0 }
}

it('leads from the drawer to a section, to a conversation and on to the workbench', async () => {
  const { app, isDrawerOpen } = await openMainScreen()
  await app.tapLabel('打开导航')
  expect(isDrawerOpen()).toBe(true)
  await app.tap(app.findAll('.section-button').find(button => button.textContent?.trim() === '定时任务')!)
  expect(isDrawerOpen()).toBe(false)
  const current = app.findAll('.section-button').filter(button => app.attribute(button, 'aria-current') === 'page')
  expect(current.map(button => button.textContent?.trim())).toEqual(['定时任务'])

  await app.tapLabel('打开导航')
  await app.tapLabel('今日盘面')
  await expect.poll(isDrawerOpen).toBe(false)
  await app.tapLabel('打开工作区')
  await app.findByLabel('收起工作区')
})

it('reads the account once for each show, and copies the top-up address', async () => {
  const { app } = await openMainScreen()
  await app.findByLabel('通知中心，3 条未读')
  await app.tapLabel('打开算力充值入口')
  await expect.poll(() => app.clipboard).toEqual(['http://mirt.localhost/zentrafol/pay?type=power'])

  // The balance changes before the app is hidden and shown, so 99.00 can only come from a new
  // read.
  app.gateway.accounts.byId(1001).computingPower = 99
  await app.hide()
  await app.show()
  await app.waitForText('99.00 算力')
  // Two reads in all: one at the opening, one after the return.
  expect(app.gateway.requests('GET /velmoApi/userWallet/myWallet')).toHaveLength(2)
})
