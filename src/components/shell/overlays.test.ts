/*
 * Tests what lies over the main screen: the hosted menu, the hosted symbol drawer and the way a
 * back press works through them. Each test builds a shell through the rig, mostly with the
 * workbench open on a strategy, and puts stub panels into the shell's refs. The stubs record their
 * calls, so a test can compare both the state left behind and who was told about it.
 */
import { usePlatform } from '@test/support/fakePlatform'
import { aFileTab, PHONE, resizeWindow, useShellRig, WIDE } from '@test/support/shell'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { nextTick } from 'vue'
import {
  confirmDialog,
  hideProgressDialog,
  registerDialogHost,
  showProgressDialog,
  useDialogState,
} from '@/components/dialog/dialogs'
import {
  calendarPopupState,
  selectPopupState,
  type CalendarPopupRequest,
  type SelectPopupRequest,
} from '@/components/popups/popupSlots'
import { ignore } from '@/utils/attempt'

const rig = useShellRig()

const aMenu = (id: string) => ({ id, items: [{ key: 'open', label: '打开' }] })
/**
 * Answers false to a back press, so that a stubbed owner passes it on unless a test says
 * otherwise.
 */
const anOwner = () => ({ closeHostedMenu: vi.fn(), selectHostedMenu: vi.fn(), consumeBack: vi.fn(() => false) })
/**
 * The spaces around the symbol are deliberate: the drawer is expected to hold it trimmed, as
 * "510300".
 */
const SYMBOL = { ownerId: 's1', workspaceUserId: '1001', page: 'chat', runId: 'r1', sourceKey: 'k', symbol: ' 510300 ' }

/** The workbench is open on a strategy, and its panels note what they are told. */
async function openOnStrategy(width = WIDE) {
  // The stubs go in before the asset is opened, so that the shell finds a mounted strategy
  // document instead of waiting for one to load.
  const shell = await rig.open(width)
  const files = anOwner()
  const closeHostedSymbol = vi.fn()
  shell.panels.files.value = files
  shell.panels.documents.strategy.value = {
    closeHostedSymbol,
    openParameters: async () => {},
    showLibrary: async () => true,
  }
  await shell.tabs.openWorkbenchAsset('strategy', { id: 's1', title: '轮动' })
  shell.workbench.openWorkbench()
  await nextTick()
  return { ...shell, files, closeHostedSymbol }
}

describe('the hosted menu', () => {
  it('tells an owner whose menu gives way, but not one that replaces or closes its own', async () => {
    const { menu, files } = await openOnStrategy()
    const list = anOwner()
    menu.hostMenuRequest('files', aMenu('f'))
    // Takes the place of the files' menu, whose owner is told once with "f". The second call comes
    // from the same owner with the same id, and so tells nobody.
    menu.sessionMenuHost.open(aMenu('s'), list)
    menu.sessionMenuHost.open(aMenu('s'), list)
    // Three closes that must miss: the files no longer own the menu, "other" is not the open id,
    // and "f" has already given way.
    menu.hostMenuRequest('files', null)
    menu.sessionMenuHost.close('other')
    menu.dismissHostedMenu('f')
    expect([menu.request?.id, menu.isSessionMenu, files.closeHostedMenu.mock.calls]).toEqual(['s', true, [['f']]])

    // A choice for a menu that has gone is dropped. The one for "s" reaches its owner, and the
    // menu stays open until that owner closes it.
    menu.forwardMenuChoice('f', 'open')
    menu.forwardMenuChoice('s', 'open')
    expect([list.selectHostedMenu.mock.calls, menu.request?.id]).toEqual([[['s', 'open']], 's'])
    // An owner that closes its own menu is not called back, hence the empty list of calls.
    menu.sessionMenuHost.close('s')
    expect([menu.request, list.closeHostedMenu.mock.calls]).toEqual([null, []])
  })

  it.each(['section', 'session', 'window', 'workbench'] as const)('closes with a change of the %s', async what => {
    const { menu, files, next, sections, workbench } = await openOnStrategy()
    menu.hostMenuRequest('files', aMenu('f'))
    // Held as functions, so that only the change named by the current case runs.
    const changes = {
      section: () => sections.navigateToPage('market'),
      session: next.newSession,
      window: () => resizeWindow(PHONE),
      workbench: workbench.closeWorkbench,
    }
    await changes[what]()
    await nextTick()
    expect([menu.request, files.closeHostedMenu.mock.calls]).toEqual([null, [['f']]])
  })

  it('ignores a panel that is out of sight', async () => {
    const { menu } = await rig.open()
    // The factor panel is not in view after a plain open, so its request leaves no menu behind.
    menu.hostMenuRequest('factor', aMenu('f'))
    expect(menu.request).toBeNull()
  })
})

describe('the hosted symbol drawer', () => {
  it('refuses what is not of the user, the section and the document in view', async () => {
    const { symbol, workbench } = await openOnStrategy()
    // Each entry spoils one field of an otherwise acceptable request: another user, another
    // section, a blank symbol, no run, no owner.
    for (const fields of [
      { workspaceUserId: '1002' },
      { page: 'strategies' },
      { symbol: ' ' },
      { runId: '' },
      { ownerId: '' },
    ]) {
      symbol.acceptHostedSymbol({ ...SYMBOL, ...fields })
    }
    // With the workbench closed no document is in view, so even the unspoilt request is refused.
    workbench.closeWorkbench()
    symbol.acceptHostedSymbol(SYMBOL)
    expect(symbol.request).toBeNull()
  })

  it("outlasts the close of another run's drawer, but not a change of tab", async () => {
    const { symbol, next, closeHostedSymbol } = await openOnStrategy()
    symbol.acceptHostedSymbol(SYMBOL)
    // Only the run differs, which is enough for the dismissal to miss.
    symbol.dismissHostedSymbol({ ...SYMBOL, runId: 'r2' })
    expect(symbol.request?.symbol).toBe('510300')

    next.openTab(aFileTab('a.py'))
    await nextTick()
    // The document is told with the stored request, so the symbol arrives trimmed.
    expect([symbol.request, closeHostedSymbol.mock.calls]).toEqual([null, [[{ ...SYMBOL, symbol: '510300' }]]])
  })
})

describe('the back press', () => {
  it('closes one thing at a time, the topmost first', async () => {
    // A wide web window keeps its workbench on a back press, so the last layers would not close
    // there.
    usePlatform('android')
    const { menu, symbol, sections, workbench, panels, files, handleBack } = await openOnStrategy()
    // Registering the host returns the function that undoes it, which runs when the test ends.
    onTestFinished(registerDialogHost())
    const closable = () => {
      // The assignment yields false and is negated: the first call closes the panel and returns
      // true, a later one finds it closed and returns false.
      const panel = { isOpen: true, consumeBack: () => panel.isOpen && !(panel.isOpen = false) }
      return panel
    }
    const [fileMenu, sandbox] = [closable(), closable()]
    panels.files.value = { ...files, consumeBack: fileMenu.consumeBack }
    panels.sandbox.value = sandbox
    sections.openNotifications()
    calendarPopupState.value = { id: 'calendar', dismissed: ignore } as CalendarPopupRequest
    selectPopupState.value = { id: 'select', dismissed: ignore } as SelectPopupRequest
    // Kept unawaited, because the promise settles only when a back press cancels the dialog.
    const answer = confirmDialog({ title: '删除' })
    symbol.acceptHostedSymbol(SYMBOL)
    menu.hostMenuRequest('files', aMenu('f'))

    // Lists the layers from topmost to lowest; this order is the very thing under test.
    const layers = () =>
      [
        menu.request,
        symbol.request,
        useDialogState().value.visible,
        selectPopupState.value,
        calendarPopupState.value,
        sections.areNotificationsOpen,
        fileMenu.isOpen,
        sandbox.isOpen,
        workbench.pane === 'document',
        workbench.isShown,
      ].map(Boolean)

    // In round 3, for example, the first three layers must be closed and all later ones still
    // open. Each press must therefore close exactly the next layer and report that it was used.
    for (const closed of layers().keys()) {
      expect(layers()).toEqual(layers().map((_, index) => index >= closed))
      expect(handleBack()).toBe(true)
    }
    // With nothing left to close the press is not used, and the cancelled dialog has answered
    // false.
    expect([handleBack(), await answer]).toEqual([false, false])
  })

  it('is swallowed by a dialog that cannot be cancelled', () => {
    const { handleBack } = rig.create()
    onTestFinished(registerDialogHost())
    // Neither dialog may close, yet the press counts as used, or it would act on what lies
    // beneath.
    showProgressDialog()
    expect([handleBack(), useDialogState().value.visible]).toEqual([true, true])
    hideProgressDialog()
    void confirmDialog({ title: '更新', cancellable: false })
    expect([handleBack(), useDialogState().value.visible]).toEqual([true, true])
  })

  it('leaves the workbench of a wide web window alone', async () => {
    const { handleBack, workbench } = await openOnStrategy()
    expect([handleBack(), workbench.isShown]).toEqual([false, true])
  })

  it.each([
    ['files', true],
    ['market', false],
  ])('reaches a menu of the file panel on the section %s: %s', async (section, isUsed) => {
    const { handleBack, sections, files } = await openOnStrategy()
    // The panel claims the press in both cases, so the result depends on the section alone.
    files.consumeBack.mockReturnValue(true)
    await sections.navigateToPage(section)
    expect(handleBack()).toBe(isUsed)
  })
})
