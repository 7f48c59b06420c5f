/*
 * Exercises the frame around the app in a browser: a sidebar that folds to a rail, the flyout of
 * past sessions beside that rail, the drawer used on a phone, the account footer and the dock.
 * openMainScreen opens the page, waits for the footer and returns the locators and readers that
 * the tests build on. Mouse, finger and keyboard each get their turn, and waits of a fixed length
 * appear where a test must show that nothing happens.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { readingTime } from '@test/support/readingTime'
import { userOf } from '@test/support/webUser'
import type { Locator, Page } from 'playwright-core'
import { describe, expect, it } from 'vitest'

const WALLET = 'GET /velmoApi/userWallet/myWallet'
const UNREAD = 'GET notifications/unread-count'
const SESSION = '今日盘面'
const AS_RAIL = { 'mirt.sidebar_collapsed': '1' }
/** Well beyond the flyout's delay: only time can show that it does not close or come back. */
const SETTLE_MS = 450

async function openMainScreen(options: WebOptions = {}) {
  // Options come last, so they may replace the route or the login.
  const app = await openWeb({ route: MAIN_ROUTE, signedIn: true, ...options })
  const { page } = app
  await page.locator('.footer').waitFor({ state: 'attached' })
  return {
    ...app,
    ...userOf(page),
    handle: page.getByRole('separator', { name: '调整侧栏宽度' }),
    flyout: page.getByRole('dialog', { name: '历史会话' }),
    drawer: page.getByRole('dialog', { name: '研究工作台导航' }),
    sidebarWidth: async () => (await boxOf(page.locator('.navigation'))).width,
    // Values are stored inside an object under data; a key that was never written reads as
    // undefined.
    stored: (key: string) => page.evaluate(name => JSON.parse(localStorage.getItem(name) ?? '{}').data, key),
  }
}

const boxOf = async (element: Locator) => (await element.boundingBox())!
/**
 * True for the element itself as well as for anything inside it.
 */
const holdsFocus = (element: Locator) => element.evaluate(it => it.contains(document.activeElement))

async function centreOf(element: Locator) {
  const { x, y, width, height } = await boxOf(element)
  return { x: x + width / 2, y: y + height / 2 }
}

/**
 * Playwright's touchscreen only taps, so the drag goes through the DevTools protocol, which ties
 * it to Chromium. The finger lands on the element's centre and moves in two steps: a dx of 200
 * gives +100, then +200. The end event must list no touch points.
 */
async function dragByFinger(page: Page, element: Locator, dx: number, dy: number) {
  const { x, y } = await centreOf(element)
  const device = await page.context().newCDPSession(page)
  await device.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] })
  for (const share of [0.5, 1]) {
    const touchPoints = [{ x: x + dx * share, y: y + dy * share }]
    await device.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints })
  }
  await device.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

describe('the sidebar', () => {
  it('follows a drag through the rail and back, and stores the width at its end', async () => {
    const { page, handle, sidebarWidth, stored, gateway } = await openMainScreen()
    const { x, y } = await centreOf(handle)
    await page.mouse.move(x, y)
    // The right button must not start a drag; if it did, these 3 pixels would change the width
    // from 200.
    await page.mouse.down({ button: 'right' })
    await page.mouse.move(x + 3, y)
    await page.mouse.up({ button: 'right' })
    expect(await sidebarWidth()).toBe(200)

    await page.mouse.move(x, y)
    await page.mouse.down()
    // Each distance counts from the grab point at a width of 200: 800 is capped at 480, 160 folds
    // to the rail of 64, 161 is held at 200, and 320 is taken as it is.
    for (const [distance, width] of [
      [600, 480],
      [-40, 64],
      [-39, 200],
      [120, 320],
    ]) {
      await page.mouse.move(x + distance, y)
      await expect.poll(sidebarWidth).toBe(width)
    }
    expect(await stored('mirt.sidebar_width_rem')).toBeUndefined()
    await page.mouse.up()
    // 320 pixels are 20 rem at 16 pixels each; nothing was stored before the button came up.
    await expect.poll(() => stored('mirt.sidebar_width_rem')).toBe(20)

    await handle.dblclick()
    await expect.poll(sidebarWidth).toBe(200)
    // Still one request each, so folding and unfolding has not made the footer load again.
    expect([gateway.requests(WALLET).length, gateway.requests(UNREAD).length]).toEqual([1, 1])
  })

  it('is resized and folded from the keyboard without losing the focus', async () => {
    const { page, handle, button, sidebarWidth } = await openMainScreen()
    await handle.focus()
    // Each key starts from the width the last one left, so the order matters: 200, 220, 480, 64
    // and back to 200.
    for (const [key, width] of Object.entries({ ArrowRight: 220, End: 480, Home: 64, ArrowLeft: 200 })) {
      await page.keyboard.press(key)
      await expect.poll(sidebarWidth).toBe(width)
      expect(await handle.getAttribute('aria-valuenow')).toBe(String(width))
    }
    expect(await accessibilityViolations(page, '.navigation')).toEqual([])

    await button('收起侧栏').press('Enter')
    // The pressed button gives way to one with another name, and the focus must not fall back to
    // the page.
    await expect.poll(() => holdsFocus(button('展开侧栏'))).toBe(true)
  })
})

describe('the history flyout', () => {
  it('follows the mouse, and stays under a session menu', async () => {
    const { page, button, flyout } = await openMainScreen({ storage: AS_RAIL })
    await button('对话工作台').hover()
    await page.waitForTimeout(SETTLE_MS)
    // The rail is 64 wide, which leaves a gap of 16 between it and the flyout.
    expect((await boxOf(flyout)).x).toBe(80)
    expect(await button('对话工作台').getAttribute('aria-controls')).toBe(await flyout.getAttribute('id'))
    expect(await accessibilityViolations(page, '.navigation')).toEqual([])

    await button(SESSION).click({ button: 'right' })
    // The mouse now rests on the menu instead of the flyout, for longer than the flyout's delay.
    await page.getByRole('menuitem', { name: '重命名' }).hover()
    await page.waitForTimeout(SETTLE_MS)
    expect(await flyout.isVisible()).toBe(true)

    await page.keyboard.press('Escape')
    await button(SESSION).hover()
    await page.mouse.move(900, 400)
    await flyout.waitFor({ state: 'hidden' })
    await page.waitForTimeout(SETTLE_MS)
    expect(await flyout.isVisible()).toBe(false)
  })

  it('stays under a dialog, to tell of a deletion that failed', async () => {
    const { page, button, flyout, gateway } = await openMainScreen({ storage: AS_RAIL })
    // Set before the deletion; the message below is looked for inside the flyout, which must
    // therefore outlive the dialog.
    gateway.faults.answer('DELETE sessions/:id', 500)
    await button('对话工作台').hover()
    await button('多选会话').click()
    await flyout.getByRole('checkbox').first().click()
    await button('删除').click()
    await button('确定').hover()
    await page.waitForTimeout(SETTLE_MS)
    await button('确定').click()
    await flyout.getByText('1 个会话删除失败，已保留选择，可重试').waitFor()
  })

  it('opens on focus, takes the keyboard in, and gives it back without opening again', async () => {
    const { page, button, flyout } = await openMainScreen({ storage: AS_RAIL })
    await page.locator('.navigation').getByRole('button', { name: '新建会话' }).press('Tab')
    await flyout.waitFor()
    await page.keyboard.press('ArrowRight')
    await expect.poll(() => holdsFocus(flyout)).toBe(true)

    // Escape puts the focus back on the button that opens the flyout by focus, yet this return
    // must not count. Leaving the button and coming back by Tab does open it again.
    await page.keyboard.press('Escape')
    await page.waitForTimeout(SETTLE_MS)
    expect(await flyout.isVisible()).toBe(false)
    expect(await holdsFocus(button('对话工作台'))).toBe(true)

    await page.keyboard.press('Tab')
    await page.keyboard.press('Shift+Tab')
    await flyout.waitFor()
    await page.keyboard.press('Tab')
    await flyout.waitFor({ state: 'hidden' })
  })

  it('stays after a tap until a tap beside it or a choice', async () => {
    const { page, button, flyout, handle, sidebarWidth } = await openMainScreen({
      viewport: 'tablet',
      touch: true,
      storage: AS_RAIL,
    })
    // Starting from another section shows that one tap both switches to the workbench and opens
    // the flyout.
    await button('行情').tap()
    await button('对话工作台').tap()
    await page.waitForTimeout(SETTLE_MS)
    expect(await flyout.isVisible()).toBe(true)
    expect(await button('对话工作台').getAttribute('aria-current')).toBe('page')

    await page.touchscreen.tap(700, 900)
    await flyout.waitFor({ state: 'hidden' })
    await button('对话工作台').tap()
    await button(SESSION).tap()
    await flyout.waitFor({ state: 'hidden' })

    await dragByFinger(page, handle, 200, 0)
    // The rail's 64 plus the 200 dragged.
    await expect.poll(sidebarWidth).toBe(264)
  })
})

describe('the drawer', () => {
  it('holds the keyboard while open and is out of reach while closed', async () => {
    const { page, button, drawer } = await openMainScreen({ viewport: 'phone' })
    async function focusInsideDuringTabs() {
      // A set keeps both answers if the focus crosses the border even once, so a single value
      // proves that all 45 steps agreed.
      const answers = new Set<boolean>()
      for (let press = 0; press < 45; press++) {
        await page.keyboard.press('Tab')
        answers.add(await holdsFocus(page.locator('.navigation')))
      }
      return [...answers]
    }
    expect(await focusInsideDuringTabs()).toEqual([false])
    expect(await drawer.count()).toBe(0)

    await button('打开导航').press('Enter')
    await expect.poll(() => holdsFocus(drawer)).toBe(true)
    expect(await focusInsideDuringTabs()).toEqual([true])
    expect(await accessibilityViolations(page, '.navigation')).toEqual([])

    await page.keyboard.press('Escape')
    await expect.poll(() => holdsFocus(button('打开导航'))).toBe(true)
    await button('打开导航').tap()
    // By default the tap would hit the middle of the mask, which the drawer may cover.
    await button('关闭导航遮罩').tap({ position: { x: 370, y: 400 } })
    await drawer.waitFor({ state: 'hidden' })
  })

  it('reaches conversations, sections and the account in a low window', async () => {
    const { button, drawer } = await openMainScreen({ viewport: { width: 568, height: 320 }, touch: true })
    for (const name of [SESSION, '定时任务', '个人中心']) {
      await button('打开导航').tap()
      await drawer.getByRole('button', { name, exact: true }).tap()
      await drawer.waitFor({ state: 'hidden' })
    }
  })
})

describe('the account footer', () => {
  it('tells what could not be read, reads again when the tab returns, and opens the top-up page', async () => {
    const { page, context, button, setVisibility } = await openMainScreen({
      // Set before the page loads, so that its first reads fail. Nothing clears the faults later,
      // so each must be spent by the time the tab returns.
      beforeStart: ({ gateway }) => [WALLET, UNREAD].forEach(call => gateway.faults.answer(call, 500)),
    })
    await page.getByText('余额暂时无法加载；通知状态暂时无法更新').waitFor()
    await page.getByText('— 算力').waitFor()

    await setVisibility('hidden')
    await setVisibility('visible')
    await page.getByText('12,860.50 算力').waitFor()
    await button('通知中心，3 条未读').waitFor()

    // The wait begins before the click, or a page that opens fast could be missed.
    const [topUp] = await Promise.all([context.waitForEvent('page'), button('打开算力充值入口').click()])
    await topUp.waitForURL('**/zentrafol/pay?type=power')
    expect(await topUp.evaluate(() => window.opener)).toBeNull()
  })
})

describe('the dock', () => {
  it('is dragged without opening the workbench, keeps its place, and opens it on a tap', async () => {
    const { page, button, drawer, stored } = await openMainScreen({ viewport: 'phone' })
    const dock = button('打开工作区')
    const dockTop = async () => Math.round((await boxOf(dock)).y)
    await button('打开导航').tap()
    await button(SESSION).tap()
    await drawer.waitFor({ state: 'hidden' })
    await expect.poll(dockTop).toBe(357)

    await dragByFinger(page, dock, 0, -150)
    // The drag of 150 upwards ends at 357 - 150 = 207, and the button still carries its opening
    // name, so the drag was not taken for a tap.
    await expect.poll(dockTop).toBe(207)
    await expect.poll(() => stored('mirt.chat.dock-top-ratio')).toBeGreaterThan(0)
    expect(await accessibilityViolations(page, '.dock-layer')).toEqual([])

    await page.reload()
    await expect.poll(dockTop).toBe(207)
    await dock.tap()
    await button('收起工作区').waitFor()
  })
  it('rests above the chat while a question waits, which it would cover', async () => {
    const { page, button } = await openMainScreen({ viewport: 'phone' })
    await page.getByRole('textbox', { name: '消息内容' }).fill('问我')
    await button('发送').tap()
    await page.getByRole('radio').first().waitFor()
    const chat = await boxOf(page.locator('.chat'))
    // The lower edge, with the dock's height taken as 46.
    const dockEnd = async () => (await boxOf(button('打开工作区'))).y + 46
    await expect.poll(dockEnd).toBeLessThanOrEqual(chat.y)

    await button('打开工作区').tap()
    await readingTime()
    await button('收起工作区').tap()
    await readingTime()
    await page.getByRole('button', { name: '停止并取消问题等待' }).tap()
    await expect.poll(dockEnd).toBeGreaterThan(chat.y)
  })
})
