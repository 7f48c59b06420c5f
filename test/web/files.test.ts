/*
 * Drives the file panel against a workspace whose disk the tests can also read and write directly.
 * A test either edits in the panel and waits for the result on disk, or writes to the disk as the
 * agent would and waits for the panel to follow. openFiles starts the app and returns the disk
 * with helpers bound to the panel. Conflicts, refusals and lost answers are made through the
 * gateway's faults, which must be set before the action they are meant for.
 */
import { readFile } from 'node:fs/promises'
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'

const SECTION = `${MAIN_ROUTE}?section=files`

/**
 * The options are spread last, so a test can replace the route or the viewport. The contents are
 * written to the disk once the app is open.
 */
async function openFiles(options: WebOptions, contents: Record<string, string> = {}) {
  const app = await openWeb({ route: SECTION, signedIn: true, viewport: 'desktop', ...options })
  const { page, gateway } = app
  const disk = gateway.workspace.filesOf(1001)
  const panel = page.getByLabel('通用工作台')
  const button = (name: string) => panel.getByRole('button', { name, exact: true })

  Object.entries(contents).forEach(([path, content]) => disk.write(path, content))
  // The list may have been read before the contents were written, so it is read again. A test with
  // a route of its own starts without the panel and has no such button.
  if (!options.route) await button('刷新文件列表').click()

  async function choose(entryName: string, item: string) {
    await button(`文件操作 ${entryName}`).click()
    await page.getByRole('menuitem', { name: item, exact: true }).click()
  }

  async function append(text: string) {
    await panel.getByRole('textbox', { name: '代码编辑' }).click()
    // The click puts the caret wherever it hits, so the caret is sent to the end of the file
    // before typing.
    await page.keyboard.press('Control+End')
    await page.keyboard.type(text)
  }

  // Returns the poll itself, so the caller picks the matcher and has to await it. A file that does
  // not exist reads as undefined.
  const onDisk = (path: string) => expect.poll(() => disk.read(path)?.toString(), { timeout: 20_000 })
  return { ...app, disk, panel, button, choose, append, onDisk }
}

/** The panel looks for changes at once when the user comes back to the browser tab. */
async function comeBack(page: Page) {
  for (const state of ['hidden', 'visible']) {
    await page.evaluate(value => {
      // The document inherits visibilityState as a getter without a setter, so an own property is
      // laid over it. It is configurable because the second round defines it again.
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, state)
  }
}

it('opens beside the chat the file that a run writes, saves edits, and lets the user settle a conflict', async () => {
  const { page, gateway, panel, disk, button, append, onDisk } = await openFiles({ route: MAIN_ROUTE })
  // The browser lists each script it has fetched, which tells whether the panel's code was loaded
  // before there was a file to show.
  const hasPanelCode = () =>
    page.evaluate(() => performance.getEntriesByType('resource').some(file => file.name.includes('NextFiles')))
  gateway.conversation.pause()
  await page.getByRole('textbox', { name: '消息内容', exact: true }).fill('写一个脚本')
  await page.keyboard.press('Enter')
  await expect.poll(() => gateway.conversation.effects().length, { timeout: 20_000 }).toBeGreaterThan(0)
  // Moves the paused run on to its text and no further, so the check below comes before the file
  // is written.
  gateway.conversation.stepUntil('text_delta')
  await page.getByText('我写一段').waitFor()
  expect(await hasPanelCode()).toBe(false)

  gateway.conversation.resume()
  await panel.getByText('momentum_rank').first().waitFor()
  await page.getByText('脚本已保存到').waitFor()
  expect(await hasPanelCode()).toBe(true)
  const path = await panel.locator('.file-bar .truncate').innerText()
  await append('# mine')
  // [^] matches line breaks too, and $ without the m flag is the end of the file, so the edit has
  // to stand last.
  await onDisk(path).toMatch(/momentum_rank[^]*# mine$/)

  // The save of the first edit has to be over, or the hold below would catch that one.
  await panel.getByText(/已自动保存|已同步磁盘内容/).waitFor()
  // Makes the conflict certain: the save has left the browser but not yet acted when the agent's
  // text reaches the disk, so on its release it meets a file that has changed.
  const save = gateway.faults.holdBeforeActing('PUT workspace/files/content')
  await page.keyboard.type(' too')
  await save.arrived
  disk.write(path, '# agent')
  save.release()
  await panel.getByRole('region', { name: '文件版本冲突' }).getByText('# agent').waitFor()
  expect(await accessibilityViolations(page, '.files')).toEqual([])
  await button('用草稿覆盖').click()
  await onDisk(path).toMatch(/# mine too$/)
})

it('keeps the caret, and what is read, in its place when the agent changes the open file', async () => {
  const lines = Array.from({ length: 300 }, (_, index) => `line ${index + 1}`)
  const { page, panel, disk, button, onDisk } = await openFiles({}, { 'a.log': lines.join('\n') })
  const row = (line: number) => panel.locator('.code-row', { hasText: `line ${line}` })
  const top = async () => Math.round((await row(110).boundingBox())!.y)
  await button('a.log').click()
  // Further rows are drawn as they come near.
  for (const line of [60, 115]) await row(line).scrollIntoViewIfNeeded()
  const box = (await row(110).boundingBox())!
  await page.mouse.click(box.x + 300, box.y + 10)
  await page.keyboard.type('!')
  await onDisk('a.log').toContain('line 110!')
  // Measured after the typing, so that scrolling caused by it is not taken for a jump.
  const topBefore = await top()

  async function change(changed: string) {
    disk.write('a.log', changed)
    await comeBack(page)
    await expect
      .poll(() => panel.getByRole('textbox', { name: '代码编辑' }).inputValue(), { timeout: 20_000 })
      .toBe(changed)
    await expect.poll(top).toBe(topBefore)
  }

  // Both texts are built before the loop begins, so they start from the same content. The first
  // puts two lines above it, and the second leaves one there and adds one at the end, so a line
  // above is also taken away.
  for (const changed of [`# agent\n# agent\n${disk.read('a.log')}`, `# agent\n${disk.read('a.log')}\nline 301`]) {
    await change(changed)
  }
  // Typed without another click, so it lands behind the exclamation mark only if the caret has
  // moved with its line.
  await page.keyboard.type('?')
  await onDisk('a.log').toContain('line 110!?\n')

  // Takes the focus out of the editor, so the next change comes while the caret is not in use.
  // After Tab it must still be in its place.
  await page.keyboard.press('Shift+Tab')
  await change(`# agent\n${disk.read('a.log')}`)
  await page.keyboard.press('Tab')
  await page.keyboard.type('+')
  await onDisk('a.log').toContain('line 110!?+\n')
})

it('keeps unsaved text over a reload on a phone, and the file’s line ends', async () => {
  const { page, panel, gateway, button, append, onDisk } = await openFiles(
    { viewport: 'phone', touch: true },
    { 'a.txt': '一\r\n' },
  )
  await button('a.txt').tap()
  await panel.getByText('已保存', { exact: true }).waitFor()
  // The refusal keeps the text off the disk, so after the reload it can only come from what the
  // browser kept.
  gateway.faults.answer('PUT workspace/files/content', 503, { message: '磁盘繁忙' })
  await append('二\n')
  await panel.getByText('磁盘繁忙').waitFor()

  await page.reload()
  await button('保存修改').tap()
  // The break typed after 二 is saved as \r\n, like the one already in the file.
  await onDisk('a.txt').toBe('一\r\n二\r\n')
  await button('返回文件列表').tap()
  await button('AGENTS.md').tap()
  await panel.getByRole('article').getByText('工作区说明').waitFor()
  expect(await accessibilityViolations(page, '.files')).toEqual([])
})

it('closes file after file as fast as the next one moves under the mouse', async () => {
  const { page, panel, button } = await openFiles({}, { '1.csv': '', '2.csv': '', '3.csv': '' })
  const closeButtons = panel.getByRole('button', { name: '关闭文件' })
  for (const count of [1, 2, 3]) {
    await button(`${count}.csv`).first().click()
    await expect.poll(() => closeButtons.count()).toBe(count)
  }
  // Measured once, with three files open. Each click goes to this same point, so the next button
  // must have moved there by then.
  const { x, y } = (await closeButtons.first().boundingBox())!
  for (const left of [2, 1, 0]) {
    await page.mouse.click(x + 5, y + 5)
    await expect.poll(() => closeButtons.count(), { interval: 20 }).toBe(left)
  }
})

it('opens a folder by a double click too', async () => {
  const { button } = await openFiles({})
  await button('data').dblclick()
  // If each click of the two toggled the folder, it would be closed again and this button would be
  // missing.
  await button('收起 data').waitFor()
})

it('creates, copies, renames, downloads and deletes, by mouse and by keys', async () => {
  const { page, panel, gateway, button, choose, append, onDisk } = await openFiles({})
  await choose('data', '新建文件')
  // The name is typed to whatever has the focus, so the field must have it first.
  await panel.locator('input[aria-label="新建文件名称"]:focus').waitFor()
  await page.keyboard.type('a.py\n')
  await button('a.py').click()
  await append('x = 1')
  // The wait begins before the click, or the event could pass unheard.
  const download = page.waitForEvent('download')
  await choose('a.py', '下载')
  expect(await readFile(await (await download).path(), 'utf8')).toBe('x = 1')

  await panel.locator('[aria-label="刷新文件列表"]:enabled').waitFor()
  await button('a.py').first().press('Control+c')
  await page.keyboard.press('Control+v')
  // The original is in data, and the copy lands at the top of the workspace, hence the bare path.
  await onDisk('a.py').toBe('x = 1')

  await panel.getByText('操作完成').waitFor()
  await button('收起 data').click()
  // The rename gets no answer, so the panel has to ask for the outcome through 查询 / 恢复操作. The open
  // file must then appear under its new path.
  gateway.faults.loseReply('POST workspace/operations')
  await button('data').press('Shift+F10')
  await page.getByRole('menu', { name: '工作区文件操作' }).getByText('重命名').click()
  await page.getByRole('dialog').locator('textarea:focus').fill('资料')
  await page.getByRole('button', { name: '确定' }).click()
  await button('查询 / 恢复操作').click()
  await panel.getByText('资料/a.py', { exact: true }).waitFor()

  await button('资料').press('Enter')
  await button('industry_daily.csv').press('Delete')
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  // The empty panel shows that the tab went together with its file.
  await panel.getByText('从工作区打开一个文件').waitFor()
  await onDisk('资料/a.py').toBeUndefined()
})

it('shows a table as it is in the file, and draws only the rows near the view of a long tree', async () => {
  const { page, panel, button } = await openFiles({}, { 't.csv': 'max_drawdown,side,side\n12.3,buy,sell\n' })
  await button('t.csv').click()
  await panel.getByText('记录 1–1 / 1').waitFor()
  // Two columns share a name and one has an underscore, and both must come through unchanged.
  // Splitting at white space lists the cells in reading order.
  expect((await panel.getByLabel('文件预览').innerText()).split(/\s+/).filter(Boolean)).toEqual([
    'max_drawdown',
    'side',
    'side',
    '12.3',
    'buy',
    'sell',
  ])

  await button('研究').click()
  await button('日志').click()
  // Each round scrolls to the last entry loaded so far and then asks for more.
  for (const last of ['day-100.log', 'day-200.log']) {
    await expect
      .poll(
        async () => {
          // The wheel acts on what lies under the pointer, so the pointer is put over the list
          // first.
          await panel.getByRole('group', { name: '文件列表' }).hover()
          await page.mouse.wheel(0, 4000)
          return button(last).isVisible()
        },
        { timeout: 20_000 },
      )
      .toBe(true)
    // With a hundred entries loaded, and then two hundred, fewer than 90 rows in the document mean
    // that those far from the view are left out.
    expect(await panel.locator('.tree-row').count()).toBeLessThan(90)
    await button('加载更多 日志').click()
  }
  expect(await accessibilityViolations(page, '.files')).toEqual([])
})
