/*
 * Tests the main screen as a whole: its sections and links, the browser's Back, the layout at
 * several widths, its requests, its rendering and the ways to the sign-in. Most tests open it
 * through `openMain` with a route and use the page helpers that come back. The `gateway` returned
 * with them records requests, answers with errors on demand and plays scripted conversations.
 * Faults and held requests are set up in `beforeStart`, as they must be in place before the first
 * load.
 */
import { say, started } from '@gateway/conversation/script'
import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { SAMPLE_ACCOUNT } from '@test/harness/session'
import { accessibilityViolations, addressOf, type WebOptions } from '@test/harness/web'
import { openMainPage } from '@test/support/mainPage'
import type { Page } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import type { ComponentInternalInstance, VNode } from 'vue'

/** A sample conversation with a file tab and a strategy tab. */
const SESSION = { id: 'session-2', title: '行业ETF动量轮动' }
const SESSION_LINK = `${MAIN_ROUTE}?session_id=${SESSION.id}`

function openMain(options: WebOptions = {}) {
  return openMainPage('', {
    route: MAIN_ROUTE,
    viewport: { width: 1280, height: 800 },
    reducedMotion: false,
    ...options,
  })
}

/** What the main screen last rendered. Vue makes a new tree with every render. */
function lastRender(page: Page) {
  // Returns a handle to the object in the page instead of a copy, since the comparison in the
  // streaming test is by identity.
  return page.evaluateHandle(() => {
    function find(node: VNode | undefined): ComponentInternalInstance | undefined {
      if (node?.component?.type.name === 'NextWorkspace') return node.component
      // A component continues in its own tree, any other node in its children. Those can also be a
      // string or absent, hence the array check.
      const children = node?.component ? [node.component.subTree] : node?.children
      return Array.isArray(children) ? children.map(child => find(child as VNode)).find(Boolean) : undefined
    }
    return find((document.querySelector('#app') as unknown as { _vnode: VNode })._vnode)!.subTree
  })
}

it('leads to every section, and keeps each once it was shown', async () => {
  const { page, press, heading, composer } = await openMain()
  await composer.waitFor()
  // One stage at the start means that sections not yet visited are not in the page.
  expect(await page.locator('.workspace__stage').count()).toBe(1)

  // Holds handles to the actual elements. A locator would search again and also accept a heading
  // that was built anew, whereas a handle shows at the end whether the first one is still
  // connected.
  const shownTitles = []
  for (const name of ['因子库', '策略库', '仿真盘', '行情', '定时任务', '个人中心']) {
    await press(name)
    const title = heading(name === '行情' ? 'Mirt 行情' : name)
    await title.waitFor()
    expect(await composer.isVisible()).toBe(false)
    for (const earlier of shownTitles) expect(await earlier.isVisible()).toBe(false)
    shownTitles.push((await title.elementHandle())!)
  }
  await press('对话工作台')
  await composer.waitFor()
  for (const title of shownTitles) expect(await title.evaluate(element => element.isConnected)).toBe(true)

  await press(/^通知中心/)
  await page.getByRole('dialog', { name: '通知中心' }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

// The second link names three targets, and the strategy wins over both the factor and the section.
it.each([
  ['section=files', '工作区'],
  ['section=market&factor_id=f1&strategy_id=s1', '策略库'],
  ['section=notifications', '通知中心'],
])('follows the link ?%s', async (query, title) => {
  const { heading } = await openMain({ route: `${MAIN_ROUTE}?${query}` })
  await heading(title).waitFor()
})

it.each([MAIN_ROUTE, ''])(
  'follows a link pasted into a tab that was started at "%s", and Back leads out again',
  async route => {
    const { page, press, pressBack, heading, composer } = await openMain({ route, viewport: 'phone' })
    // Run at each stop of the history, because opening the drawer and going back must leave the
    // tab at the same place as before.
    async function openDrawerAndBackOut() {
      await press('打开导航')
      await page.getByRole('dialog').waitFor()
      await pressBack()
      await page.getByRole('dialog').waitFor({ state: 'hidden' })
    }

    await composer.waitFor()
    await openDrawerAndBackOut()
    // Setting the address acts like a pasted link and keeps the history of the tab. `void` keeps
    // the callback from returning the address.
    await page.evaluate(address => void (location.href = address), addressOf(`${MAIN_ROUTE}?section=market`))
    await heading('Mirt 行情').waitFor()
    await openDrawerAndBackOut()

    // Two steps lead out: from the market to the chat, and from there to the blank page that
    // preceded the app. A leftover entry from a drawer would need a further step.
    await pressBack()
    await composer.waitFor()
    await openDrawerAndBackOut()
    await pressBack()
    await page.waitForURL('about:blank')
  },
)

it('makes no request twice at the start, even when the link names the saved conversation', async () => {
  const { page, gateway } = await openMain({ route: SESSION_LINK })
  async function expectSingleRequests() {
    await page.getByRole('button', { name: '打开工作区' }).waitFor()
    await expect.poll(() => gateway.requests('GET sessions/:id/resources')).not.toEqual([])
    // The poll of the session list repeats by design.
    const calls = gateway.log.map(call => `${call.method} ${call.path}`).filter(call => !call.endsWith('/activity'))
    // The set drops repeats but keeps the order, so the lists are equal only if no call came
    // twice.
    expect(calls).toEqual([...new Set(calls)])
  }

  await expectSingleRequests()
  // The reload is meant to find the conversation both in the link and in the storage, so it has to
  // wait until the id is saved.
  await page.waitForFunction(id => JSON.stringify(localStorage).includes(id), SESSION.id)
  gateway.log.length = 0
  await page.reload()
  await expectSingleRequests()
})

it('shows the same document beside the chat, over the window, on its section and on a phone', async () => {
  const { page, press, workbench } = await openMain({ route: SESSION_LINK })
  await page.getByText(SESSION.title).first().waitFor()
  await press('打开工作区')
  const violations = () => accessibilityViolations(page, '.workspace__main')
  // The handle is taken once and checked at the end, which proves that the same element went
  // through all layouts. A rebuilt document would leave it detached and so not visible.
  const document = await workbench.locator('.research--strategy').elementHandle()
  // 640 + 628 is 1268, which leaves 12 pixels at the right, and 776 leaves 12 above and below.
  // Expanded, the width is 1280 less 24.
  expect(await workbench.boundingBox()).toEqual({ x: 640, y: 12, width: 628, height: 776 })
  expect(await violations()).toEqual([])

  await press('展开工作台')
  await expect.poll(() => workbench.boundingBox()).toEqual({ x: 12, y: 12, width: 1256, height: 776 })
  await press('收起工作台')
  await page.getByRole('navigation').getByRole('button', { name: '策略库' }).click()
  await expect.poll(() => workbench.boundingBox()).toEqual({ x: 212, y: 12, width: 1056, height: 776 })
  await press('对话工作台')
  await page.setViewportSize({ width: 390, height: 800 })
  // On a phone the workbench reaches the right edge, 78 + 312 being 390, and fills the height.
  await expect.poll(() => workbench.boundingBox()).toEqual({ x: 78, y: 0, width: 312, height: 800 })
  expect(await document!.isVisible()).toBe(true)
  expect(await violations()).toEqual([])
})

// 759 and 760 lie on either side of the switch between the narrow and the wide layout.
it.each([320, 759, 760, 1920])('keeps the chat and the workbench inside a window of %i px', async width => {
  const { page, press, workbench } = await openMain({
    route: SESSION_LINK,
    viewport: { width, height: 700 },
    reducedMotion: true,
  })
  await press('打开工作区')
  await workbench.waitFor()
  const panel = (await workbench.boundingBox())!
  const chat = (await page.locator('.workspace__stage').first().boundingBox())!
  expect(panel.x + panel.width).toBeCloseTo(width < 760 ? width : width - 12, 1)
  // At 760 the panel ends at 748 and the chat ends 8 pixels before the panel begins. At 759 the
  // panel reaches the edge, and the chat keeps its full width up to 749.
  expect(chat.x + chat.width).toBe(width < 760 ? width - 10 : panel.x - 8)
  expect(
    await page.evaluate(() => [document.documentElement.scrollWidth, document.documentElement.scrollHeight]),
  ).toEqual([width, 700])
})

it("backs out of everything with the browser's Back before it leaves the app", async () => {
  const { page, press, pressBack, heading, workbench, composer } = await openMain({
    route: SESSION_LINK,
    viewport: 'phone',
  })
  await press('打开工作区')
  await page.getByRole('tab', { name: 'momentum.py' }).click({ button: 'right' })
  await page.getByRole('menu').waitFor()
  // Each Back takes off one layer: first the menu, then the opened file in favour of the file
  // list, then the workbench.
  await pressBack()
  await page.getByRole('menu').waitFor({ state: 'detached' })
  await workbench.getByRole('tablist', { name: '研究视图' }).waitFor()
  await pressBack()
  await workbench.getByText('工作目录', { exact: true }).waitFor()
  await pressBack()
  await workbench.waitFor({ state: 'hidden' })

  await press('打开导航')
  await press(/^通知中心/)
  await heading('通知中心').waitFor()
  // The section was reached through the drawer, yet Back leads straight to the chat and not to an
  // open drawer.
  await pressBack()
  await composer.waitFor()

  await press('打开导航')
  await page.getByRole('dialog', { name: '研究工作台导航' }).waitFor()
  await pressBack()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await pressBack()
  await page.waitForURL('about:blank')
})

it('says that it is loading, and then that it could not', async () => {
  // Gets its real value in `beforeStart`. Until it is called the request for the models hangs, so
  // the loading text stays as long as the test needs it.
  let release = () => {}
  const { page } = await openMain({
    beforeStart({ page }) {
      const released = new Promise<void>(resolve => (release = resolve))
      return page.route('**/api/models', route => released.then(() => route.fulfill({ status: 500 })))
    },
  })
  await page.getByText('正在加载工作台…').waitFor()
  release()
  await page.getByText('工作台暂时无法加载，请稍后重新打开。').waitFor()
})

it('does not render again while a run streams', async () => {
  // Collects what the socket delivers, to prove later that the run really reached the browser.
  let frames = ''
  const { page, gateway } = await openMain({
    route: SESSION_LINK,
    viewport: 'phone',
    beforeStart: app =>
      app.page.on('websocket', socket => socket.on('framereceived', frame => (frames += frame.payload))),
  })
  await page.getByRole('button', { name: '打开工作区' }).waitFor()

  const { conversation } = gateway
  // Pausing allows the run to be started by a single step. The reference tree is taken once the
  // screen shows it as busy, so the render at the start of the run does not count.
  conversation.pause()
  conversation.holdBeforeEnd()
  conversation.scriptNextRun([started(), say('行业轮动。'.repeat(200)), say('完')])
  conversation.sendFromElsewhere(SESSION.id, '继续')
  conversation.step()
  await page.locator('.dock--busy').waitFor()
  const before = await lastRender(page)

  conversation.resume()
  await conversation.whenIdle()
  // The new title comes last and serves as a marker: once the top bar shows it, the page has
  // handled the update, and has done so without the main screen.
  conversation.pushSnapshot(SESSION.id, {
    session: { ...conversation.snapshot(SESSION.id).session, title: '新的标题' },
  })
  await page.locator('.top-bar', { hasText: '新的标题' }).waitFor()
  await expect.poll(() => frames).toContain('"完"')
  // Both handles are resolved in the page, where `===` compares the trees themselves. The same
  // object means no render in between.
  expect(await page.evaluate(([a, b]) => a === b, [before, await lastRender(page)])).toBe(true)
})

describe('after a rejected credential', () => {
  const rejectFirstLoad: WebOptions['beforeStart'] = ({ gateway }) => gateway.faults.answer('GET models', 401)

  it('a signed-in start from the entry page stays on the screen, which offers the way to the sign-in', async () => {
    // The next three tests differ in how the app was entered, which decides where a 401 leads: to
    // a message with a button, or directly to the sign-in page.
    const app = await openMain({ route: '', beforeStart: rejectFirstLoad })
    await app.page.getByText('请登录后使用 Mirt').waitFor()
    await app.press('前往登录')
    await app.waitForRoute(SIGN_IN_ROUTE)
  })

  it('a start by a link ends on the sign-in page', async () => {
    const app = await openMain({ beforeStart: rejectFirstLoad })
    await app.waitForRoute(SIGN_IN_ROUTE)
  })

  // The second sign-in runs in the same app, so it also shows that nothing of the rejected session
  // blocks the screen.
  it('a start through the sign-in returns there, and the next sign-in gets a working screen', async () => {
    const app = await openMain({ route: '', signedIn: false })
    async function signIn() {
      await app.page.getByRole('textbox', { name: '手机号码' }).fill(SAMPLE_ACCOUNT.phone)
      await app.page.getByRole('textbox', { name: '密码', exact: true }).fill(SAMPLE_ACCOUNT.password)
      await app.page.keyboard.press('Enter')
      await app.composer.waitFor()
    }

    await signIn()
    app.gateway.faults.answer('GET sessions/:id', 401)
    await app.page.getByText(SESSION.title).click()
    await app.waitForRoute(SIGN_IN_ROUTE)
    await signIn()
  })
})

it('asks a signed-out visitor of a link to sign in, without calling the gateway', async () => {
  const { page, gateway } = await openMain({ route: SESSION_LINK, signedIn: false })
  await page.getByText('请登录后使用 Mirt').waitFor()
  expect(await accessibilityViolations(page)).toEqual([])
  // The log stays empty: the missing sign-in is noticed without a request that would have to fail
  // first.
  expect(gateway.log).toEqual([])
})
