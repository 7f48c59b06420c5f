/*
 * Drives sign-in and the iOS consent through the built app. One test follows a redirect target
 * through the login form, and the others hold the app at the home page until consent is tapped.
 * Request counts on the gateway show whether anything was sent before that.
 */
import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { SAMPLE_ACCOUNT } from '@test/harness/session'
import { expect, it } from 'vitest'

const HOME = 'pages/home/index'

it('signs in and arrives at the target that the sign-in entry was given', async () => {
  // The target is encoded because it has a query of its own; otherwise its question mark and
  // equals sign would mix with those of the entry route.
  const app = await openNative({
    route: `pages/login/index?redirect=${encodeURIComponent(`/${MAIN_ROUTE}?section=files`)}`,
  })
  const view = await app.waitForRoute(SIGN_IN_ROUTE)
  await view.locator('#login-phone-field input').fill(SAMPLE_ACCOUNT.phone)
  await view.locator('#login-password-field input').fill(SAMPLE_ACCOUNT.password)
  await view.getByRole('button', { name: '登录', exact: true }).click()

  await app.waitForRoute(MAIN_ROUTE)
  // Exactly one entry may be left, so the sign-in page has to be gone from the stack as well.
  expect(await app.page.evaluate('getCurrentPages().map(page => page.$page.options)')).toEqual([{ section: 'files' }])
})

it('does nothing for a stored user on iOS until they consent, and asks only once', async () => {
  const app = await openNative({ os: 'ios', signedIn: true })
  // Counted before the refusal and compared after the policy page was read, so neither step may
  // cause a request.
  const requestsAtStart = app.gateway.requests('*').length
  const home = await app.waitForRoute(HOME)
  await home.getByText('暂不同意').click()
  await home.getByText('同意后可继续登录或使用 MIRT。').waitFor()
  expect(await home.locator('.brand-splash').count()).toBe(0)

  await home.getByText('《隐私政策》').click()
  const policy = await app.waitForRoute('pages-sub/login/privacy-policy')
  await policy.getByText('附录：定义', { exact: true }).waitFor()
  await policy.getByRole('button', { name: '返回' }).click()
  await app.waitForRoute(HOME)
  expect(app.gateway.requests('*')).toHaveLength(requestsAtStart)

  await home.getByText('同意并继续').click()
  await app.waitForRoute(MAIN_ROUTE)

  // Restarting with the same gateway and storage leaves the stored consent as what lets the app
  // pass the home page.
  const restarted = await openNative({ os: 'ios', gateway: app.gateway, storage: await app.storage() })
  await restarted.waitForRoute(MAIN_ROUTE)
})

it('asks for the consent on iOS before a page that a link opened, then leads to sign-in', async () => {
  const app = await openNative({ os: 'ios', route: SIGN_IN_ROUTE })
  await (await app.waitForRoute(HOME)).getByText('同意并继续').click()
  await app.waitForRoute(SIGN_IN_ROUTE)
})
