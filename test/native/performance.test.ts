import { SampleAccounts } from '@gateway/simulation/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { expect, it } from 'vitest'

it('explains a metric level with its label, and closes that with the back key', async () => {
  const app = await openNative({ signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const button = (name: string) => view.getByRole('button', { name }).first()
  await button('打开导航').tap()
  await button('仿真盘').tap()
  await button(SampleAccounts.stocks.name).tap()
  await view.getByRole('tab', { name: '绩效分析' }).tap()

  const label = button('Profit Factor，查看指标说明')
  await label.evaluate(element => element.scrollIntoView({ block: 'center' }))
  await label.tap()
  const popup = view.locator('.metric-popover__panel--placed')
  await popup.getByText('数值 <1').waitFor()
  const [labelMiddle, popupMiddle] = await Promise.all(
    [label, popup].map(element => element.boundingBox().then(box => box!.y + box!.height / 2)),
  )
  expect(Math.abs(labelMiddle - popupMiddle)).toBeLessThan(2)

  await app.pressBack()
  await popup.waitFor({ state: 'detached' })
  expect(await label.isVisible()).toBe(true)
})
