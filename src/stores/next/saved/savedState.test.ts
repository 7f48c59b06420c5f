/*
 * Runs the workspace store against a fake gateway and fake platform storage to check what of a
 * user's work outlives a restart, a second browser tab, full storage and a sign-out. Cases change
 * the store through its own actions, have it written by persistWorkspace or by a clock they
 * advance, and then look at the stored record or at the store that restart returns. Browser tabs
 * are separate stores over one storage. Which of them reads or writes first is part of what a case
 * tests, so persistWorkspace calls cannot be moved freely.
 */
import { platform } from '@test/support/fakePlatform'
import { useNextRig } from '@test/support/nextStore'
import { createPinia } from 'pinia'
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { AppConfig } from '@/platform/config'
import { readStorage, writeStorage } from '@/platform/storage'
import { saveTypedWork } from '@/stores/auth/logoutHooks'
import { removeUserStorage } from '@/stores/userStorage'
import { useNextStore } from '..'
import { workspaceStorageKey } from './storageKey'
import type { WorkspaceRecord } from './types'

const { gateway, launch, start, restart } = useNextRig()

const stored = () => readStorage(workspaceStorageKey('1001', AppConfig.apiBaseUrl)!) as WorkspaceRecord | null

afterEach(() => void vi.useRealTimers())

describe('after a restart', () => {
  it('the session, its drafts, references and edited tabs are back', async () => {
    const sessionId = gateway.conversation.seedSession()
    const receipt = { requestId: 'mobile-1', path: 'a.py', action: 'copy', status: 'pending' } as const
    const before = await start()
    before.setDraft('新对话的草稿')
    await before.openSession(sessionId)
    before.setDraft('这个因子')
    before.assetReferences = [{ kind: 'factor', id: 'f1', title: '反转' }]
    before.openTab({ id: 'file:a.py', kind: 'file', title: 'a.py', path: 'a.py', etag: 'e1' })
    before.setTabDraft('file:a.py', 'x = 2')
    before.setWorkbenchOpen(true)
    before.rememberFileOperation(receipt)
    before.rememberFileOperation({ ...receipt, status: 'unknown' })

    const next = await restart()
    expect(next).toMatchObject({
      session: { id: sessionId },
      draft: '这个因子',
      assetReferences: [{ kind: 'factor', id: 'f1', title: '反转' }],
      workbenchOpen: true,
      activeTab: { draft: 'x = 2', dirty: true, etag: 'e1', needsValidation: true },
      operationReceipts: [{ ...receipt, status: 'unknown' }],
    })
    next.newSession()
    expect(next.draft).toBe('新对话的草稿')
  })

  it('a refused message that fills the record is in the composer too, with what was typed behind it', async () => {
    const text = '研'.repeat(200_000)
    const before = await start()
    before.setDraft(text)
    gateway.faults.answer('POST sessions/start', 400)
    await expect(before.send()).rejects.toThrow()
    // The draft starts with the refused message, so the same 200,000 characters stand in the
    // composer and in the pending submission at once.
    before.setDraft(`${text}\n还有`)
    before.persistWorkspace()

    const next = await restart()
    next.dismissSubmission()
    // Compared outside the matcher, so a failure prints false and not two texts of 200,000
    // characters.
    expect(next.draft === `${text}\n还有`).toBe(true)
  })

  it('without a network the saved session and its draft wait for the next start', async () => {
    const sessionId = gateway.conversation.seedSession()
    const before = await start()
    await before.openSession(sessionId)
    before.setDraft('会话里的草稿')
    before.persistWorkspace()

    const offline = launch()
    gateway.faults.refuseConnection('GET models')
    await expect(offline.initialize('1001')).rejects.toThrow()
    // No session is open but savedSessionId is set, so workspaceValuesOf files this text under the
    // new conversation and leaves the session's own draft alone.
    offline.setDraft('离线时写的')
    offline.persistWorkspace()

    const next = await restart()
    expect(next).toMatchObject({ session: { id: sessionId }, draft: '会话里的草稿', drafts: { new: '离线时写的' } })
  })
})

describe('the record', () => {
  /** A second browser tab of the same user. */
  async function openTab() {
    const other = useNextStore(createPinia())
    onTestFinished(other.dispose)
    await other.initialize('1001')
    return other
  }

  it('is written 300 ms after typing pauses, whatever else changes, and every 2 s while it goes on', async () => {
    const next = await start()
    vi.useFakeTimers()
    next.setDraft('一')
    vi.advanceTimersByTime(299)
    expect(stored()).toBeNull()
    vi.advanceTimersByTime(1)
    expect(stored()?.drafts.new).toBe('一')

    const seen = new Set<string | undefined>()
    // Each keystroke restarts the 300 ms wait, so at 200 ms apart only the 2,000 ms deadline can
    // fire. It counts from the first keystroke: ten steps of 200 ms write the tenth, and the
    // eleventh starts a new deadline that writes the twentieth.
    for (let keystroke = 1; keystroke <= 20; keystroke++) {
      next.setDraft(`第${keystroke}键`)
      vi.advanceTimersByTime(200)
      seen.add(stored()?.drafts.new)
    }
    expect([...seen]).toEqual(['一', '第10键', '第20键'])

    next.setDraft('最后一键')
    vi.advanceTimersByTime(200)
    // Changes other than typing leave the running timer alone: 200 ms plus the 100 below make the
    // 300 after the last keystroke.
    next.setWorkbenchOpen(true)
    next.openTab({ id: 'file:a.py', kind: 'file', title: 'a.py', path: 'a.py' })
    vi.advanceTimersByTime(100)
    expect(stored()?.drafts.new).toBe('最后一键')
  })

  it('keeps the draft that was edited last, however long ago its conversation was first used', async () => {
    const [oldest, ...others] = Array.from({ length: 52 }, () => gateway.conversation.seedSession())
    const next = await start()
    // The oldest session is edited first and once more at the end, which makes others[0] the one
    // edited longest ago and so the one to give way.
    for (const id of [oldest, ...others, oldest]) {
      await next.openSession(id)
      next.setDraft('草稿')
    }
    next.newSession()
    next.persistWorkspace()
    expect([oldest, others[0]].map(id => stored()?.drafts[id])).toEqual(['草稿', undefined])
  })

  it('keeps what another browser tab has typed, left unconfirmed or cleared', async () => {
    const [mine, theirs] = [gateway.conversation.seedSession(), gateway.conversation.seedSession()]
    const next = await start()
    next.setDraft('两边都见过')
    await next.openSession(mine)
    next.persistWorkspace()

    const other = await openTab()
    other.newSession()
    // Cleared in the other tab after both had the text. Its absence from the record has to count
    // as that tab's change, as this one has not touched the text since.
    other.setDraft('')
    await other.openSession(theirs)
    other.setDraft('那边的消息')
    other.addReferences({ assets: [{ kind: 'factor', id: 'f1' }] })
    gateway.faults.loseReply('POST sessions/:id/messages')
    await expect(other.send()).rejects.toThrow()

    // Two writes, since the second compares with the lastSaved that merging in the first left
    // behind; the other tab's entries must not look deleted here.
    for (const text of ['这边', '这边的草稿']) {
      next.setDraft(text)
      next.persistWorkspace()
    }
    expect(stored()?.drafts).toEqual({ [mine]: '这边的草稿', [theirs]: '那边的消息' })
    expect(stored()?.referenceDrafts[theirs].assets).toEqual([{ kind: 'factor', id: 'f1' }])
    expect(stored()?.pendingSubmissions[theirs].text).toBe('那边的消息')
  })

  it.each([
    ['first', 0],
    ['last', 1],
  ])('keeps the new message of one browser tab when another, which wrote %s, sends its own', async (_, place) => {
    const tabs = [await start(), await openTab()]
    tabs.forEach((tab, index) => {
      tab.setDraft(`消息${index}`)
      tab.persistWorkspace()
    })
    // The value of place is the index of the sender. The array is copied because reverse changes
    // the one it is called on.
    const [sender, waiting] = place === 0 ? tabs : [...tabs].reverse()
    // The lost reply is meant for the waiting tab, so that tab sends first and the sender's
    // message goes through after it.
    gateway.faults.loseReply('POST sessions/start')
    await expect(waiting.send()).rejects.toThrow()
    await sender.send()

    waiting.persistWorkspace()
    const next = await restart()
    next.newSession()
    expect([next.draft, next.pendingSubmission]).toMatchObject([waiting.draft, { text: waiting.draft }])
    await next.retrySubmission()
    next.newSession()
    expect([next.draft, next.pendingSubmission]).toEqual(['', null])
  })

  it('has the latest words when the tab is left, though a busy one that had not heard of them wrote others', async () => {
    const next = await start()
    next.setDraft('第一句')
    next.persistWorkspace()
    const before = stored()
    for (const text of ['第一句，第二句', '第一句，第二句。']) {
      next.setDraft(text)
      next.persistWorkspace()
    }
    // Stands for a busy tab that writes back the old record. Its text matches one of the earlier
    // values that noteSaved keeps, so it is taken as this tab's own former text and not as a newer
    // one from elsewhere.
    writeStorage(workspaceStorageKey('1001', AppConfig.apiBaseUrl)!, before)
    next.persistWorkspace()
    expect(stored()?.drafts.new).toBe('第一句，第二句。')
  })

  it('has the words of both when two browser tabs write in the same moment and the session runs out', async () => {
    const next = await start()
    next.setDraft('这边')
    next.persistWorkspace()
    // Written past the store, which therefore still takes its own text to be in the record when
    // saveTypedWork runs.
    writeStorage(workspaceStorageKey('1001', AppConfig.apiBaseUrl)!, { ...stored(), drafts: { new: '那边' } })
    saveTypedWork()
    // Either text may end up under a key of its own, so all stored values are searched and their
    // order does not matter.
    const texts = [...platform.storage.values()].map(value => (value as WorkspaceRecord).drafts?.new)
    expect(texts.filter(Boolean).sort()).toEqual(['这边', '那边'])
  })

  it('keeps the text of a browser tab that waits for its place while the storage is full', async () => {
    const [first, waiting] = [await start(), await openTab()]
    for (const [tab, text] of [
      [first, '先写的'],
      [waiting, '后写的'],
      [first, ''],
    ] as const) {
      tab.setDraft(text)
      tab.persistWorkspace()
    }
    // Refuses one write only, the one that would move the waiting text into the record.
    // writeRecord has to return there before it clears the copy kept aside, which is then the only
    // one.
    vi.mocked(uni.setStorageSync).mockImplementationOnce(() => {
      throw new Error('QuotaExceededError')
    })
    waiting.persistWorkspace()
    expect((await restart()).draft).toBe('后写的')
  })

  it('tells when the storage has no room for a message, until there is none', async () => {
    const next = await start()
    vi.mocked(uni.setStorageSync).mockImplementation(() => {
      throw new Error('QuotaExceededError')
    })
    // The flag is reset at each persistWorkspace. The refused write sets it again for the first
    // text, but an empty draft holds no message to lose, so the second result is false.
    const isFull = ['没有地方存', ''].map(text => {
      next.setDraft(text)
      next.persistWorkspace()
      return next.isRecordFull
    })
    expect(isFull).toEqual([true, false])
  })

  it('keeps the unsaved text of a file that another browser tab edits and saves', async () => {
    const file = { id: 'file:a.py', kind: 'file', title: 'a.py', path: 'a.py', draft: 'x', etag: 'e1' } as const
    const [failing, saving] = [await start(), await openTab()]
    for (const tab of [failing, saving]) {
      tab.openTab(file)
      tab.setTabDraft(file.id, tab === failing ? '没存上' : '存上了')
      tab.persistWorkspace()
    }
    saving.updateTab(file.id, { dirty: false, etag: 'e2' })
    saving.persistWorkspace()
    // The unsaved text keeps the etag it was typed against, e1, although the other tab has stored
    // e2 for the same file.
    expect((await restart()).tabs).toMatchObject([{ draft: '没存上', dirty: true, etag: 'e1' }])
  })

  it('keeps the unsaved files and the receipts of another browser tab, until that saves or closes them', async () => {
    const [theirs, mine] = [gateway.conversation.seedSession(), gateway.conversation.seedSession()]
    const next = await start()
    next.persistWorkspace()
    const other = await openTab()
    await other.openSession(theirs)
    for (const path of ['a.py', 'b.py']) {
      other.openTab({ id: `file:${path}`, kind: 'file', title: path, path, draft: 'x' })
      other.setTabDraft(`file:${path}`, '未保存')
    }
    const strategy = { id: 'strategy:s1', kind: 'strategy', resourceId: 's1', title: '双均线' } as const
    other.openTab({ ...strategy, dirty: true, settingsDraft: { title: '三均线' } })
    other.rememberFileOperation({ requestId: 'mobile-1', path: 'a.py', action: 'copy', status: 'unknown' })

    await next.openSession(mine)
    next.openTab({ id: 'file:a.py', kind: 'file', title: 'a.py', path: 'a.py', draft: 'x' })
    next.setDraft('这边的草稿')
    next.persistWorkspace()
    // The strategy tab is dirty with a settingsDraft and no draft, so it is not listed here and is
    // looked for separately.
    const unsaved = () => stored()!.tabs.flatMap(tab => (tab.dirty && tab.draft ? [tab.id] : []))
    expect(unsaved()).toEqual(['file:b.py', 'file:a.py'])
    expect(stored()?.tabs).toContainEqual(expect.objectContaining({ settingsDraft: { title: '三均线' } }))
    expect(stored()?.workbenches[theirs].tabIds).toEqual(['file:a.py', 'file:b.py', strategy.id])
    expect(stored()?.operationReceipts).toHaveLength(1)

    other.updateTab('file:a.py', { dirty: false })
    other.closeTab('file:b.py')
    // The other tab writes first; the second write, from a store that had merged in those files,
    // must not bring them back.
    for (const store of [other, next]) store.persistWorkspace()
    expect(unsaved()).toEqual([])
  })

  it('follows references and tab fields that a screen sets', async () => {
    const next = await start()
    next.openTab({ id: 'file:a.py', kind: 'file', title: 'a.py', path: 'a.py', draft: 'x', dirty: true })
    next.persistWorkspace()
    const [tab] = next.tabs
    vi.useFakeTimers()

    next.updateTab(tab.id, { draft: undefined, dirty: false, etag: 'e2' })
    vi.advanceTimersByTime(300)
    expect(tab.etag).toBe('e2')
    expect(stored()?.tabs).toEqual([
      { id: tab.id, kind: 'file', title: 'a.py', path: 'a.py', dirty: false, etag: 'e2' },
    ])

    next.addReferences({ workspace: [{ kind: 'file', path: 'a.py', name: '甲' }] })
    // The same path under another name adds nothing: the first name is expected to stay.
    next.addReferences({ workspace: [{ kind: 'file', path: 'a.py', name: '乙' }] })
    vi.advanceTimersByTime(300)
    expect(stored()?.referenceDrafts.new.workspace).toEqual([{ kind: 'file', path: 'a.py', name: '甲' }])
  })

  it('is removed at sign-out, and a write that was due does not bring it back', async () => {
    const next = await start()
    vi.useFakeTimers()
    next.persistWorkspace()
    // Leaves a write due in 300 ms, which would store the text again after the removal if it were
    // still allowed to run.
    next.setDraft('私密')
    expect(stored()).not.toBeNull()

    next.clearUserState()
    removeUserStorage('1001')
    vi.advanceTimersByTime(2_000)
    expect(stored()).toBeNull()
  })
})
