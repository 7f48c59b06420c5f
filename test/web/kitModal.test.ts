/*
 * Opens a list box and then a drawer on top of a form, and closes them with Escape. Each press may
 * take away only the topmost layer, so the form has to survive two of them before the third closes
 * it.
 */
import { accessibilityViolations, openWebKit } from '@test/harness/web'
import { expect, it } from 'vitest'

it('closes one layer for each Escape, topmost first, and hands the focus back', async () => {
  const { page } = await openWebKit()
  const form = page.getByRole('dialog', { name: '新建账户' })
  const drawer = page.getByRole('dialog', { name: '成交明细' })
  const focusedText = () => page.evaluate(() => document.activeElement?.textContent?.trim())

  await page.getByRole('button', { name: '表单弹窗' }).click()
  await form.getByText('近一月').click()
  await page.getByRole('listbox').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('listbox').waitFor({ state: 'detached' })

  await form.getByRole('button', { name: '侧边抽屉' }).click()
  await drawer.waitFor()
  expect(await accessibilityViolations(page, '.modal')).toEqual([])
  await page.keyboard.press('Escape')
  await drawer.waitFor({ state: 'detached' })
  expect(await focusedText()).toBe('侧边抽屉')

  // With the drawer gone, Tab must still stay within the form, which shows that the form took its
  // hold on the focus back.
  await page.keyboard.press('Tab')
  expect(await form.evaluate(panel => panel.contains(document.activeElement))).toBe(true)
  await page.keyboard.press('Escape')
  await form.waitFor({ state: 'detached' })
  expect(await focusedText()).toBe('表单弹窗')
})
