import { expect, it } from 'vitest'
import { SampleFactors, SampleStrategies } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb } from '@test/harness/web'

it('stacks a symbol over a candidate, closes them one by one, and keeps the keyboard on a pager', async () => {
  const route = `${MAIN_ROUTE}?strategy_id=${SampleStrategies.movingAverage.id}`
  const { page } = await openWeb({ route, signedIn: true, viewport: 'desktop' })
  await page.getByRole('tab', { name: '调优历史' }).click()
  await page.locator('.comparison-chart [data-status=ready]').waitFor()
  expect(await accessibilityViolations(page, '.tuning')).toEqual([])

  await page.getByRole('button', { name: /^查看第 2 组回测结果/ }).press('Enter')
  const candidate = page.getByRole('dialog', { name: '候选运行详情' })
  await candidate.locator('[aria-label="下一页策略日志"]:enabled').press('Enter')
  await candidate.locator('[aria-label="策略日志第 2 页"][aria-current]:enabled').waitFor()
  await page.keyboard.press('Enter')
  await candidate.locator('[aria-label="策略日志第 3 页"][aria-current]:enabled').waitFor()
  expect(await accessibilityViolations(page, '[role=dialog]')).toEqual([])

  await candidate.locator('.grid__link').first().click()
  const symbol = page.getByRole('dialog', { name: '标的 K 线与成交' })
  const figures = symbol.getByRole('group', { name: '日线行情' })
  await symbol.locator('[data-status=ready]').hover({ position: { x: 60, y: 80 } })
  await figures.getByText(/^2021-/).waitFor()
  await figures.hover()
  await figures.getByText('2023-12-29').waitFor()

  await page.keyboard.press('Escape')
  await symbol.waitFor({ state: 'detached' })
  expect(await candidate.isVisible()).toBe(true)
  await page.keyboard.press('Escape')
  await candidate.waitFor({ state: 'detached' })
})

it('turns the bars of an analysis with the mouse and reads one out', async () => {
  const route = `${MAIN_ROUTE}?factor_id=${SampleFactors.momentum.id}`
  const { page } = await openWeb({ route, signedIn: true, viewport: 'desktop' })
  const surface = page.getByRole('group', { name: '3D 分组累计收益' })
  await surface.scrollIntoViewIfNeeded()
  const canvas = surface.locator('canvas')

  await canvas.hover()
  const { x, y, width, height } = (await canvas.boundingBox())!
  await page.mouse.down()
  await page.mouse.move(x + width / 2 - 40, y + height / 2, { steps: 4 })
  await page.mouse.up()
  await surface.getByText('旋转 20°').waitFor()
  expect(await surface.getByRole('status').innerText()).toBe('')

  await canvas.click({ position: { x: width / 2, y: height * 0.62 } })
  await surface.getByText(/^\d{4}-\d{2}-\d{2} · .+ · -?[\d.]+%$/).waitFor()
  await surface.getByRole('button', { name: '查看原始数值' }).click()
  await surface.getByRole('cell', { name: '2021-01-04' }).waitFor()
})
