import { setTimeout as sleep } from 'node:timers/promises'
import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { expect, it } from 'vitest'

it('leads a newcomer to the sign-in page without calling any other host', async () => {
  const app = await openWeixin()

  // Left alone, the framework preloads a picture from its vendor three seconds after the start.
  await Promise.all([app.waitForRoute(SIGN_IN_ROUTE), sleep(3500)])
  await app.waitForText('登录')
  expect(app.foreignRequests).toEqual([])
})

it('restores a stored session and connects to the gateway', async () => {
  const app = await openWeixin({ signedIn: true })
  await app.waitForRoute(MAIN_ROUTE)
  await expect.poll(() => app.gateway.realtime.connectionCount).toBe(1)
})
