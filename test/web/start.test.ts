/*
 * Opens the web build in a browser against a simulated gateway and checks where a start leads: to
 * the sign-in page, to the main page with its realtime connection, or past a broken environment.
 * Each test calls openWeb for an app of its own, and whatever has to be in place before the page's
 * scripts run goes through beforeStart. After that the tests wait for a route or poll the page,
 * because the start is asynchronous.
 */
import { SAMPLE_PASSWORD, SampleUsers } from '@gateway/accounts/accounts'
import { MAIN_ROUTE, SIGN_IN_ROUTE, TEST_ORIGIN } from '@test/harness/builds'
import { addressOf, openWeb } from '@test/harness/web'
import { userOf } from '@test/support/webUser'
import { expect, it } from 'vitest'

it('leads a newcomer to the sign-in page without calling any other host', async () => {
  const app = await openWeb({ viewport: 'phone' })
  await app.waitForRoute(SIGN_IN_ROUTE)
  await expect.poll(() => app.page.title()).toBe('Velmora 登录')

  // Left alone, the framework fetches a picture from its vendor three seconds after the start.
  await app.page.waitForFunction(() => performance.now() > 4000)
  // performance.now() counts from the page's own navigation, so the wait has passed the
  // three-second mark by a full second.
  expect(app.foreignRequests).toEqual([])
})

it('restores a stored session and connects to the gateway', async () => {
  const app = await openWeb({ signedIn: true })
  await app.waitForRoute(MAIN_ROUTE)
  await expect.poll(() => app.gateway.realtime.connectionCount).toBe(1)
})

it.each(['?onVnodeMounted=x', 'pages-sub/nex'])('leads from the odd address "%s" to the entry page', async route => {
  const app = await openWeb({ route })
  await app.waitForRoute(SIGN_IN_ROUTE)

  // The second odd address is opened in the same page, after the app has already found its way
  // once.
  await app.page.goto(addressOf('no/such/page'))
  await app.waitForRoute(SIGN_IN_ROUTE)
})

it('starts in a browser that blocks site data', async () => {
  const app = await openWeb({
    // The getters throw as soon as the property is read, so even a test for the storage's presence
    // fails.
    beforeStart: ({ context }) =>
      context.addInitScript(`for (const name of ['localStorage', 'sessionStorage'])
        Object.defineProperty(window, name, { configurable: true, get() { throw new DOMException('', 'SecurityError') } })`),
  })
  await app.waitForRoute(SIGN_IN_ROUTE)
})

it("keeps the user's drafts when the token is rejected before the main page has come, until somebody else signs in", async () => {
  // The address is encoded so that its own colons cannot be mistaken for those that separate the
  // parts of the key.
  const key = `mirt.next.workspace.v1:${encodeURIComponent(`${TEST_ORIGIN}/velmoApi/mirt`)}:1001`
  const { page } = await openWeb({
    signedIn: true,
    storage: { [key]: { version: 1, drafts: { new: '私密' } } },
    async beforeStart({ page, gateway }) {
      gateway.accounts.revokeTokens()
      // A handler that neither continues nor fulfils leaves the request pending, so the main
      // page's script does not come.
      await page.route('**/pages-sub-next*.js', () => undefined)
    },
  })
  const read = (name: string) => page.evaluate(stored => localStorage.getItem(stored), name)
  // The session must be gone first: only then does finding the drafts below show that they
  // outlived the rejection.
  await expect.poll(() => read('mirt.auth.session')).toBeNull()

  await page.goto(addressOf(SIGN_IN_ROUTE))
  await userOf(page).field('手机号码').fill(SampleUsers[1].phone)
  await userOf(page).field('密码').fill(SAMPLE_PASSWORD)
  // Read before Enter is pressed, while the other user's details are merely typed in.
  expect(await read(key)).toContain('私密')

  await page.keyboard.press('Enter')
  await expect.poll(() => read(key)).toBeNull()
})

/**
 * The image cannot load "x", so as real markup it would leave two traces: the element itself and
 * window.hasRun.
 */
const PLANTED = encodeURIComponent('<img id="planted" src="x" onerror="window.hasRun = true">')

// While a page's script is late, the framework draws a placeholder, which is handed the query too.
it.each([
  { route: 'pages-sub/login/user-agreement', script: 'in time' },
  { route: MAIN_ROUTE, script: 'in time' },
  { route: SIGN_IN_ROUTE, script: 'late' },
])('does not turn the query of $route into markup when its script comes $script', async ({ route, script }) => {
  const app = await openWeb({
    route: `${route}?innerHTML=${PLANTED}`,
    signedIn: route.includes('next'),
    beforeStart: ({ page }) =>
      script === 'late' &&
      page.route('**/pages-sub-*.js', async request => {
        // The script waits for the placeholder and then for its images. A failed image counts as
        // complete too, so a planted one would have had its chance to run onerror.
        await page.locator('.uni-async-loading').waitFor({ state: 'attached' })
        await page.waitForFunction(() => [...document.images].every(image => image.complete))
        await request.continue()
      }),
  })
  await app.page.locator('uni-page-body > :not(.uni-async-loading)').first().waitFor({ state: 'attached' })

  expect(await app.page.locator('#planted').count()).toBe(0)
  expect(await app.page.evaluate(() => 'hasRun' in window)).toBe(false)
})
