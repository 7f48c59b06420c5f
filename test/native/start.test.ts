/*
 * Checks where a cold start leads: a newcomer to sign-in, a stored session to the main page with
 * one realtime connection, and iOS to the privacy question.
 */
import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { expect, it } from 'vitest'

it('leads a newcomer to the sign-in page without calling any other host', async () => {
  const app = await openNative()
  const view = await app.waitForRoute(SIGN_IN_ROUTE)

  await view.getByText('登录').first().waitFor()
  // Read only after the page shows its text, so that requests made during the start are already in
  // the list.
  expect(app.foreignRequests).toEqual([])
})

it('restores a stored session and connects to the gateway', async () => {
  const app = await openNative({ signedIn: true })
  await app.waitForRoute(MAIN_ROUTE)
  await expect.poll(() => app.gateway.realtime.connectionCount).toBe(1)
})

it('starts on iOS, where the privacy question comes first', async () => {
  const app = await openNative({ os: 'ios' })
  const view = await app.waitForRoute('pages/home/index')
  await view.getByText('隐私').first().waitFor()
})
