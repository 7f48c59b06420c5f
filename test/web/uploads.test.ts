/*
 * Follows files from the chooser into the user's workspace and on to the message that refers to
 * them. openChat adds two views of a file: chip finds its button in the composer once it is
 * attached, and stored reads the bytes that the gateway holds. The tests lose replies or hold
 * requests at a chosen moment, act on the page meanwhile, and compare both sides. A held request
 * must have arrived before the page is touched, or the test would act too early.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { userOf } from '@test/support/webUser'

/**
 * The same text names the request for the faults and for the record of requests, so both must use
 * this spelling.
 */
const PUT = 'PUT workspace/uploads/:id/content'
/**
 * The default is evaluated for each call, so two files differ in content but share the size of
 * 3000 bytes. The tests of the size limit and of a wrongly chosen file depend on that size.
 */
const aFile = (name: string, buffer = randomBytes(3000)) => ({ name, mimeType: 'text/csv', buffer })

async function openChat(options: WebOptions = {}) {
  const app = await openWeb({ route: MAIN_ROUTE, signedIn: true, ...options })
  const { button, pick } = userOf(app.page)
  const chip = (name: string) => app.page.getByRole('button', { name: new RegExp(`^移除.*${name}`) })
  const stored = (name: string) => app.gateway.workspace.filesOf(1001).read(`uploads/${name}`)
  return { ...app, button, pick, chip, stored, field: app.page.locator('textarea').last() }
}

it('attaches files byte for byte and once each, through lost replies, and sends them with the message', async () => {
  const { page, gateway, button, pick, chip, stored, field } = await openChat({ viewport: 'phone' })
  const files = [aFile('持仓.csv'), aFile('成交.csv'), aFile('空白.csv', Buffer.alloc(0))]
  // The gateway does its work but the page does not hear of it, once for creating an upload and
  // once for its content.
  gateway.faults.loseReply('POST workspace/uploads')
  gateway.faults.loseReply(PUT)
  await field.fill('看看这些文件')
  // Closed without a word, as older browsers do: the button must still work.
  await Promise.all([page.waitForEvent('filechooser'), button('添加文件').click()])
  await pick('添加文件', files)

  await chip('空白.csv').waitFor()
  // The last file is done, yet the message has to wait for the first, whose outcome is still
  // unknown.
  expect(await button('发送').isDisabled()).toBe(true)
  await button('检查 持仓.csv 上传状态').click()
  await button('重试 持仓.csv').waitFor()
  expect(await accessibilityViolations(page, '.uploads')).toEqual([])
  await button('重试 持仓.csv').click()
  await chip('持仓.csv').waitFor()
  expect(files.map(file => stored(file.name))).toEqual(files.map(file => file.buffer))
  // Three records and three transfers for three files: the lost replies caused neither a second
  // record nor a second sending of the bytes.
  expect([gateway.workspace.uploads(1001).length, gateway.requests(PUT).length]).toEqual([3, 3])

  await button('发送').click()
  // 持仓 was picked first but comes last, since it was attached only after the retry.
  const references = ['成交', '空白', '持仓'].map(name => ({ kind: 'file', path: `uploads/${name}.csv` }))
  await expect
    .poll(() => gateway.requests('POST sessions/start').map(request => request.body))
    .toMatchObject([{ workspace_references: references }])
})

it('opens the chooser in the press itself, and holds the message back until the limits allow the file', async () => {
  const { gateway, button, pick, chip, field } = await openChat()
  await field.fill('看看这个文件')
  const held = gateway.faults.hold('GET workspace/uploads/limits')
  await pick('添加文件', [aFile('a.csv')])
  await held.arrived
  await expect.poll(() => button('发送').isDisabled()).toBe(true)
  held.release()
  await chip('a.csv').waitFor()
  // A trial click checks that the button can be pressed without sending the message.
  await button('发送').click({ trial: true })

  // One byte below the size of the file, so it is refused before a record is made, and the count
  // stays at 1.
  gateway.workspace.setUploadLimits({ max_file_bytes: 2999 })
  await pick('添加文件', [aFile('b.csv')])
  await button('关闭上传提示').waitFor()
  expect(gateway.workspace.uploads(1001).length).toBe(1)
})

it('goes on after a reload: takes what arrived, asks again for the rest, and lets go of a lost record', async () => {
  const { page, gateway, button, pick, chip, stored } = await openChat()
  const files = [aFile('a.csv'), aFile('b.csv'), aFile('c.csv')]
  // The content of a.csv reaches the gateway and only the reply is held back. That is why this
  // file is complete after the reload, while the other two have to be picked again.
  const held = gateway.faults.hold(PUT)
  await pick('添加文件', files)
  await held.arrived
  await page.getByRole('progressbar', { name: '正在上传 a.csv' }).waitFor()
  await page.reload()

  await expect.poll(() => page.getByText('文件尚未上传，请重试或重新选择。').count(), { timeout: 30_000 }).toBe(2)
  // It is offered instead when it was found while the conversation was still loading.
  await chip('a.csv').or(button('添加这些文件的引用')).waitFor()
  // This is c.csv, which has the right size but the wrong name for b.csv.
  await pick('重新选择 b.csv', [files[2]])
  await page.getByRole('alert').getByText('请重新选择同名、同大小的原文件').waitFor()
  await pick('重新选择 b.csv', [files[1]])
  await chip('b.csv').waitFor()
  expect([stored('a.csv'), stored('b.csv')]).toEqual([files[0].buffer, files[1].buffer])
  expect(gateway.workspace.uploads(1001).map(record => record.status)).toEqual(['ready', 'ready', 'pending'])

  // The third record belongs to c.csv. Cancelling must come to an end even though the gateway no
  // longer knows it, or the message would stay blocked.
  gateway.workspace.forgetUpload('upload-3')
  await button('取消上传 c.csv').click()
  await page.getByText('已取消', { exact: true }).waitFor()
  await button('发送').click({ trial: true })
})

it('leaves a file to the browser tab that uploads it, until that has been closed', async () => {
  const { page, context, gateway, pick } = await openChat()
  // Held before the gateway acts, so the file is unfinished for as long as the first tab lives.
  const held = gateway.faults.holdBeforeActing(PUT)
  await pick('添加文件', [aFile('a.csv')])
  await held.arrived

  // A page of the same context shares the site's storage, so the second tab could find the record
  // of the upload.
  const other = await context.newPage()
  await other.goto(page.url())
  await other.locator('textarea').last().fill('不等它')
  await userOf(other).button('发送').click({ trial: true })
  expect(await other.getByText('a.csv').count()).toBe(0)

  // A reload is not a closing: the first tab takes its file up again, and the other must still
  // leave it alone.
  await page.reload()
  await page.getByText('a.csv').first().waitFor()
  expect(await other.getByText('a.csv').count()).toBe(0)
  await page.close()
  await other.getByText('a.csv').first().waitFor({ timeout: 30_000 })
})

it('gives a finished upload to the conversation in which it was picked', async () => {
  const { page, gateway, button, pick, chip } = await openChat()
  await button('今日盘面').click()
  await button('今日盘面').and(page.locator('[aria-current]')).waitFor()
  const held = gateway.faults.hold(PUT)
  await pick('添加文件', [aFile('a.csv')])
  await held.arrived
  await button('资产配置思路').click()
  await button('取消上传 a.csv').waitFor({ state: 'detached' })
  // The wait begins before the release, since the response could otherwise pass unnoticed.
  const answered = page.waitForResponse(/\/content$/)
  held.release()
  await answered

  await button('今日盘面').click()
  // Either form will do: the file is attached or its reference is offered, but only in the
  // conversation where it was picked.
  await chip('a.csv').or(button('添加这些文件的引用')).waitFor()
  await button('资产配置思路').click()
  await chip('a.csv').or(button('添加这些文件的引用')).waitFor({ state: 'detached' })
})

it('cancels a file that is being sent, and goes on with the next', async () => {
  const { gateway, button, pick, chip } = await openChat()
  const held = gateway.faults.holdBeforeActing(PUT)
  await pick('添加文件', [aFile('a.csv'), aFile('b.csv')])
  await held.arrived
  await button('取消上传 a.csv').click()
  // The held request of a.csv is not released, so b.csv can get through only if cancelling frees
  // the queue.
  await chip('b.csv').waitFor()
  await button('重新选择 a.csv').waitFor()
  expect(gateway.workspace.uploads(1001).map(record => record.status)).toEqual(['cancelled', 'ready'])
})

it('takes typing while 50 MiB are on their way', async () => {
  const { pick, chip, stored, field } = await openChat()
  const folder = mkdtempSync(join(tmpdir(), 'mirt-upload-'))
  // Registered before the large file is written, so the folder goes even if the test fails.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const bytes = randomBytes(50 * 1024 * 1024)
  writeFileSync(join(folder, 'ticks.bin'), bytes)

  await pick('添加文件', join(folder, 'ticks.bin'))
  // Single key presses would show a blocked page by lost or misplaced letters, which filling the
  // field at once would hide.
  await field.pressSequentially('typed meanwhile')
  await chip('ticks.bin').waitFor()
  expect(await field.inputValue()).toBe('typed meanwhile')
  // Comparing to a boolean keeps a failure from printing 50 MiB; a missing file gives undefined
  // and fails as well.
  expect(stored('ticks.bin')?.equals(bytes)).toBe(true)
})
