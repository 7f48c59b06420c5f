import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { countPixels } from '@test/support/canvasPixels'
import { expect, it } from 'vitest'

const RISING_RED = [0xe0, 0x6a, 0x82]
const PATIENT = { timeout: 30_000 }

it('shows a tick, draws the candles and reads the one that is touched', async () => {
  const app = await openNative({ signedIn: true })
  const { market } = app.gateway
  const view = await app.waitForRoute(MAIN_ROUTE)
  for (const name of ['打开导航', /^\s*行情\s*$/, '招商银行', '日K'])
    await view.getByRole('button', { name }).first().tap()
  const [chart, readout] = [view.locator('.chart-canvas'), view.getByLabel('当前K线行情读数')]
  await view.getByText(/^DEA: -?\d/).waitFor()
  await expect.poll(() => countPixels(chart, RISING_RED), PATIENT).toBeGreaterThan(500)

  await expect.poll(() => market.broker.topics().join(), PATIENT).toMatch(/600036\.SH$/)
  market.setClock(Date.now())
  market.pushTick('600036.SH', 43.21)
  await view.locator('.quote__price', { hasText: '43.21' }).waitFor()

  await chart.tap({ position: { x: 60, y: 100 } })
  await expect.poll(() => readout.innerText(), PATIENT).not.toContain('43.21')
  await view.locator('.quote__price').tap()
  await expect.poll(() => readout.innerText(), PATIENT).toContain('43.21')
  await app.pressBack()
  await view.getByRole('heading', { name: 'Mirt 行情' }).waitFor()
})
