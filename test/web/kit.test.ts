/*
 * Drives a page of interface components in a browser and checks its themes, buttons, text fields,
 * dialogs, window measurements and clipboard. Every test calls `openKit` for itself and may
 * override the viewport, the touch setting or the stored preferences. Small helpers then find
 * buttons by exact name, tell where the focus is and read computed styles. Checks that read a
 * value once rely on the page being settled by then, while slower changes are awaited by text or
 * by polling.
 */
import type { Locator, Page } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import { accessibilityViolations, openWebKit, type WebOptions } from '@test/harness/web'

/**
 * Waiting for the text keeps a test from acting before the page is rendered. The options are
 * spread last, so a test can replace the desktop viewport, as the phone tests do.
 */
async function openKit(options: WebOptions = {}) {
  const { page } = await openWebKit({ viewport: 'desktop', ...options })
  await page.getByText('界面组件').waitFor()
  return page
}

/**
 * Without `exact`, Playwright accepts any name that contains the text, so a short name like "小"
 * could match several buttons and fail as ambiguous.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
/**
 * With nothing focused, the active element is the body, and the result is the text of the whole
 * page rather than an empty one.
 */
const focusedText = (page: Page) => page.evaluate(() => document.activeElement?.textContent?.trim())
/**
 * Computed values come back resolved, colours as `rgb(...)` and lengths in pixels, so expectations
 * must be written that way. The property name is passed as an argument because the callback runs
 * in the browser and cannot see variables of the test.
 */
const styleOf = (element: Locator, property: string) =>
  element.evaluate((node, name) => getComputedStyle(node).getPropertyValue(name), property)

describe('the look', () => {
  it.each(['light', 'dark'])('has no accessibility violations in the %s theme', async theme => {
    const page = await openKit({ storage: { 'mirt.ui.theme': theme } })
    expect(await accessibilityViolations(page, '.kit')).toEqual([])
    // The scan is limited to the dialog, and its confirm button ends each round before the next
    // click goes to the page behind.
    for (const dialog of ['danger', 'note', 'prompt']) {
      await page.click(`.ask-${dialog}`)
      expect(await accessibilityViolations(page, '.dialog')).toEqual([])
      await page.click('.dialog__confirm')
    }
  })

  it('follows the theme and the font size', async () => {
    const page = await openKit()
    await button(page, '暗黑').click()
    expect(await styleOf(page.locator('.kit'), 'background-color')).toBe('rgb(9, 9, 9)')
    expect(await styleOf(page.getByRole('img', { name: 'inherit' }), 'color')).toBe('rgb(250, 250, 250)')

    // The size is read once after each click, without polling, so a choice has to take effect at
    // once.
    for (const [choice, size] of Object.entries({ 小: '11.5px', 中: '13px', 大: '14.5px' })) {
      await button(page, choice).click()
      expect(await styleOf(page.locator('.type-sm'), 'font-size')).toBe(size)
    }
  })

  it('fits a phone at the largest font, with every control big enough for a finger', async () => {
    const page = await openKit({ viewport: 'phone', touch: true, storage: { 'mirt.ui.font-size': 'lg' } })
    // Returns the markup of each control that is too small or cut off, so that a failure names the
    // culprits. A control of 44 by 44 pixels passes, one of 44 by 43 does not.
    const misfits = await page.locator('.app-button, .app-field--outlined').evaluateAll(controls =>
      controls
        .filter(control => {
          const { width, height, right } = control.getBoundingClientRect()
          // A wide table scrolls sideways within its frame.
          const isCutOff = right > innerWidth && !control.closest('[role="table"]')
          return width < 44 || height < 44 || isCutOff
        })
        .map(control => control.outerHTML),
    )
    expect(misfits).toEqual([])
  })

  it('stands still with reduced motion', async () => {
    const page = await openKit({ reducedMotion: true })
    await page.click('.ask-progress')
    // Two ways of standing still are checked: the panel's animation takes no time, and the ring
    // has no animation at all.
    expect(await styleOf(page.locator('.dialog__panel'), 'animation-duration')).toBe('0s')
    expect(await styleOf(page.locator('.dialog__ring'), 'animation-name')).toBe('none')
  })
})

describe('buttons', () => {
  it('are pressed once by touch, mouse, Enter and Space, and never while disabled', async () => {
    const page = await openKit({ touch: true })
    await page.tap('.enabled-primary')
    // `force` skips Playwright's wait for an enabled button, which would otherwise run into the
    // timeout here.
    await page.click('.disabled-primary', { force: true })
    await page.click('.enabled-primary')
    // Focus moves by key from the button just clicked to the next enabled one, which must show a
    // visible outline. Enter and Space then press that second button.
    await page.keyboard.press('Tab')
    expect(await styleOf(page.locator('.enabled-secondary'), 'outline-style')).toBe('solid')
    await page.keyboard.press('Enter')
    await page.keyboard.press('Space')
    // The tap, the click, Enter and Space make four. A tap that also counted as a click would give
    // five, and so would a press on the disabled button.
    expect(await page.getByText('已按下').first().innerText()).toBe('已按下 4 次')
  })

  it("take their parent's styles", async () => {
    const page = await openKit()
    expect(await styleOf(page.locator('.own-row'), 'padding-left')).toBe('12px')
    expect(await styleOf(page.locator('.field--with-button'), 'padding-right')).toBe('4px')
  })
})

describe('text fields', () => {
  it('lose nothing of fast typing, and stay empty once emptied', async () => {
    const page = await openKit()
    const field = page.getByRole('textbox', { name: '搜索', exact: true })
    // The keys follow each other without a pause, so a field that is refilled too late from its
    // owner's value would lose digits. After Enter the search must have all six, and the emptied
    // value must reach the field too.
    await field.pressSequentially('600519')
    await field.press('Enter')
    await page.getByText('已搜索：600519').waitFor()
    expect(await field.inputValue()).toBe('')
  })

  it('show what their owner kept, with the caret in place', async () => {
    const page = await openKit()
    const field = page.getByRole('textbox', { name: '验证码' })
    // The letter is refused, which leaves "156", and two steps left put the caret behind the 1.
    // From the next input 2, 3 and 4 go in there, while 7, 8 and 9 find no room and must not push
    // out the 5 and 6. A caret that jumped to the end would give another order.
    await field.pressSequentially('1a56')
    await field.press('ArrowLeft')
    await field.press('ArrowLeft')
    await page.keyboard.type('2x3-4789')
    expect(await field.inputValue()).toBe('123456')
  })

  it('leave an input method alone until it is done', async () => {
    const page = await openKit()
    // A DevTools session can start a real composition, which plain key presses cannot. It works in
    // Chromium only.
    const devtools = await page.context().newCDPSession(page)
    const compose = (text: string) =>
      devtools.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })

    const code = page.getByRole('textbox', { name: '验证码' })
    await code.focus()
    await compose('yi')
    // This field refuses letters otherwise, but an unfinished composition has to stay as it is.
    // Only the inserted text ends it, and then "一1" is reduced to "1".
    expect(await code.inputValue()).toBe('yi')
    await page.keyboard.insertText('一1')
    expect(await code.inputValue()).toBe('1')

    const search = page.getByRole('textbox', { name: '搜索', exact: true })
    await search.focus()
    await compose('maotai')
    // Browsers report key code 229 for a key that an input method is handling. Such an Enter
    // confirms the composition and must not start a search.
    await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
    await page.keyboard.insertText('茅台')
    expect(await search.inputValue()).toBe('茅台')
    expect(await page.getByText('已搜索').count()).toBe(0)
  })
})

describe('dialogs', () => {
  it('take the keyboard on the safe button, keep it and give it back', async () => {
    const page = await openKit()
    // `press` focuses the button first, which gives the dialog an element to return the focus to.
    await page.locator('.ask-danger').press('Enter')
    // The tags in the name have to appear as plain text, so the message is not read as HTML, and
    // its line break is kept.
    expect(await page.getByRole('alertdialog').innerText()).toContain('“<b>动量因子</b>”将被删除。\n删除后无法恢复。')
    expect(await focusedText(page)).toBe('取消')

    // A click near the corner of the window must neither close the dialog nor let the next Tab
    // escape to the page behind it. A count of 1 means that the focus is inside the panel.
    await page.mouse.click(5, 5)
    for (const key of ['Tab', 'Tab', 'Tab', 'Tab', 'Shift+Tab', 'Shift+Tab']) {
      await page.keyboard.press(key)
      expect(await page.locator('.dialog__panel :focus').count()).toBe(1)
    }
    await page.locator('.dialog__confirm').press('Enter')
    await page.getByText('回答：true').waitFor()
    expect(await focusedText(page)).toBe('危险操作')
  })

  it('ask for a text of at most 60 characters, typed over the default', async () => {
    const page = await openKit({ viewport: 'phone', touch: true })
    await page.tap('.ask-prompt')
    const field = page.locator('.dialog__field')
    expect(await styleOf(field, 'height')).toBe('40px')
    // The space and 70 letters replace the default and are cut to 60 characters, a space and 59
    // letters. The answer comes without the space, hence 59.
    await page.keyboard.type(` ${'a'.repeat(70)}`)
    expect(await styleOf(field, 'height')).toBe('100px')
    await page.tap('.dialog__confirm')
    await page.getByText(`回答："${'a'.repeat(59)}"`).waitFor()
    expect(await focusedText(page)).toBe('重命名')
  })

  it('never cut a default that is longer', async () => {
    const page = await openKit()
    await page.click('.ask-file')
    await page.click('.dialog__confirm')
    // Seven times 9 characters plus 12 make 75, more than the limit of 60, which therefore holds
    // for typing but not for the default.
    expect(await page.locator('.answer').innerText()).toBe(`回答："${'momentum_'.repeat(7)}2024.parquet"`)
  })
})

describe('layout and clipboard', () => {
  it('follows the window, and measures a panel again after it moved', async () => {
    const page = await openKit()
    await page.setViewportSize({ width: 759, height: 700 })
    await page.getByText('759 × 700，窄屏，可见').waitFor()

    const panel = page.getByText('面板宽')
    // The space before the number matters: without it a shown 1200 would pass for a real width of
    // 200.
    const isMeasured = () =>
      panel.evaluate(node => node.textContent?.endsWith(` ${Math.round(node.getBoundingClientRect().width)}`))
    await expect.poll(isMeasured).toBe(true)
    const before = await panel.innerText()
    await button(page, '收起').click()
    // Waiting for a changed text first makes sure that the last check does not pass on the old
    // measurement.
    await expect.poll(() => panel.innerText()).not.toBe(before)
    await expect.poll(isMeasured).toBe(true)
  })

  it('copies a text that can be pasted', async () => {
    const page = await openKit()
    await page.click('.copy')
    await page.getByText('已复制').waitFor()
    const notes = page.getByRole('textbox', { name: '备注' })
    // Pasting by key shows what the clipboard really holds. The modifier is Meta on macOS and
    // Control elsewhere.
    await notes.press('ControlOrMeta+V')
    expect(await notes.inputValue()).toBe('600519.SH')
  })
})
