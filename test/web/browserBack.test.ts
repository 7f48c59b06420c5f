/*
 * Checks that the browser's Back leaves the app for the site that the tab showed before it. Both
 * tests start on the register page with that site beneath it in the history, and differ in what
 * happens in between: reloads, or a visit to a second page.
 */
import { TEST_ORIGIN } from '@test/harness/builds'
import { openWeb, type WebApp } from '@test/harness/web'
import { expect, it } from 'vitest'

const REGISTER = 'pages-sub/login/register'
const AGREEMENT = 'pages-sub/login/user-agreement'
const EARLIER_SITE = `${TEST_ORIGIN}/zentrafol/pay`

async function arriveFromEarlierSite(): Promise<WebApp> {
  // The visit in beforeStart gives the tab an older history entry, so that the last Back has
  // somewhere to land.
  const app = await openWeb({ route: REGISTER, beforeStart: ({ page }) => page.goto(EARLIER_SITE) })
  await touch(app, '隐私政策')
  return app
}

async function touch({ page }: WebApp, shownText: string) {
  // Waiting for the text means that the key press reaches a rendered page. Shift alone is user
  // input that types nothing.
  await page.getByText(shownText).first().waitFor()
  await page.keyboard.press('Shift')
}

const pressBack = ({ page }: WebApp) => page.evaluate(() => history.back())

it.each([0, 2])('leaves the app with one Back on its first page, after %i reloads', async reloads => {
  const app = await arriveFromEarlierSite()
  for (let done = 0; done < reloads; done++) {
    await app.page.reload()
    await touch(app, '隐私政策')
  }

  await pressBack(app)
  await app.page.waitForURL(EARLIER_SITE)
})

it.each([false, true])('goes back out of a second page, then out of the app (reloaded: %s)', async isReloaded => {
  const app = await arriveFromEarlierSite()
  await app.page.getByText('用户协议').first().click()
  await app.waitForRoute(AGREEMENT)
  if (isReloaded) {
    await app.page.reload()
    await touch(app, '风险提示')
  }

  await pressBack(app)
  // history.back() returns before the navigation is done, so the title is polled. It also proves
  // that this Back stayed inside the app.
  await expect.poll(() => app.page.title()).toBe('注册账号')
  await touch(app, '隐私政策')
  await pressBack(app)
  await app.page.waitForURL(EARLIER_SITE)
})
