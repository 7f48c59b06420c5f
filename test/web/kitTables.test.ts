/*
 * Walks through the tables on a phone: selects one symbol by key and one by pointer, then measures
 * a wide table and opens the explanation of a column.
 */
import { expect, it } from 'vitest'
import { accessibilityViolations, openWebKit } from '@test/harness/web'

it('selects a symbol once by key or pointer, explains a column, and keeps wide tables inside a phone', async () => {
  const { page } = await openWebKit({ viewport: 'phone' })
  await page.getByRole('button', { name: '查看 600000.SH 的行情与成交' }).press('Enter')
  await page.getByRole('button', { name: '下一页数据' }).click()
  await page.getByRole('cell', { name: '紫金矿业' }).click()
  await page.getByText('已选标的：600000.SH、601899.SH。').waitFor()

  const scroller = page.getByRole('group', { name: '分组收益' })
  // The content has to be wider than its frame, and the frame narrower than the window, so the
  // table scrolls and the page does not.
  expect(await scroller.evaluate(box => box.scrollWidth > box.clientWidth && box.clientWidth < innerWidth)).toBe(true)
  const heights = await scroller.getByRole('row').evaluateAll(rows => rows.map(row => row.clientHeight))
  expect(Math.max(...heights), 'no cell wraps').toBeLessThan(44)
  expect(await accessibilityViolations(page)).toEqual([])

  await page.getByRole('button', { name: '超额年化说明' }).click()
  await page.getByText('日基准是股票池内').waitFor()
})
