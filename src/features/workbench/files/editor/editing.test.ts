// @vitest-environment jsdom
import { answerDialog, useFilePanelRig } from '@test/support/filePanel'
import { until } from '@test/support/nextStore'
import { aFileTab } from '@test/support/shell'
import { expect, it } from 'vitest'
import { useDialogState } from '@/components/dialog/dialogs'
import type { WorkspaceSaveRequest } from '@/services/api/records/workspaceFiles'
import { comeBack } from '@test/support/pageHooks'

const READ = 'GET workspace/files/content'
const SAVE = 'PUT workspace/files/content'

const { gateway, open } = useFilePanelRig()
const saves = () => gateway.requests(SAVE).map(request => request.body as WorkspaceSaveRequest)

async function openEditor() {
  const panel = await open({ 'a.py': 'one', 'b.py': 'other' })
  const tab = await panel.openFile('a.py')
  return { ...panel, tab, type: (text: string) => panel.file.edit(tab.id, text) }
}

it('saves after a pause in the typing, and again what was typed meanwhile', async () => {
  const { file, tab, type, textOf } = await openEditor()
  expect([tab.draft, file.statusText, gateway.requests(READ).length]).toEqual(['one', '已保存', 1])

  // 'tw' is not sent, because typing 'two' restarts the delay. 'three' comes while the save of
  // 'two' is held. When the reply arrives the draft differs from what was sent, so the tab stays
  // dirty, the status turns pending and the delay starts again, which gives the second save.
  const held = gateway.faults.hold(SAVE)
  type('tw')
  type('two')
  await held.arrived
  type('three')
  held.release()
  await until(() => file.statusText === '有新的修改等待保存')
  await until(() => file.statusText === '已自动保存')
  expect([saves().map(save => save.content), textOf('a.py'), tab.dirty]).toEqual([['two', 'three'], 'three', false])
})

it('repeats a save whose reply was lost under its id, and not before the user says so', async () => {
  const { file, actions, type } = await openEditor()
  // The write lands but the saver learns of no outcome, so it shows an error and keeps the
  // request. Typing 'two' again starts no timer, since an error halts autosave.
  gateway.faults.loseReply(SAVE)
  type('two')
  await file.save()
  type('two')
  expect(file.saveState.status).toBe('error')

  await file.save()
  expect(actions.notice).toBe('已保存到工作区')
  // Exactly two requests, equal in every field: with base etag and content unchanged, the saver
  // sends the kept request again, `request_id` included, instead of building a new one.
  expect(saves()).toEqual([saves()[0], saves()[0]])
})

it('recognises its own lost save in what a poll reads', async () => {
  const { file, type, textOf } = await openEditor()
  gateway.faults.loseReply(SAVE)
  type('two')
  await file.save()
  // The error has halted autosave, so 'three' waits. The poll then reads 'two', which matches the
  // kept request: the draft is rebased on that version's etag, still counts as dirty, and is saved
  // after the delay.
  type('three')
  await comeBack()
  await until(() => file.statusText === '原保存已确认，有新的修改等待保存')
  await until(() => textOf('a.py') === 'three')
})

it('drops a poll’s read that a save has overtaken, and reads again next time', async () => {
  const { file, tree, tab, type, disk } = await openEditor()
  // The held reply carries 'one', from before the save. Once saved, the draft is clean, so merging
  // this reply would put 'one' back. The saver drops it because a save has ended since the read
  // began.
  const held = gateway.faults.hold(READ)
  await comeBack()
  await held.arrived
  type('two')
  await file.save()
  held.release()
  await tree.refresh()
  expect([tab.draft, file.statusText]).toEqual(['two', '已自动保存'])

  disk.write('a.py', 'agent')
  await comeBack()
  await until(() => tab.draft === 'agent' && file.statusText === '已同步磁盘内容')
})

it.each([
  ['overwrite', 'mine', '已自动保存'],
  ['reload', 'agent', '已重新加载服务端内容'],
] as const)('halts on a conflict until the user chooses to %s', async (choice, text, status) => {
  const { file, actions, tab, type, disk, textOf } = await openEditor()
  disk.write('a.py', 'agent')
  type('mine')
  await file.save()
  // The first save is refused, and its failure handling reads the remote text. This second one
  // sends nothing: in a conflict `save` throws at once, with the message expected below.
  await file.save()
  expect(actions.error).toBe('文件版本冲突，请先查看服务端内容或重新加载')
  expect([file.saveState.remote?.content, textOf('a.py'), tab.draft]).toEqual(['agent', 'agent', 'mine'])

  await (choice === 'reload' ? file.reload(false) : file.overwrite())
  expect([textOf('a.py'), tab.draft, file.statusText]).toEqual([text, text, status])
})

it('keeps what is typed during a reload', async () => {
  const { file, tab, type } = await openEditor()
  type('two')
  const held = gateway.faults.hold(READ)
  const reloading = file.reload()
  await answerDialog('重新加载文件', true)
  await held.arrived
  // The reload set out to give up 'two'. The draft is no longer that text, so the reply becomes
  // the remote side of a conflict instead of replacing what was typed.
  type('three')
  held.release()
  await reloading
  expect([tab.draft, file.saveState.status]).toEqual(['three', 'conflict'])
})

it('takes back the question of a reload when the agent opens another file', async () => {
  const { next, file, tab, type } = await openEditor()
  type('mine')
  const reloading = file.reload()
  // The question is tied to the current tab's id, so this change has to close the dialog and
  // settle `reloading` without a yes.
  next.openTab({ id: 'file:b.py', kind: 'file', path: 'b.py', title: 'b.py' })
  expect(useDialogState().value.visible).toBe(false)
  await reloading
  expect(tab.draft).toBe('mine')
})

it('forgets a conflict when the shell closes its tab', async () => {
  const { next, file, type, disk, openFile } = await openEditor()
  disk.write('a.py', 'agent')
  type('mine')
  await file.save()
  next.closeTab('file:a.py')
  await openFile('a.py')
  expect(file.saveState).toEqual({ status: 'idle' })
})

it('loads a tab that was chosen while the panel was busy', async () => {
  const { next, tree, view } = await openEditor()
  // The refresh keeps the panel busy, and content is loaded only while it is not. The wish for
  // content must outlast that, since nobody chooses the tab again after the release.
  const held = gateway.faults.hold('GET workspace/tree')
  void tree.refresh()
  await held.arrived
  next.openTab(aFileTab('b.py'))
  held.release()
  await until(() => view.currentTab?.draft === 'other')
})

it('opens a file that another conversation produced among the tabs of this one', async () => {
  const { next, openFile } = await open({ 'a.py': 'one' })
  await next.openSession(gateway.conversation.seedSession())
  next.openTab(aFileTab('a.py', { sourceSessionId: 'other' }), false)
  await openFile('a.py')
  expect(next.workspaceTabs).toMatchObject([{ id: 'file:a.py', sourceSessionId: 'other' }])
})

it.each([
  ['restored', { etag: 'older', needsValidation: true }],
  ['announced without a version', {}],
])('neither saves by itself nor overwrites the file with a draft that was %s', async (_, fields) => {
  const { next, file, actions, idle, textOf } = await open({ 'a.py': 'agent' })
  next.openTab(aFileTab('a.py', { draft: 'mine', dirty: true, ...fields }))
  await idle()
  expect([actions.notice, file.saveState.status]).toEqual([expect.stringContaining('服务端文件已变化'), 'idle'])
  // The two drafts reach the conflict by different ways. With etag 'older', loading has cleared
  // `needsValidation`, so the write goes out and is refused. Without an etag the tab stays
  // unvalidated, so the saver reads the file first and finds another version.
  await file.save()
  expect([file.saveState.status, textOf('a.py')]).toEqual(['conflict', 'agent'])
})

it('does not lend unsaved edits the version of a later announcement', async () => {
  const { next, file, disk, idle, textOf } = await open({ 'a.py': 'one' })
  next.openTab(aFileTab('a.py', { draft: 'mine', dirty: true }))
  await idle()
  // If the tab took this etag while keeping 'mine', the save would pass as based on 'agent' and
  // wipe that text out.
  next.openTab(aFileTab('a.py', { draft: 'agent', dirty: false, etag: disk.write('a.py', 'agent') }))
  await file.save()
  expect([file.saveState.status, textOf('a.py')]).toEqual(['conflict', 'agent'])
})

it('shows at once the version that a run announces for the open file', async () => {
  const { next, tab, disk } = await openEditor()
  disk.write('a.py', 'agent')
  next.openTab(aFileTab('a.py', { needsValidation: true }))
  await until(() => tab.draft === 'agent')
})

it('ignores edits to an official skill, and takes no malformed reply for an empty file', async () => {
  const { file, actions, openFile } = await open({ 'a.py': 'one' })
  const skill = await openFile('Skills/MirtSkills/选股/SKILL.md')
  file.edit(skill.id, 'mine')
  expect([file.isReadOnly, skill.dirty]).toEqual([true, false])

  // The reply lacks its content. Taken as an empty text, it would become a draft that a later save
  // could write over the real file.
  gateway.faults.answer(READ, 200, { path: 'a.py', etag: 'e' })
  expect((await openFile('a.py')).draft).toBeUndefined()
  expect(actions.error).toContain('格式有误')
})
