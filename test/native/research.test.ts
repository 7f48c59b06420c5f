import { SampleFactors } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { countPixels } from '@test/support/canvasPixels'
import { expect, it } from 'vitest'

const FIRST_GROUP_BLUE = [0x5b, 0xa9, 0xf6]

it('opens a factor from the library, renames it, runs it and shows one pane at a time', async () => {
  const { id, title } = SampleFactors.etf
  const app = await openNative({ signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const press = (name: string) => view.getByRole('button', { name, exact: true }).first().click()
  await press('打开导航')
  await press('因子库')
  await press(`打开因子 ${title}`)

  await press('编辑因子名称')
  await view.locator('.inline input').fill('行业动量')
  await expect.poll(() => app.gateway.research.asset(id).title).toBe('行业动量')

  await press('运行分析')
  const chart = view.locator('.chart-card', { hasText: '分组累计收益' })
  await expect.poll(() => countPixels(chart, FIRST_GROUP_BLUE)).toBeGreaterThan(100)

  await view.getByRole('tab', { name: '调优历史' }).click()
  const results = view.locator('.frame__half--right')
  await expect.poll(async () => (await results.boundingBox())?.width).toBeGreaterThan(300)
})
