import { expect, it } from 'vitest'
import { SampleFactors } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { countPixels } from '@test/support/canvasPixels'

const FIRST_GROUP_PINK = [0xe0, 0x6a, 0x82]

it("paints an analysis's bars, reads one out, and opens a candidate of a tuning", async () => {
  const route = `${MAIN_ROUTE}?factor_id=${SampleFactors.lowVolatility.id}`
  const app = await openNative({ route, signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)

  await view.getByRole('tab', { name: '调优历史' }).tap()
  await view.locator('.comparison-chart [data-status=ready]').waitFor()
  await view.locator('.cell__open').first().tap()
  const surface = view.getByRole('dialog').getByRole('group', { name: '3D 分组累计收益' })
  await surface.scrollIntoViewIfNeeded()
  const canvas = surface.locator('.surface-canvas')
  await expect.poll(() => countPixels(canvas, FIRST_GROUP_PINK)).toBeGreaterThan(20)

  const { width, height } = (await canvas.boundingBox())!
  await canvas.tap({ position: { x: width / 2, y: height * 0.6 } })
  await surface.getByText(/^\d{4}-\d{2}-\d{2} · .+ · -?[\d.]+%$/).waitFor()

  await app.pressBack()
  await view.getByRole('dialog').waitFor({ state: 'detached' })
})
