import { expect, it } from 'vitest'
import { CHARTS_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { countPixels } from '@test/support/canvasPixels'

const BENCHMARK_BLUE = [0x55, 0x97, 0xe6]
const FIRST_GROUP_BLUE = [0x5b, 0xa9, 0xf6]
const CONSENT = { 'mirt.ios.privacy-policy.version': 1 }

it.each(['android', 'ios'] as const)('draws, pinches and answers a tap on %s', async os => {
  const app = await openNative({ build: 'native-kit', route: CHARTS_ROUTE, signedIn: true, storage: CONSENT, os })
  const view = await app.waitForRoute(CHARTS_ROUTE)
  const equity = view.locator('.chart-canvas').first()
  await equity.and(view.locator('[data-status=ready]')).waitFor()
  await expect.poll(() => countPixels(equity, BENCHMARK_BLUE)).toBeGreaterThan(100)

  async function tooltipAtLeftEdge() {
    await equity.tap({ position: { x: 53, y: 120 } })
    return (await equity.locator('.chart-tooltip').allInnerTexts()).join()
  }
  await expect.poll(tooltipAtLeftEdge).toMatch(/^2024\/01\/0[23][^]*账户净值/)

  // Twice the distance leaves the middle half of the year.
  const box = (await equity.boundingBox())!
  const session = await app.page.context().newCDPSession(app.page)
  for (let step = 0; step <= 8; step++) {
    const touchPoints = [-1, 1].map((side, id) => ({ x: 195 + side * (40 + 5 * step), y: box.y + 160, id }))
    await session.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints })
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await expect.poll(tooltipAtLeftEdge).toMatch(/^2024\/03\/2[6-9]/)

  // As when the page takes the finger over to scroll.
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: 195, y: box.y + 160 }] })
  await session.send('Input.dispatchTouchEvent', { type: 'touchCancel', touchPoints: [] })
  await equity.locator('.chart-tooltip').waitFor({ state: 'detached' })

  const lazyCard = view.locator('.chart-card', { hasText: '分组超额收益' })
  expect(await lazyCard.locator('canvas').count()).toBe(0)
  await lazyCard.scrollIntoViewIfNeeded()
  await expect.poll(() => countPixels(lazyCard, FIRST_GROUP_BLUE)).toBeGreaterThan(100)
})
