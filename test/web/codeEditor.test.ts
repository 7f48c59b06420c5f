/*
 * Works the code editor as a user does, with clicks, keys and its buttons, and compares the drawn
 * rows with the text area that holds the value. The tests find a row by its visible number, which
 * ties number, highlighted text and caret to each other. They cover search, replacement and undo,
 * a text of 3,000 lines with and without wrapping, and the height of the editor.
 */
import { expect, it } from 'vitest'
import { accessibilityViolations, openWebKit, type WebOptions } from '@test/harness/web'
import { userOf } from '@test/support/webUser'

async function openEditor(options: WebOptions = {}) {
  const { page } = await openWebKit({ viewport: 'desktop', ...options })
  const editor = page.locator('.editor-source')
  const { button } = userOf(page)
  // Finds a row by the number it shows, not by its position, because a long text has just part of
  // its rows in the document. The exact match keeps 2 from also finding 12.
  const row = (line: number) =>
    editor
      .locator('.code-row')
      .filter({ has: page.getByText(`${line}`, { exact: true }).and(page.locator('.code-row__number')) })
  return { page, editor, button, row, area: editor.getByRole('textbox', { name: '代码编辑' }) }
}

it('edits where the user clicks, replaces, and undoes', async () => {
  const { page, editor, button, row, area } = await openEditor()
  expect(await row(8).textContent()).toContain("print('没有数据\\n')")
  await row(2).scrollIntoViewIfNeeded()
  const box = (await row(2).boundingBox())!
  await page.mouse.click(box.x + 200, box.y + 10)
  await page.keyboard.type('x = 1')
  await button('搜索代码').first().click()
  expect(await row(2).locator('.token--number').textContent()).toBe('1')

  await page.keyboard.type('momentum')
  await page.keyboard.press('Enter')
  // Enter has moved from the first of three matches to the second. Replacing that one leaves two,
  // with the last of them current, so the counter then reads 2/2.
  await editor.getByText('2/3').waitFor()
  await editor.getByRole('textbox', { name: '替换内容' }).fill('m')
  expect(await accessibilityViolations(page, '.editor-source')).toEqual([])
  await button('替换').click()
  await editor.getByText('2/2').waitFor()
  await button('全部替换').click()
  await page.getByText('末行： return m.rank(pct=True)').waitFor()

  await button('撤销编辑').click()
  // One undo takes back the whole of the last replacement, which changed two places, but not the
  // single one before it.
  expect((await area.inputValue()).match(/momentum/g)).toHaveLength(2)
  await editor.getByRole('button', { name: /^L7/ }).click()
  expect(await row(7).getAttribute('class')).toMatch(/selected/)
})

it.each([false, true])('keeps numbers, caret and text together in 3,000 lines (wrapped: %s)', async isWrapped => {
  const { page, editor, button, row, area } = await openEditor({ viewport: { width: 700, height: 900 } })
  if (isWrapped) await button('自动换行').click()
  await button('载入长代码').click()
  await button('搜索代码').first().click()
  await page.keyboard.insertText('def calculate_250(')

  const view = editor.locator('.code-view')
  const distanceFromTop = async (line: number) => (await row(line).boundingBox())!.y - (await view.boundingBox())!.y
  await expect.poll(async () => Math.abs((await distanceFromTop(2504)) - 52)).toBeLessThan(8)
  // Far fewer rows than lines shows that the editor draws just the part around the view.
  expect(await editor.locator('.code-row').count()).toBeLessThan(300)

  await view.scrollIntoViewIfNeeded()
  const box = (await row(2510).boundingBox())!
  await page.mouse.click(box.x + 200, box.y + 10)
  await page.keyboard.type('# here')
  expect((await area.inputValue()).split('\n')[2509]).toBe('# here')

  await page.keyboard.press('Control+End')
  await page.keyboard.type('\n\nlast')
  await page.getByText('末行：last').waitFor()
  await expect.poll(() => distanceFromTop(3002)).toBeLessThan(510)
  // The text area must not scroll by itself, or its caret would drift away from the rows drawn
  // with it. Neither value is negative here, so a sum of 0 means that both are 0.
  expect(await area.evaluate(element => element.scrollTop + element.scrollLeft)).toBe(0)
})

it('is as tall as its text, or as its parent', async () => {
  const { page } = await openEditor()
  const heightOf = async (selector: string) => (await page.locator(`${selector} .code-view`).boundingBox())!.height
  expect([await heightOf('.editor-formula'), await heightOf('.editor-filling')]).toEqual([44, 240])
})
