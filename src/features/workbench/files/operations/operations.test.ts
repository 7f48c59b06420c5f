// @vitest-environment jsdom
import { answerDialog, useFilePanelRig } from '@test/support/filePanel'
import { until } from '@test/support/nextStore'
import { expect, it } from 'vitest'
import type { WorkspaceOperationRequest } from '@/services/api/records/workspaceFiles'
import { duplicatePath, isValidNewName, numberedPath } from './names'

const OPERATE = 'POST workspace/operations'

const { gateway, open } = useFilePanelRig()
/**
 * The bodies of the operations sent so far, read anew at each call.
 */
const sent = () => gateway.requests(OPERATE).map(request => request.body as WorkspaceOperationRequest)

// "report 副本.csv" and "data (2).json" are taken, so those names move on to their second turn. The
// dot of ".env" stands first and starts no extension, and "data.tar.gz" is split at its last dot.
it.each([
  [duplicatePath, 'report.csv', 'a/report 副本 2.csv'],
  [duplicatePath, '.env', 'a/.env 副本'],
  [numberedPath, 'data.tar.gz', 'a/data.tar (2).gz'],
  [numberedPath, 'data.json', 'a/data (3).json'],
])('finds a free name (%#)', (pathFor, name, path) => {
  expect(pathFor('a', name, new Set(['a/report 副本.csv', 'a/data (2).json']))).toBe(path)
})

it('refuses names that are empty, lead elsewhere or cannot be seen', () => {
  // A leading dot is allowed, so ".env" alone passes.
  expect(['', '.', '..', 'a/b', 'a\\b', 'a\tb', 'a\u007f', '.env'].filter(isValidNewName)).toEqual(['.env'])
})

it('pastes a copy beside its source, refuses that for a cut, and keeps both on a collision', async () => {
  const { operations, queue, actions, entry, listed, textOf } = await open({ 'a.txt': 'new', 'x/a.txt': 'old' })
  operations.take('copy', entry('a.txt'))
  await operations.paste('')
  expect([listed().includes('a 副本.txt'), actions.notice]).toEqual([true, '操作完成：1 项，跳过 0 项。'])

  // The refused paste leaves the cut in the clipboard, which is why the next paste into "x" needs
  // no new cut.
  operations.take('relocate', entry('a.txt'))
  await operations.paste('')
  expect(actions.error).toBe('剪切项目已经位于当前目录')
  await operations.paste('x')
  // "x/a.txt" exists already, so the move halts until the user decides; keepBoth then uses the
  // first numbered name.
  expect(queue.canKeepBoth).toBe(true)
  await queue.keepBoth()
  expect([textOf('a.txt'), textOf('x/a.txt'), textOf('x/a (2).txt')]).toEqual([undefined, 'old', 'new'])
  // The move under the new name is another operation and needs an id of its own, or the gateway
  // would take it for the refused one.
  expect(new Set(sent().map(request => request.request_id)).size).toBe(sent().length)
  // A finished move empties the clipboard, since its source path is gone.
  expect(operations.clipboard).toBeNull()
})

it.each([false, true])('takes an unsaved draft along with its folder (reply lost: %s)', async isReplyLost => {
  const { operations, queue, file, entry, openFile, textOf } = await open({ 'x/a.py': 'one' })
  const tab = await openFile('x/a.py')
  file.edit(tab.id, 'two')
  if (isReplyLost) gateway.faults.loseReply(OPERATE)
  const renaming = operations.rename(entry('x'))
  await answerDialog('重命名', true, 'y')
  await answerDialog('处理未保存修改', true)
  await renaming
  // With the reply lost, the panel learns of the move by asking for its status.
  if (isReplyLost) await queue.query()

  // The tab's id follows its path, and the single request shows that asking did not send the move
  // again.
  expect([tab.id, sent().length]).toEqual(['file:y/a.py', 1])
  await until(() => textOf('y/a.py') === 'two')
})

it('takes it along too when only the receipt tells that the folder was moved', async () => {
  const panel = await open({ 'x/a.py': '' })
  const { next, operations, queue, receipts, actions, file, entry, openFile, textOf } = panel
  const tab = await openFile('x/a.py')
  file.edit(tab.id, 'two')
  gateway.faults.loseReply(OPERATE)
  const renaming = operations.rename(entry('x'))
  await answerDialog('重命名', true, 'y')
  await answerDialog('处理未保存修改', true)
  await renaming
  // Drops the halted batch, so that the receipt is the one thing left that knows of the move.
  queue.cancelRemaining()
  const [{ requestId }] = receipts.unfinished

  // A second tab with unsaved text now holds the path that the first tab should move to. The first
  // must stay where it is, or one of the two drafts would be lost.
  file.edit((await openFile('y/a.py')).id, 'other')
  await receipts.query(requestId)
  expect([actions.error, tab.path]).toEqual([expect.stringContaining('目标位置存在未保存文件'), 'x/a.py'])

  // With the place free, asking again moves the tab and settles the same receipt.
  next.closeTab('file:y/a.py')
  await receipts.query(requestId)
  expect([receipts.unfinished, tab.id]).toEqual([[], 'file:y/a.py'])
  await until(() => textOf('y/a.py') === 'two')
})

// An answer of null means no later edit and so no question, false keeps the edited tab, and true
// discards it. The last number is how many tabs stay open.
it.each([
  ['the receipt', null, 0],
  ['the receipt', false, 1],
  ['the halted batch', null, 0],
  ['the halted batch', false, 1],
  ['the halted batch', true, 0],
])('closes a deleted file when %s tells of it, and asks first about later edits (%s)', async (place, answer, left) => {
  const { next, operations, queue, receipts, file, entry, openFile } = await open({ 'a.py': 'one' })
  const tab = await openFile('a.py')
  gateway.faults.loseReply(OPERATE)
  const deleting = operations.remove(entry('a.py'))
  await answerDialog('永久删除', true)
  await deleting
  // The edit comes after the delete was sent, so the questions asked beforehand could not cover
  // it.
  if (answer !== null) file.edit(tab.id, 'two')
  if (place === 'the receipt') queue.cancelRemaining()
  const querying = place === 'the receipt' ? receipts.query(receipts.unfinished[0].requestId) : queue.query()
  if (answer !== null) await answerDialog('放弃未保存修改', answer)
  await querying
  expect(next.tabs.map(({ draft }) => draft)).toEqual(left ? ['two'] : [])
})

it('drops no open file for one that was renamed to its place', async () => {
  const { next, operations, queue, actions, file, entry, openFile } = await open({ 'a.py': 'one' })
  await openFile('a.py')
  gateway.faults.loseReply(OPERATE)
  const renaming = operations.rename(entry('a.py'))
  await answerDialog('重命名', true, 'b.py')
  await renaming
  // The rename did reach the disk, so "b.py" can be opened and edited before the panel has learned
  // of it.
  file.edit((await openFile('b.py')).id, 'typed')
  await queue.query()
  // Both tabs survive: the old one with "one" and the new one with its unsaved "typed".
  expect([actions.error, next.tabs.map(({ draft }) => draft)]).toEqual([
    expect.stringContaining('目标位置存在未保存文件'),
    ['one', 'typed'],
  ])
})

it('waits for the save in flight, and writes the receipt before it sends', async () => {
  const { next, operations, file, entry, openFile, textOf } = await open({ 'a.py': 'one' })
  const tab = await openFile('a.py')
  // Holds the save before it acts, so the rename is confirmed while "two" is not yet on the disk.
  const save = gateway.faults.holdBeforeActing('PUT workspace/files/content')
  const move = gateway.faults.hold(OPERATE)
  file.edit(tab.id, 'two')
  await save.arrived
  const renaming = operations.rename(entry('a.py'))
  await answerDialog('重命名', true, 'b.py')
  await answerDialog('处理未保存修改', true)
  // No receipt may exist yet: the rename is still waiting for the save.
  await until(() => file.saveState.status === 'saving' && next.operationReceipts.length === 0)
  setTimeout(save.release, 50)
  await move.arrived
  // The reply to the move is still held, so this receipt was written without knowing the outcome.
  expect(next.operationReceipts).toMatchObject([{ path: 'a.py', status: 'pending' }])
  move.release()
  await renaming
  // Had the move overtaken the save, "b.py" would hold "one".
  expect([textOf('b.py'), tab.dirty]).toEqual(['two', false])
})

// The count applies twice: to the tabs still open and to the entries left under "x".
it.each([
  [true, 'completed', 0],
  [false, 'skipped', 1],
])('asks again before it deletes a folder with contents (%s)', async (isConfirmed, status, leftCount) => {
  const { next, operations, entry, openFile, disk } = await open({ 'x/a.py': '' })
  await openFile('x/a.py')
  const deleting = operations.remove(entry('x'))
  await answerDialog('永久删除', true)
  // This question comes on top of the first confirmation, and its text gives the number of entries
  // inside.
  expect(await answerDialog('确认删除目录内容', isConfirmed)).toBe('目录包含 1 个项目，确认永久删除？')
  await deleting
  expect(next.operationReceipts).toMatchObject([{ status }])
  expect([next.tabs.length, disk.walk('x').length]).toEqual([leftCount, leftCount])
})

it('sends an unfinished operation again under its id, but never from a receipt', async () => {
  const { operations, queue, receipts, actions, entry, textOf } = await open({ 'a.txt': 'one' }, { hosted: true })
  // The copy stops halfway, so the query finds it unfinished and sends it again.
  gateway.workspace.interruptNextCopy()
  operations.take('copy', entry('a.txt'))
  await operations.paste('data')
  await queue.query()
  // The two bodies are equal, id included, so the gateway can carry on with the same copy.
  expect([textOf('data/a.txt'), sent(), queue.items]).toEqual(['one', [sent()[0], sent()[0]], []])

  // The gateway's answer leaves the outcome open. From the receipt the panel merely asks, so the
  // count rises from 2 to 3 for the paste itself and no further.
  gateway.faults.answer(OPERATE, 502)
  await operations.paste('uploads')
  queue.cancelRemaining()
  await receipts.query(receipts.unfinished[0].requestId)
  expect([actions.notice, sent().length]).toEqual(['服务端状态：unknown；仅查询，未自动重发操作', 3])
})

it('resumes a copy that was left unfinished', async () => {
  const { operations, tree, entry, disk } = await open()
  await tree.openDirectory('研究')
  await operations.resumeCopy(entry('研究/日志 副本'))
  // The same entry is listed as complete afterwards, with all 250 entries of the folder on the
  // disk.
  expect([entry('研究/日志 副本').incomplete, disk.walk('研究/日志 副本').length]).toEqual([false, 250])
})

it('creates once although the reply was lost, and takes another name after a refusal', async () => {
  const { create, actions, listed, disk } = await open()
  // Written behind the panel's back, so the tree does not list the name and the refusal comes from
  // the gateway.
  disk.write('taken.py', 'agent')
  create.begin(false, '')
  create.type('taken.py')
  await create.submit()
  expect(create.form).toMatchObject({ request: null, error: expect.stringContaining('已存在') })

  gateway.faults.loseReply(OPERATE)
  // The refusal released the request, so the name can change; the spaces around it are trimmed.
  create.type(' new.py ')
  await create.submit()
  // The failed status query settles nothing. The form keeps its request, and the next submit asks
  // again.
  gateway.faults.answer('GET workspace/operations/:id', 429)
  await create.submit()
  await create.submit()
  // Two requests in all: one for "taken.py" and one for "new.py", although submit ran three times
  // for the latter.
  expect([create.form, actions.notice, sent().length]).toEqual([null, '已新建文件', 2])
  expect(listed()).toContain('new.py')
})

it('keeps the request of a create whose repetition was put off', async () => {
  const { create } = await open()
  create.begin(false, '')
  create.type('new.py')
  gateway.faults.refuseConnection(OPERATE)
  gateway.faults.answer(OPERATE, 429)
  // The first try gets no connection and the second is put off with 429; the third succeeds under
  // the same id.
  for (let attempt = 0; attempt < 3; attempt++) await create.submit()
  expect([create.form, new Set(sent().map(request => request.request_id)).size]).toEqual([null, 1])
})

it('downloads no file whose edits could not be saved', async () => {
  const { operations, file, actions, entry, openFile, disk } = await open({ 'x/a.py': 'one' })
  file.edit((await openFile('x/a.py')).id, 'two')
  // The file changes on the disk after it was opened, so saving the draft fails.
  disk.write('x/a.py', 'agent')
  await operations.download(entry('x'))
  // No ticket was requested, so the download stopped before it began.
  expect([actions.error, gateway.requests('POST mobile/download-ticket')]).toEqual(['文件已在别处被修改', []])
})
