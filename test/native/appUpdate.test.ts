import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { expect, it } from 'vitest'

it('offers a newer Android package on the main screen, and takes no for an answer', async () => {
  const app = await openNative({ signedIn: true })
  app.gateway.appUpdate.publish({ versionCode: 9000, versionName: '9.0.0' }, 'package')
  const main = await app.waitForRoute(MAIN_ROUTE)

  await main.getByText('发现新版本 9.0.0').waitFor()
  await main.getByText('下次再说').click()
  await main.getByText('发现新版本').waitFor({ state: 'detached' })

  expect(app.gateway.requests('GET app/updates/android')).toMatchObject([{ headers: { uid: '1001' } }])
  expect(app.gateway.requests('GET app/updates/android/package')).toEqual([])
})
