import { AppConfig } from '@/platform/config'
import { isH5Platform } from '@/platform/probes'
import { readStorage, readTabStorage, writeStorage, writeTabStorage } from '@/platform/storage'
import { attempt, ignore } from '@/utils/attempt'
import { ownValue } from '@/utils/values'
import type { NextGetters } from '../getters'
import type { NextState } from '../state'
import { NEW_CONVERSATION } from '../types'
import { useAsideRecord } from './asideRecord'
import { useHeldWork } from './heldWork'
import {
  isSameWork,
  messagesInWork,
  NO_WORK,
  withoutOverwritten,
  withPutBackMessages,
  withStoredWork,
  workAt,
} from './otherBrowserTabs'
import { ownSessionKey, workspaceStorageKey } from './storageKey'
import { withSentWords } from './trimToFit'
import type { WorkspaceRecord } from './types'
import { buildWorkspaceRecord, parseWorkspaceRecord, type WorkspaceValues } from './workspaceRecord'

const QUIET_MS = 300
/** Someone who types steadily is never quiet, and has the most to lose. */
const LONGEST_WAIT_MS = 2_000
/** Several times what is written before a busy browser tab hears of it. */
const REMEMBERED_WRITES = 8

interface SavedStateDependencies {
  state: NextState
  getters: Pick<NextGetters, 'conversationKey'>
  normalizeResearchTabs(): void
  rememberComposerReferences(): void
  restoreComposerReferences(sessionId: string | null): void
  restoreComposer(sessionId: string | null): void
}

function workspaceValuesOf(state: NextState): WorkspaceValues {
  const { draft, drafts, savedSessionId, session } = state
  if (session || !savedSessionId) return { ...state, sessionId: session?.id }

  // The saved session could not be opened yet, say for want of a network. It stays the one to reopen,
  // and the text on screen is that of the new conversation.
  const others = Object.entries(drafts).filter(([key]) => key !== NEW_CONVERSATION)
  return {
    ...state,
    sessionId: savedSessionId,
    draft: ownValue(drafts, savedSessionId),
    drafts: Object.fromEntries([...others, [NEW_CONVERSATION, draft]]),
  }
}

/** Keeps the user's drafts, tabs and unconfirmed messages over a restart. Nothing here ever fails its caller. */
export function useSavedState(dependencies: SavedStateDependencies) {
  const { state, getters, normalizeResearchTabs, rememberComposerReferences, restoreComposerReferences } = dependencies
  let quietTimer: ReturnType<typeof setTimeout> | undefined
  let deadlineTimer: ReturnType<typeof setTimeout> | undefined
  /** What this browser tab has read from the record or written there last. Whatever differs from it has changed here. */
  let lastSaved = NO_WORK
  /** What it read at its start. Whatever differs from that was written in this tab. */
  let firstRead = NO_WORK
  /** The latest values of `lastSaved` before the present one. A busy tab may write one of them back into the record. */
  let replaced: (typeof NO_WORK)[] = []
  const asideRecord = useAsideRecord()
  const heldWork = useHeldWork()
  /** Until it is known what other browser tabs are writing, nothing may be written over it. */
  let isAskingTabs = false

  function storageKeyOf(userId: string): string | null {
    return workspaceStorageKey(userId, AppConfig.apiBaseUrl)
  }

  /** Reads the record of `state.userId`, once for each user. The session to reopen is left in `savedSessionId`. */
  function restoreWorkspace(): void {
    const { userId } = state
    if (state.restoredUserId === userId) return
    state.restoredUserId = userId

    const record = readRecord()
    const aside = readAsideRecord(record)
    const merged = record && aside && withStoredWork(record, NO_WORK, aside)
    lastSaved = firstRead = merged?.placed ?? record ?? NO_WORK
    replaced = []
    const whole = merged ? { ...record, ...merged.work } : (record ?? aside)
    if (!whole) return
    takeOver(whole)
    isAskingTabs = true
    leaveHeldMessages()
      .catch(ignore)
      .finally(() => (isAskingTabs = false))
  }

  /** Leaves out the messages that other browser tabs are writing. */
  async function leaveHeldMessages(): Promise<void> {
    const { userId, generation } = state
    const held = await heldWork.heldElsewhere(storageKeyOf(userId) ?? '')
    if (state.generation !== generation) return

    // The user may have typed here already. Then each tab has a text of its own.
    const shownKey = getters.conversationKey.value
    const textAt = (key: string) => (key === shownKey ? state.draft : ownValue(state.drafts, key)) ?? ''
    const left = held.filter(key => textAt(key) === (ownValue(lastSaved.drafts, key) ?? ''))
    for (const table of [state.drafts, state.referenceDrafts, state.pendingSubmissions]) {
      for (const key of left) delete table[key]
    }
    lastSaved = workAt(lastSaved, key => !held.includes(key))
    if (left.includes(shownKey)) dependencies.restoreComposer(state.session?.id ?? null)
    holdMessages()
  }

  function holdMessages(): void {
    const shownKey = state.savedSessionId ?? getters.conversationKey.value
    const key = storageKeyOf(state.userId)
    if (key) heldWork.hold(key, messagesInWork(lastSaved, shownKey, firstRead))
  }

  function parseRecord(value: unknown): WorkspaceRecord | null {
    return parseWorkspaceRecord(state.userId, AppConfig.apiBaseUrl, value)
  }

  function readRecord(): WorkspaceRecord | null {
    const key = storageKeyOf(state.userId)
    return key ? parseRecord(readStorage(key)) : null
  }

  function readAsideRecord(record: WorkspaceRecord | null): WorkspaceRecord | null {
    const key = storageKeyOf(state.userId)
    if (!key || !isH5Platform()) return null

    const fits = (value: unknown) => {
      const aside = parseRecord(value)
      return aside !== null && isSameWork(withStoredWork(aside, NO_WORK, record ?? NO_WORK).aside, NO_WORK)
    }
    return parseRecord(asideRecord.take(key, fits))
  }

  /** The record names that of the browser tab which wrote last, maybe while this one was being reloaded. */
  function sessionToReopen(record: WorkspaceRecord): string | null {
    const shownKey = readTabStorage(ownSessionKey(storageKeyOf(state.userId) ?? ''))
    if (!shownKey) return record.sessionId
    return shownKey === NEW_CONVERSATION ? null : shownKey
  }

  function takeOver(record: WorkspaceRecord): void {
    state.savedSessionId = sessionToReopen(record)
    state.tabs = record.tabs.map(tab => ({ ...tab, needsValidation: true }))
    state.currentTabId = record.currentTabId
    state.workbenches = record.workbenches
    state.suppressedTabs = record.suppressedTabs
    state.operationReceipts = record.operationReceipts
    normalizeResearchTabs()

    Object.assign(state, withSentWords(record))
    state.referenceDrafts = { ...record.referenceDrafts }
    state.draft = state.drafts[NEW_CONVERSATION] ?? ''
    restoreComposerReferences(null)
  }

  function cancelScheduledWrite(): void {
    clearTimeout(quietTimer)
    clearTimeout(deadlineTimer)
    quietTimer = undefined
    deadlineTimer = undefined
  }

  /** Only typing puts off a write that is due. What a run changes meanwhile must not keep the last word unsaved. */
  function scheduleWorkspacePersistence(change?: 'typing'): void {
    if (!storageKeyOf(state.userId)) return
    if (change === 'typing') {
      clearTimeout(quietTimer)
      quietTimer = undefined
      deadlineTimer ??= setTimeout(persistWorkspace, LONGEST_WAIT_MS)
    }
    quietTimer ??= setTimeout(persistWorkspace, QUIET_MS)
  }

  function buildRecord(values: WorkspaceValues): WorkspaceRecord | null {
    return buildWorkspaceRecord(state.userId, AppConfig.apiBaseUrl, values, () => (state.isRecordFull = true))
  }

  /** Whether there was room for it. A message that is lost without it counts as a loss, a mere change of tabs doesn't. */
  function writeIfRoom(key: string, record: WorkspaceRecord, own: WorkspaceRecord): boolean {
    if (writeStorage(key, record)) return true
    if (messagesInWork(own, '', lastSaved).length > 0) state.isRecordFull = true
    return false
  }

  function noteSaved(work: typeof NO_WORK): void {
    if (isH5Platform() && !isSameWork(work, lastSaved)) replaced = [...replaced, lastSaved].slice(-REMEMBERED_WRITES)
    lastSaved = work
  }

  /** Writes the record, with what other browser tabs have stored in it. */
  function writeRecord(key: string, own: WorkspaceRecord): void {
    const stored = isH5Platform() ? readRecord() : null
    if (stored) lastSaved = withPutBackMessages(lastSaved, replaced, stored)
    const isShared = stored !== null && !isSameWork(stored, lastSaved)
    if (!isShared) {
      if (!writeIfRoom(key, own, own)) return
      noteSaved(own)
      if (isH5Platform()) asideRecord.save(key, null)
      return
    }

    const { work, aside, placed } = withStoredWork(own, lastSaved, stored)
    const draft = ownValue(work.drafts, own.sessionId ?? NEW_CONVERSATION)
    const record = buildRecord({ ...own, ...work, draft })
    // What was kept aside may have its place in the record now: without room for that, it stays where it is.
    if (!writeIfRoom(key, record ?? own, own)) return
    noteSaved(placed)
    asideRecord.save(key, isSameWork(aside, NO_WORK) ? null : { ...own, ...aside })
  }

  /** A record that cannot be made to fit is not written, and the previous one stays. */
  function persistWorkspace(): void {
    cancelScheduledWrite()
    const key = storageKeyOf(state.userId)
    if (!key) return
    if (isAskingTabs) return scheduleWorkspacePersistence()

    attempt(() => {
      rememberComposerReferences()
      state.isRecordFull = false
      const record = buildRecord(workspaceValuesOf(state))
      if (record) {
        writeTabStorage(ownSessionKey(key), record.sessionId ?? NEW_CONVERSATION)
        writeRecord(key, record)
      }
      holdMessages()
    })
  }

  /** The last write for this user: what another browser tab has written over in the same moment is written again. */
  function persistBeforeLeaving(): void {
    const stored = isH5Platform() ? readRecord() : null
    if (stored) lastSaved = withoutOverwritten(lastSaved, firstRead, stored)
    persistWorkspace()
  }

  function dispose(): void {
    cancelScheduledWrite()
    heldWork.hold('', [])
  }

  return {
    restoreWorkspace,
    scheduleWorkspacePersistence,
    persistWorkspace,
    persistBeforeLeaving,
    /** Must run before the user changes: a scheduled write is always that of the user who is held. */
    dispose,
  }
}
