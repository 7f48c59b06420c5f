/**
 * Browser tabs of one user share one record. Each writes only the work that it has changed itself, and none writes over
 * what another has stored there meanwhile: that work is kept aside until its place is free.
 */
import { distinct } from '@/utils/lists'
import { isSameData } from '@/utils/sameData'
import { hasOwn, ownValue } from '@/utils/values'
import type { WorkspaceTab } from '../workbench/types'
import type { WorkspaceRecord } from './types'

type Work = Pick<
  WorkspaceRecord,
  'drafts' | 'referenceDrafts' | 'pendingSubmissions' | 'tabs' | 'workbenches' | 'operationReceipts'
>
type Table<T> = Record<string, T>
type PartOf = (of: Work, key: string) => unknown

interface MergedWork {
  /** For the shared record. */
  work: Work
  /** The own work that found its place taken. */
  aside: Work
  /** The rest of it: what the next merge compares with. */
  placed: Work
}

export const NO_WORK: Work = {
  drafts: {},
  referenceDrafts: {},
  pendingSubmissions: {},
  tabs: [],
  workbenches: {},
  operationReceipts: [],
}

/** An empty draft and none at all are the same to the user. */
function composerOf({ drafts, referenceDrafts }: Work, key: string) {
  return [ownValue(drafts, key) ?? '', ownValue(referenceDrafts, key)]
}

function submissionOf({ pendingSubmissions }: Work, key: string) {
  return ownValue(pendingSubmissions, key)
}

function requestIdOf(work: Work, key: string) {
  return submissionOf(work, key)?.requestId
}

/** The tabs whose text or settings stand nowhere but here. */
function unsavedTabsOf({ tabs }: Work): Table<WorkspaceTab> {
  const unsaved = tabs.filter(tab => tab.dirty && (tab.draft !== undefined || tab.settingsDraft))
  return Object.fromEntries(unsaved.map(tab => [tab.id, tab]))
}

function receiptsOf({ operationReceipts }: Work) {
  return Object.fromEntries(operationReceipts.map(receipt => [receipt.requestId, receipt]))
}

function differ(a: Work, b: Work, partOf: PartOf) {
  return (key: string) => !isSameData(partOf(a, key), partOf(b, key))
}

/** The own entries come last, where the newest stand. */
function mergeTable<T>(stored: Table<T>, own: Table<T>, isChanged: (key: string) => boolean): Table<T> {
  return Object.fromEntries([
    ...Object.entries(stored).filter(([key]) => !isChanged(key)),
    ...Object.entries(own).filter(([key]) => isChanged(key)),
  ])
}

/** What is unsaved, and what it is based on. */
function unsavedWorkOf(work: Work, id: string) {
  const tab = ownValue(unsavedTabsOf(work), id)
  return tab && [tab.draft, tab.settingsDraft, tab.etag, tab.sourceRevision, tab.configRevision]
}

function unsavedTextOf(work: Work, id: string) {
  return unsavedWorkOf(work, id)?.slice(0, 2)
}

/** The conversations with a message that is on screen or has been written since `atStart`. */
export function messagesInWork(own: Work, shownKey: string, atStart: Work): string[] {
  const hasMessageOtherThan = (other: Work) => (key: string) =>
    [composerOf, submissionOf].some(partOf => differ(own, other, partOf)(key))
  return distinct([own.drafts, own.referenceDrafts, own.pendingSubmissions].flatMap(table => Object.keys(table)))
    .filter(hasMessageOtherThan(NO_WORK))
    .filter(key => key === shownKey || hasMessageOtherThan(atStart)(key))
}

/** The work at some keys. A conversation and a document's tab never have the same. */
export function workAt(work: Work, isWanted: (key: string) => boolean): Work {
  const entriesOf = <T>(table: Table<T>) => Object.fromEntries(Object.entries(table).filter(([key]) => isWanted(key)))
  return {
    ...work,
    drafts: entriesOf(work.drafts),
    referenceDrafts: entriesOf(work.referenceDrafts),
    pendingSubmissions: entriesOf(work.pendingSubmissions),
    tabs: work.tabs.filter(tab => isWanted(tab.id)),
  }
}

/** Which tabs are open is each browser tab's own affair. But no unsaved text goes with them, nor its place. */
function mergeTabs(own: Work, stored: Work, isChanged: (id: string) => boolean): Pick<Work, 'tabs' | 'workbenches'> {
  const [ownTexts, storedTexts] = [unsavedTabsOf(own), unsavedTabsOf(stored)]
  const unsaved = mergeTable(storedTexts, ownTexts, isChanged)

  const tabs = own.tabs.map(tab => {
    // Another browser tab has saved this text or given it up: the next start reads the document anew.
    const isSettled = hasOwn(ownTexts, tab.id) && !hasOwn(unsaved, tab.id)
    return isSettled
      ? { ...tab, draft: undefined, settingsDraft: undefined, dirty: undefined }
      : (ownValue(unsaved, tab.id) ?? tab)
  })
  const added = Object.values(unsaved).filter(({ id }) => !own.tabs.some(tab => tab.id === id))

  const workbenches = { ...own.workbenches }
  for (const [sessionId, workbench] of Object.entries(stored.workbenches)) {
    const keptIds = workbench.tabIds.filter(id => hasOwn(storedTexts, id) && !isChanged(id))
    const { tabIds, ...rest } = ownValue(workbenches, sessionId) ?? { ...workbench, tabIds: [] }
    if (keptIds.length > 0) workbenches[sessionId] = { ...rest, tabIds: distinct([...tabIds, ...keptIds]) }
  }
  return { tabs: [...added, ...tabs], workbenches }
}

/** `own` as far as it differs from `before`, which this tab held at its last write; the rest as it is stored. */
export function withStoredWork(own: Work, before: Work, stored: Work): MergedWork {
  const isChanged = (partOf: PartOf) => differ(own, before, partOf)
  // Another tab has stored something there that is neither this tab's last nor its present state. If it is the draft or the
  // unconfirmed message, both places of the conversation are taken: the two belong together.
  const isTaken = (key: string) =>
    [composerOf, requestIdOf, unsavedTextOf].some(partOf =>
      [NO_WORK, before, own].every(known => differ(stored, known, partOf)(key)),
    )
  const isWritten = (partOf: PartOf) => (key: string) => isChanged(partOf)(key) && !isTaken(key)
  const isAside = (key: string) =>
    isTaken(key) &&
    [before, NO_WORK].every(other =>
      [composerOf, submissionOf, unsavedWorkOf].some(partOf => differ(own, other, partOf)(key)),
    )

  const isReceiptChanged = isChanged((work, key) => ownValue(receiptsOf(work), key))
  const work = {
    drafts: mergeTable(stored.drafts, own.drafts, isWritten(composerOf)),
    referenceDrafts: mergeTable(stored.referenceDrafts, own.referenceDrafts, isWritten(composerOf)),
    pendingSubmissions: mergeTable(stored.pendingSubmissions, own.pendingSubmissions, isWritten(submissionOf)),
    operationReceipts: Object.values(mergeTable(receiptsOf(stored), receiptsOf(own), isReceiptChanged)),
    ...mergeTabs(own, stored, isWritten(unsavedWorkOf)),
  }
  return {
    work,
    aside: { ...workAt(own, isAside), operationReceipts: [] },
    placed: workAt(own, key => !isAside(key)),
  }
}

/**
 * A tab that is too busy to have heard of this one's latest words may store earlier ones again. They would stay, as this
 * tab writes only what has changed since `before`, its last write. So `before` gets the earlier words here, and the latest
 * count as a change. `replaced` holds the states before that write. A message that is gone has been sent, and stays away.
 */
export function withPutBackMessages(before: Work, replaced: Work[], stored: Work): Work {
  const isPutBack = (key: string) =>
    [before, stored].every(work => differ(work, NO_WORK, composerOf)(key)) &&
    replaced.some(work => !differ(work, stored, composerOf)(key))
  return {
    ...before,
    drafts: mergeTable(before.drafts, stored.drafts, isPutBack),
    referenceDrafts: mergeTable(before.referenceDrafts, stored.referenceDrafts, isPutBack),
  }
}

/** `before` without the work of this tab that is no longer in the record, so that it counts as a change. */
export function withoutOverwritten(before: Work, atStart: Work, stored: Work): Work {
  const isOverwritten = (key: string) =>
    [composerOf, submissionOf, unsavedTextOf].some(partOf =>
      [atStart, stored].every(other => differ(before, other, partOf)(key)),
    )
  return workAt(before, key => !isOverwritten(key))
}

export function isSameWork(a: Work, b: Work): boolean {
  const partsOf = (of: Work) => [
    [of.drafts, of.referenceDrafts, of.pendingSubmissions],
    [unsavedTabsOf(of), of.operationReceipts],
  ]
  return isSameData(partsOf(a), partsOf(b))
}
