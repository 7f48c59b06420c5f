/** Browser tabs of one user share one record. Each writes only the work that it has changed itself. */
import { distinct } from '@/utils/lists'
import { hasOwn, ownValue } from '@/utils/values'
import { isSameData } from '../sameData'
import type { WorkspaceTab } from '../workbench/types'
import type { WorkspaceRecord } from './types'

type Work = Pick<
  WorkspaceRecord,
  'drafts' | 'referenceDrafts' | 'pendingSubmissions' | 'tabs' | 'workbenches' | 'operationReceipts'
>
type Table<T> = Record<string, T>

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

/** The tabs whose text or settings stand nowhere but here. */
function unsavedTabsOf({ tabs }: Work): Table<WorkspaceTab> {
  const unsaved = tabs.filter(tab => tab.dirty && (tab.draft !== undefined || tab.settingsDraft))
  return Object.fromEntries(unsaved.map(tab => [tab.id, tab]))
}

function receiptsOf({ operationReceipts }: Work) {
  return Object.fromEntries(operationReceipts.map(receipt => [receipt.requestId, receipt]))
}

function differ(a: Work, b: Work, partOf: (of: Work, key: string) => unknown) {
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

/** Which tabs are open is each browser tab's own affair. But no unsaved text goes with them, nor its place. */
function mergeTabs(own: Work, before: Work, stored: Work): Pick<Work, 'tabs' | 'workbenches'> {
  const [ownTexts, storedTexts] = [unsavedTabsOf(own), unsavedTabsOf(stored)]
  const isChanged = differ(own, before, unsavedWorkOf)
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
export function withStoredWork(own: Work, before: Work, stored: Work): Work {
  const isComposerChanged = differ(own, before, composerOf)
  const isSubmissionChanged = differ(own, before, submissionOf)
  const isReceiptChanged = differ(own, before, (work, key) => ownValue(receiptsOf(work), key))
  return {
    drafts: mergeTable(stored.drafts, own.drafts, isComposerChanged),
    referenceDrafts: mergeTable(stored.referenceDrafts, own.referenceDrafts, isComposerChanged),
    pendingSubmissions: mergeTable(stored.pendingSubmissions, own.pendingSubmissions, isSubmissionChanged),
    operationReceipts: Object.values(mergeTable(receiptsOf(stored), receiptsOf(own), isReceiptChanged)),
    ...mergeTabs(own, before, stored),
  }
}

export function isSameWork(a: Work, b: Work): boolean {
  const partsOf = (of: Work) => [
    [of.drafts, of.referenceDrafts, of.pendingSubmissions],
    [unsavedTabsOf(of), of.operationReceipts],
  ]
  return isSameData(partsOf(a), partsOf(b))
}
