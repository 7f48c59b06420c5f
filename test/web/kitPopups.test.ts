/*
 * Tests the select, the calendar and the time field with mouse, touch, keyboard and input method.
 * The page writes the events of these controls into one line of text that grows during a test, so
 * `events` shows both what was reported and in which order. Other helpers follow the highlighted
 * option, which is not the focused element. Each test starts with an `openKit` of its own, and
 * results that arrive late are polled.
 */
import type { Page } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import { accessibilityViolations, openWebKit, type WebOptions } from '@test/harness/web'

/**
 * Reduced motion keeps popups from moving while their boxes are measured. Scrolling to the section
 * brings the triggers into view before the first click.
 */
async function openKit(options: WebOptions = {}) {
  const { page } = await openWebKit({ viewport: 'desktop', reducedMotion: true, ...options })
  await page.getByRole('region', { name: '选择与日期' }).evaluate(section => section.scrollIntoView())
  return page
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const trigger = (page: Page, name: string) => page.getByRole('combobox', { name, exact: true })
const option = (page: Page, name: string) => page.getByRole('option', { name, exact: true })
const events = (page: Page) => page.locator('.popup-events').textContent()
/**
 * Day buttons and triggers are told apart by their label. The result is null when the focused
 * element has none.
 */
const focusedName = (page: Page) => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))

/**
 * The list box names its highlighted option by id. The attribute is read anew on each call because
 * it changes with every move, so a locator from an earlier call may point to the old row.
 */
async function highlighted(page: Page) {
  return page.locator(`#${await page.getByRole('listbox').getAttribute('aria-activedescendant')}`)
}

const highlightedText = async (page: Page) => (await (await highlighted(page)).textContent())?.trim()

async function isHighlightInSight(page: Page) {
  const row = (await (await highlighted(page)).boundingBox())!
  const list = (await page.getByRole('listbox').boundingBox())!
  // Half a pixel is allowed for fractional positions. With a list from 100 to 300, a row from 280
  // to 300.4 counts as in sight, one that ends at 301 does not.
  return row.y >= list.y - 0.5 && row.y + row.height <= list.y + list.height + 0.5
}

it.each(['light', 'dark'])('has no accessibility violations with a popup open in the %s theme', async theme => {
  const page = await openKit({ storage: { 'mirt.ui.theme': theme } })

  for (const name of ['市场', '基准指数', '时区']) {
    await trigger(page, name).click()
    await page.locator('.popup').waitFor()
    expect(await accessibilityViolations(page, '.kit')).toEqual([])
    // Closing comes before the next round, as `.popup` has to match a single element.
    await page.keyboard.press('Escape')
  }

  await trigger(page, '结束日期').click()
  await page.locator('.popup').waitFor()
  expect(await accessibilityViolations(page, '.kit')).toEqual([])
  await page.keyboard.press('Escape')
  await trigger(page, '开始日期').click()
  // A hovered day and the view of years are scanned separately, since neither is on screen when
  // the calendar opens.
  await button(page, '2024-03-08').hover()
  expect(await accessibilityViolations(page, '.kit')).toEqual([])
  await button(page, '选择年份').click()
  expect(await accessibilityViolations(page, '.kit')).toEqual([])
})

describe('the select', () => {
  it('opens under its trigger and chooses by touch', async () => {
    const page = await openKit({ viewport: 'phone' })
    await trigger(page, '市场').tap()
    const menu = (await page.locator('.menu').boundingBox())!
    const anchor = (await trigger(page, '市场').boundingBox())!
    // The gap runs from the lower edge of the trigger to the top of the menu: a trigger at 300
    // with a height of 32 puts the menu at 337.
    expect(menu.y - anchor.y - anchor.height).toBeCloseTo(5, 1)
    expect([menu.x, menu.width, menu.height]).toEqual([anchor.x, 160, 170])

    // The option is disabled, so the tap has to be forced. It must leave the menu open for the
    // next tap and add nothing to the events.
    await option(page, '期权（暂未开放）').tap({ force: true })
    await option(page, '期货').tap()
    await expect.poll(() => events(page)).toBe('blur() update("future")')
    expect(await trigger(page, '市场').innerText()).toBe('期货')
  })

  it('follows the mouse, and closes with a blur only when its trigger is clicked again', async () => {
    const page = await openKit()
    await trigger(page, '市场').click()
    await option(page, '场内基金').hover()
    expect(await highlightedText(page)).toBe('场内基金')
    // `force` skips the check that the trigger itself would receive the click. The result is a
    // lone `blur()`, because hovering over an option does not choose it.
    await trigger(page, '市场').click({ force: true })
    await page.getByRole('listbox').waitFor({ state: 'detached' })
    expect(await events(page)).toBe('blur()')
  })

  it('opens, moves and chooses by keys, and gives the focus back', async () => {
    const page = await openKit()
    await trigger(page, '市场').focus()
    // Each pair opens the list with one key and closes it with another, without choosing. That
    // accounts for three of the four `blur()` entries expected below, and the final choice adds
    // the fourth.
    for (const [opening, closing] of [
      ['Enter', 'Escape'],
      ['Space', 'Tab'],
      ['ArrowUp', 'Escape'],
    ]) {
      await page.keyboard.press(opening)
      await page.getByRole('listbox').waitFor()
      await page.keyboard.press(closing)
      await page.getByRole('listbox').waitFor({ state: 'detached' })
    }

    await page.keyboard.press('ArrowDown')
    await page.getByRole('listbox').waitFor()
    // Moving past either end wraps around: ArrowDown on the last option leads to the first, and
    // ArrowUp leads back.
    const moves = [
      ['ArrowDown', '场内'],
      ['ArrowDown', '期货'],
      ['End', '可转债'],
      ['ArrowDown', 'A 股'],
      ['ArrowUp', '可转债'],
      ['Home', 'A 股'],
      ['ArrowDown', '场内'],
    ]
    for (const [key, text] of moves) {
      await page.keyboard.press(key)
      expect(await highlightedText(page)).toContain(text)
    }
    await page.keyboard.press('Space')
    await expect.poll(() => events(page)).toBe('blur() blur() blur() blur() update("fund")')
    expect([await page.getByRole('listbox').count(), await focusedName(page)]).toEqual([0, '市场'])
  })

  it('keeps the highlight of a long list in sight, also with the mouse resting on it', async () => {
    const page = await openKit()
    await trigger(page, '时区').click()
    expect([await highlightedText(page), await isHighlightInSight(page)]).toEqual(['Sample/Zone_200', true])
    await option(page, 'Sample/Zone_201').hover()
    // As the list scrolls, other rows pass under the resting mouse, and they must not take the
    // highlight. Ten steps from 201 have to end at 211. Holding each key for 20 ms gives the
    // browser time to scroll in between.
    for (let step = 0; step < 10; step++) await page.keyboard.press('ArrowDown', { delay: 20 })
    expect([await highlightedText(page), await isHighlightInSight(page)]).toEqual(['Sample/Zone_211', true])
    await page.keyboard.press('End')
    expect([await highlightedText(page), await isHighlightInSight(page)]).toEqual(['Sample/Zone_420', true])
  })

  it('searches, and leaves the keys to an input method while it composes', async () => {
    const page = await openKit()
    await trigger(page, '时区').click()
    // Typing goes to whatever has the focus, so the search field must have it first.
    await expect.poll(() => focusedName(page)).toBe('搜索时区')
    await page.keyboard.type(' NO where')
    await page.getByText('没有匹配的选项').waitFor()
    expect((await page.locator('.menu').boundingBox())?.height).toBe(82)

    const field = page.getByRole('textbox', { name: '搜索时区' })
    await field.fill('')
    // No composition is running yet, so only key code 229 tells that this Enter belongs to an
    // input method.
    await field.dispatchEvent('keydown', { key: 'Enter', keyCode: 229 })
    const inputMethod = await page.context().newCDPSession(page)
    await inputMethod.send('Input.imeSetComposition', { text: 'A', selectionStart: 1, selectionEnd: 1 })
    // Now it is the other way round: the keys carry no such code, but a composition is open. None
    // of them may move the highlight, choose or close the list.
    for (const key of ['ArrowDown', 'Enter', 'Escape']) await field.dispatchEvent('keydown', { key })
    expect(await highlightedText(page)).toBe('Asia/Shanghai')

    // This ends the composition and leaves one match, after which Enter chooses again. The single
    // `update` proves that no earlier Enter got through.
    await inputMethod.send('Input.insertText', { text: '香港' })
    await expect.poll(() => page.getByRole('option').count()).toBe(1)
    await page.keyboard.press('Enter')
    await expect.poll(() => events(page)).toBe('update("Asia/Hong_Kong")')
  })
})

describe('the calendar', () => {
  it('goes from years to months to a day by touch, and clears', async () => {
    const page = await openKit({ viewport: 'phone', storage: { 'mirt.ui.font-size': 'lg' } })
    // The third number is the height that does not fit, so 0 means that the dialog needs no
    // scrolling.
    const size = () =>
      page
        .getByRole('dialog')
        .evaluate((it: HTMLElement) => [it.offsetWidth, it.offsetHeight, it.scrollHeight - it.clientHeight])
    await trigger(page, '开始日期').tap()
    expect(await size()).toEqual([280, 302, 0])
    // Day buttons are left out; the other controls of the calendar must measure at least 44 pixels
    // both ways.
    for (const control of await page.locator('.calendar .app-button:not(.day)').all()) {
      const { width, height } = (await control.boundingBox())!
      expect(Math.min(width, height)).toBeGreaterThanOrEqual(44)
    }
    await button(page, '选择年份').tap()
    await button(page, '上一组十年').tap()
    expect(await size()).toEqual([280, 230, 0])
    // The press on "选择月份" removes that button while the click is still on its way up.
    for (const name of ['2016年', '5月', '选择月份', '1月', '下个月', '2016-02-29']) await button(page, name).tap()
    // May is given up for January, and one month further is February 2016, which has a 29th as a
    // leap year. Moving between the views reports nothing, only the chosen day does.
    await expect.poll(() => events(page)).toBe('blur() update("2016-02-29")')

    await trigger(page, '开始日期').tap()
    await button(page, '清空').tap()
    // The line still holds the events of the first choice, so only its end is compared.
    await expect.poll(() => events(page)).toMatch(/blur\(\) update\(""\)$/)
    expect(await trigger(page, '开始日期').innerText()).toBe('YYYY-MM-DD')
  })

  it('keeps the mouse to its limits', async () => {
    const page = await openKit()
    await trigger(page, '结束日期').click()
    // The limit is inclusive: 8 March can be chosen, the day before cannot.
    expect([await button(page, '2024-03-07').isEnabled(), await button(page, '2024-03-08').isEnabled()]).toEqual([
      false,
      true,
    ])
    await button(page, '今天').click()
    await expect.poll(() => trigger(page, '结束日期').innerText()).toBe('2024-03-15')
  })

  it('starts the keyboard on the chosen day and gives the focus back', async () => {
    const page = await openKit()
    await trigger(page, '开始日期').press('Enter')
    await expect.poll(() => focusedName(page)).toBe('2024-03-08')
    // Tab moves from one day to the next, so Enter chooses the 9th.
    await page.keyboard.press('Tab')
    await page.keyboard.press('Enter')
    await expect.poll(() => events(page)).toBe('blur() update("2024-03-09")')
    expect([await page.getByRole('dialog').count(), await focusedName(page)]).toEqual([0, '开始日期'])
  })
})

it('takes a time by keys and clears it', async () => {
  const page = await openKit()
  await page.locator('input[aria-label="开始时间"]').press('ArrowUp')
  await button(page, '清除开始时间').click()
  // The key changes the time at once, and the `blur()` follows when the focus moves on to the
  // clear button. Clearing then reports an empty value and a `blur()` of its own.
  await expect.poll(() => events(page)).toBe('update("10:30") blur() update("") blur()')
  expect(await page.getByRole('group', { name: '开始时间' }).innerText()).toBe('--:--')
})
