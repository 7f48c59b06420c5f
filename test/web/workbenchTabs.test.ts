/*
 * Drives the workbench's tab strip in a real page: where focus goes, how tabs are selected and
 * closed, what happens when they don't fit, and whether a dragged width survives a reload. Each
 * test begins with openWithFiles, which starts a gateway of its own, seeds one conversation and
 * opens the page on a stored workspace record, so the tabs are there without clicking files open.
 * The locators it returns look the element up anew at each use, so they stay usable after tabs
 * move or close.
 */
import { startGateway } from '@gateway/index'
import { expect, it, onTestFinished } from 'vitest'
import { MAIN_ROUTE, TEST_ORIGIN } from '@test/harness/builds'
import { accessibilityViolations, openWeb } from '@test/harness/web'

const API_BASE = `${TEST_ORIGIN}/velmoApi/mirt`

/** The main screen as its user left it: a conversation whose workbench shows these files. */
async function openWithFiles(names: string[]) {
  const gateway = await startGateway({ sampleData: false })
  onTestFinished(() => gateway.close())
  const sessionId = gateway.conversation.seedSession({ title: '研究' })
  const tabs = names.map(name => ({ id: `file:${name}`, kind: 'file', title: name, path: name }))
  // The first name becomes the current tab, so the list must not be empty: tabs[0].id would throw.
  // Names must also differ, as the ids are made from them.
  const workbench = { open: true, tabIds: tabs.map(tab => tab.id), currentTabId: tabs[0].id }
  const record = {
    version: 1,
    userId: '1001',
    apiBaseUrl: API_BASE,
    sessionId,
    drafts: {},
    tabs,
    workbenches: { [sessionId]: workbench },
  }
  // The key repeats the record's API base and user id. Encoding the base keeps its own colons and
  // slashes apart from the colons that divide the key.
  const storage = { [`mirt.next.workspace.v1:${encodeURIComponent(API_BASE)}:1001`]: record }

  const { page } = await openWeb({ route: MAIN_ROUTE, signedIn: true, gateway, storage })
  const strip = page.locator('.tab-strip')
  await strip.getByRole('tablist', { name: '工作台资源' }).waitFor()
  return { page, strip, tab: (name: string) => strip.getByRole('tab', { name }) }
}

it('keeps the keyboard near when a tab or the workbench closes, and when it opens', async () => {
  const { page, tab } = await openWithFiles(['a.py', 'b.md'])
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))
  await page.getByRole('button', { name: '关闭 a.py' }).press('Enter')
  await expect.poll(focused).toBe('b.md')

  // Keys go to whatever holds the focus, so a step that lost it would also break the next one.
  // From 收起工作区 on, each Enter swaps the button for its counterpart, and the focus has to follow.
  await tab('b.md').press('Tab')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('收起工作区')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('打开工作区')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('收起工作区')
})

it('selects and closes tabs by mouse and keyboard', async () => {
  const { page, strip, tab } = await openWithFiles(['a.py', 'b.md', 'c.csv'])
  const titles = () => strip.getByRole('tab').locator('.truncate').allTextContents()
  await tab('b.md').click()
  expect(await strip.getByRole('tab', { selected: true }).getAttribute('aria-label')).toBe('b.md')

  // Shift+F10 is the keyboard's way to a context menu and acts on the focused element, here the
  // tab just clicked.
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menu', { name: '标签操作' }).waitFor()
  expect(await accessibilityViolations(page, '.tab-strip__popup')).toEqual([])
  await page.keyboard.press('Escape')
  await page.getByRole('menu').waitFor({ state: 'detached' })

  await tab('b.md').click({ button: 'right' })
  await page.getByRole('menu').waitFor()
  // A second right click closes the menu instead of opening another. Force skips Playwright's
  // check that nothing covers the tab.
  await tab('b.md').click({ button: 'right', force: true })
  await page.getByRole('menu').waitFor({ state: 'detached' })

  await tab('b.md').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '关闭右侧标签' }).click()
  await expect.poll(titles).toEqual(['a.py', 'b.md'])
  await page.getByRole('button', { name: '关闭 a.py' }).click()
  await expect.poll(titles).toEqual(['b.md'])
})

it('lists the tabs that do not fit, for as long as they do not', async () => {
  const { page, tab } = await openWithFiles([1, 2, 3, 4, 5, 6].map(n => `momentum_${n}.py`))
  const overflow = page.getByRole('button', { name: '显示全部工作台标签' })
  await overflow.click()
  await page.getByRole('option', { name: 'momentum_6.py' }).click()
  const rightEdge = async () => {
    const box = (await tab('momentum_6.py').boundingBox())!
    return box.x + box.width
  }
  // The chosen tab has to end up wholly to the left of the overflow button, not half hidden.
  // Polling leaves time for the strip to scroll.
  await expect.poll(rightEdge).toBeLessThan((await overflow.boundingBox())!.x)

  await page.getByRole('button', { name: '展开工作台' }).click()
  await overflow.waitFor({ state: 'detached' })
})

it('leaves a tab where it was clicked', async () => {
  const { page, tab } = await openWithFiles([1, 2, 3, 4, 5, 6, 7, 8, 9].map(n => `momentum_${n}.py`))
  await page.getByRole('button', { name: '展开工作台' }).click()
  // Hovering first scrolls the tab into view if needed, so the click itself has no reason to
  // scroll and any movement comes from the page.
  await tab('momentum_3.py').hover()
  const place = await tab('momentum_3.py').boundingBox()
  await tab('momentum_3.py').click()
  // Only time can show that it does not move.
  await page.waitForTimeout(300)
  expect(await tab('momentum_3.py').boundingBox()).toEqual(place)
})

it('remembers the width to which the navigation column was dragged', async () => {
  const { page } = await openWithFiles(['a.py'])
  const divider = page.getByRole('separator', { name: '调整工作区导航宽度' })
  const bar = (await divider.boundingBox())!
  await page.mouse.move(bar.x + 3, bar.y + 60)
  await page.mouse.down()
  // The pointer travels 60 pixels to the right. The width is read only after the reload, so 260
  // must have outlived the page.
  await page.mouse.move(bar.x + 63, bar.y + 60)
  await page.mouse.up()

  await page.reload()
  await expect.poll(() => divider.getAttribute('aria-valuenow')).toBe('260')
  await page.getByRole('button', { name: '收起工作区导航' }).click()
  await divider.waitFor({ state: 'detached' })
})
