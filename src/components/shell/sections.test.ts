/*
 * Tests how moves between sections interact with notifications, loading conversations, mounted or
 * late documents, the drawer and references. Each test drives a shell from the rig and compares
 * the store's page with the state of the workbench or the panels.
 */
import { aFileTab, PHONE, resizeWindow, useShellRig } from '@test/support/shell'
import { expect, it } from 'vitest'
import { nextTick } from 'vue'
import { ignore } from '@/utils/attempt'

const rig = useShellRig()

it('turns the notification dialog into the page on a narrow window, and returns to the section before', async () => {
  const { next, sections, isChatCovered } = rig.create()
  sections.openNotifications()
  // On a wide window the notifications lie over the chat: it counts as covered, but no navigation
  // has taken place.
  expect([next.currentPage, next.navigationGeneration, isChatCovered.value]).toEqual(['chat', 0, true])

  await sections.navigateToPage('market')
  await resizeWindow(PHONE)
  expect(next.currentPage).toBe('notifications')
  sections.closeNotifications()
  // The generation has gone from 0 to 3 through the move to the market, the turn into a page and
  // the return.
  expect([next.currentPage, next.navigationGeneration, sections.areNotificationsOpen]).toEqual(['market', 3, false])
})

it('leaves a user in a section that they press again while a conversation loads', async () => {
  const { next, sections, sessionId } = await rig.open()
  await sections.navigateToPage('trading')
  // Left pending on purpose, so that the second press on the section falls while the conversation
  // still loads.
  const opening = next.openSession(sessionId)
  await sections.navigateToPage('trading')
  await opening
  expect(next.currentPage).toBe('trading')
})

// A document that agrees gives way to its library and the selection is emptied. One that refuses
// keeps the user on the chat with "f1" still selected.
it.each([
  [true, 'factors', ''],
  [false, 'chat', 'f1'],
])('asks a mounted document before it shows its library (answer: %s)', async (answer, section, assetId) => {
  const { next, sections, panels, tabs, workbench } = await rig.open()
  workbench.openWorkbench()
  await tabs.openWorkbenchAsset('factor', { id: 'f1', title: '动量' })
  panels.documents.factor.value = {
    showLibrary: async () => answer,
    openParameters: async () => {},
    closeHostedSymbol: ignore,
  }

  await sections.navigateToPage('factors')
  expect([next.currentPage, workbench.selectedAssetIds.factor, workbench.libraryRequested.factor]).toEqual([
    section,
    assetId,
    answer,
  ])
})

// On the chat the asset "f1" is still wanted when its document arrives. Moving to the factor
// section asks for the library instead, so nothing may be opened afterwards.
it.each([
  ['chat', ['f1']],
  ['factors', []],
])('asks a document that loads late only for what is still wanted (on "%s")', async (section, assetIds) => {
  const { sections, panels, tabs } = await rig.open()
  const opened: string[] = []
  await tabs.openWorkbenchAsset('factor', { id: 'f1', title: '动量' })
  await sections.navigateToPage(section)
  // Filling the ref stands for the document's code having loaded.
  panels.documents.factor.value = {
    showLibrary: async () => true,
    openParameters: async id => void opened.push(id),
    closeHostedSymbol: ignore,
  }
  await nextTick()
  expect(opened).toEqual(assetIds)
})

it('never has the drawer and the workbench open together on a phone', async () => {
  const { next, frame, workbench, toggleDrawer } = await rig.open(PHONE)
  workbench.openWorkbench()
  toggleDrawer()
  expect([frame.drawerOpen, workbench.isShown]).toEqual([true, false])
  // Opens the workbench through the store, not the shell, so the drawer must also give way to a
  // change made there.
  next.setWorkbenchOpen(true)
  expect([frame.drawerOpen, workbench.isShown]).toEqual([false, true])
})

it('starts no new conversation while a message is on its way', async () => {
  const { next, startNewSession, sessionId } = await rig.open(PHONE)
  next.busy = true
  startNewSession()
  expect(next.session?.id).toBe(sessionId)
  next.busy = false
  startNewSession()
  expect(next.session).toBeNull()
})

it('references a file or an asset once, and brings the composer into view each time', async () => {
  const { next, references, workbench } = await rig.open()
  // The second round repeats the same references: the lists must not grow, but the chat must come
  // forward again.
  for (let round = 0; round < 2; round++) {
    workbench.openWorkbench()
    next.currentPage = 'files'
    references.referenceWorkbenchTab(aFileTab('a.py'))
    references.referenceLibraryItem('factor', { id: 'f1', title: '动量' })
    await nextTick()
    expect([next.currentPage, workbench.isShown]).toEqual(['chat', false])
  }
  expect(next.workspaceReferences).toEqual([{ kind: 'file', path: 'a.py', name: 'a.py' }])
  expect(next.assetReferences).toEqual([{ kind: 'factor', id: 'f1', title: '动量' }])
})
