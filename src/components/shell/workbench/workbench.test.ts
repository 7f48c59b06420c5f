/*
 * Drives the shell through a rig with a scripted gateway and checks which document and pane the
 * workbench shows, when it yields to a question, and how a batch of tabs closes. The tests act
 * through the store and the composables, and wait with `nextTick` or `until` where a watcher or
 * the gateway must answer first. The tab tests share a helper that stops at an open dialog, so
 * each can change the state before it answers.
 */
import { ask, started } from '@gateway/conversation/script'
import { until } from '@test/support/nextStore'
import { aFileTab, PHONE, useShellRig } from '@test/support/shell'
import { describe, expect, it, onTestFinished } from 'vitest'
import { nextTick } from 'vue'
import { registerDialogHost, resolveDialog, useDialogState } from '@/components/dialog/dialogs'

const rig = useShellRig()

it('opens on the files without a tab, on the current tab with one, and not at all for a new conversation', async () => {
  const { next, workbench } = await rig.open(PHONE)
  workbench.toggleWorkbench()
  expect([workbench.visibleKind, workbench.pane]).toEqual(['file', 'navigation'])

  // This one closes, so the toggle after `openTab` opens afresh and has a tab to select.
  workbench.toggleWorkbench()
  next.openTab({ id: 'factor:f1', kind: 'factor', title: '动量', resourceId: 'f1' })
  workbench.toggleWorkbench()
  expect([workbench.visibleKind, workbench.pane, workbench.selectedAssetIds.factor]).toEqual([
    'factor',
    'document',
    'f1',
  ])

  // Without a session id `openWorkbench` returns before it touches the store, and the chat page
  // itself is no document's section, hence the null.
  next.newSession()
  workbench.toggleWorkbench()
  expect([workbench.visibleKind, next.workbenchOpen]).toEqual([null, false])
})

it.each([
  ['directory', 'navigation'],
  ['file', 'document'],
] as const)('answers a reference to a %s with the %s pane', async (kind, pane) => {
  const { next, workbench } = await rig.open(PHONE)
  next.openTab(aFileTab('a.py'))
  await next.openReference({ kind, path: 'reports' })
  await nextTick()
  expect([workbench.isOverlay, workbench.pane]).toEqual([true, pane])
})

it('turns to the document when a run brings one forward', async () => {
  const { next, workbench } = await rig.open(PHONE)
  next.openTab(aFileTab('a.py'))
  // Puts the pane on navigation first, otherwise the turn to the document would prove nothing.
  workbench.showFileTree()
  next.workbenchFocusVersion += 1
  expect(workbench.pane).toBe('document')
})

it('gives way to a question, may be reopened, and gives way again on the return to the chat', async () => {
  const { next, workbench, sections, sessionId } = await rig.open()
  workbench.openWorkbench()
  // Scripted before the message goes out, because the script applies to the next run.
  rig.gateway.conversation.scriptNextRun([started(), ask()])
  rig.gateway.conversation.sendFromElsewhere(sessionId, '选股')
  await until(() => next.pendingUserInputKey && !workbench.isShown)
  // Giving way leaves no choice of the user behind: `open` is undefined, not false.
  expect(next.workbenches[sessionId].open).toBeUndefined()

  // The refresh meets the same unanswered question, which must not close what the user has
  // reopened.
  workbench.openWorkbench()
  await next.refreshSession(sessionId)
  await nextTick()
  expect(workbench.isShown).toBe(true)

  // The tick after each page lets watchers see the chat being left before it is entered again.
  for (const section of ['market', 'chat']) await sections.navigateToPage(section).then(() => nextTick())
  expect(workbench.isShown).toBe(false)
})

describe('closing tabs', () => {
  /** Closes a, b and c, and waits at the question about the unsaved b. */
  async function closeUpToQuestion() {
    const shell = await rig.open()
    onTestFinished(registerDialogHost())
    for (const tab of [aFileTab('a'), aFileTab('b', { dirty: true }), aFileTab('c')]) shell.next.openTab(tab)
    // `file:gone` matches no tab and is skipped, so the batch closes a and then stops at the
    // question about b.
    const closing = shell.tabs.closeWorkbenchTabs(['file:a', 'file:gone', 'file:b', 'file:c'])
    await until(() => useDialogState().value.visible)
    return { ...shell, closing, titles: () => shell.next.tabs.map(tab => tab.title) }
  }

  it.each([
    [false, ['b', 'c'], 'file:c'],
    [true, [], null],
  ])('goes on only while the user agrees (%s), one batch at a time', async (agrees, titles, currentId) => {
    const shell = await closeUpToQuestion()
    // Returns at once because `closingTabs` is still true; otherwise c would be missing from the
    // titles when the user refuses to close b.
    await shell.tabs.closeWorkbenchTabs(['file:c'])
    resolveDialog(agrees)
    await shell.closing
    expect([shell.titles(), shell.next.currentTabId, shell.tabs.closingTabs]).toEqual([titles, currentId, false])
  })

  it('asks about a tab that was edited during the question about another', async () => {
    const { next, closing, titles } = await closeUpToQuestion()
    // The batch looks up c only when its turn comes, so it sees this draft and asks a second time.
    next.setTabDraft('file:c', 'x = 1')
    resolveDialog(true)
    await until(() => useDialogState().value.visible)
    resolveDialog(false)
    await closing
    expect(titles()).toEqual(['c'])
  })

  it('closes nothing more once the conversation has changed', async () => {
    const { next, closing, titles } = await closeUpToQuestion()
    // The tabs are still there, but the store's generation has moved on, so the agreement given
    // afterwards closes neither b nor c.
    next.newSession()
    resolveDialog(true)
    await closing
    expect(titles()).toEqual(['b', 'c'])
  })
})
