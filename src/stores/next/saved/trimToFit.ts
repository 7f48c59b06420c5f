import { cutText } from '@/utils/text'
import { utf8Length } from '@/utils/utf8'
import { ownValue } from '@/utils/values'
import { RECORD_BYTE_LIMIT, STORED_DRAFT_LENGTH } from '../limits'
import type { WorkspaceTab } from '../workbench/types'
import type { WorkspaceRecord } from './types'

export function serializedByteLength(value: unknown): number {
  return utf8Length(JSON.stringify(value))
}

/** Removes one thing from the record and returns it. */
type Sacrifice = () => unknown

function takeEntry(table: object, key: string): object {
  const entry = { [key]: Reflect.get(table, key) }
  Reflect.deleteProperty(table, key)
  return entry
}

/** The gateway has this text too. An agent's unsaved draft it may not have. */
function holdsRereadableText(tab: WorkspaceTab): boolean {
  return tab.draft !== undefined && !tab.dirty && !tab.isDraft
}

/** What is stored twice, or can be had again. */
function sparesOf(record: WorkspaceRecord): Sacrifice[] {
  return [
    ...record.tabs.filter(holdsRereadableText).map(tab => () => takeEntry(tab, 'draft')),
    ...Object.keys(record.pendingSubmissions).map(key => () => takeSentWords(record, key)),
  ]
}

/** A draft that begins with the unconfirmed message is stored without it. */
function takeSentWords({ drafts, pendingSubmissions }: WorkspaceRecord, key: string): string {
  const submission = pendingSubmissions[key]
  const draft = (ownValue(drafts, key) ?? '').trimStart()
  if (!submission.text || submission.beginsDraft || !draft.startsWith(submission.text)) return ''
  submission.beginsDraft = true
  drafts[key] = draft.slice(submission.text.length)
  return submission.text
}

/** Brings back what `trimToFit` has left out of the drafts. */
export function withSentWords(record: Pick<WorkspaceRecord, 'drafts' | 'pendingSubmissions'>) {
  const drafts = { ...record.drafts }
  const pendingSubmissions = { ...record.pendingSubmissions }
  for (const [key, { beginsDraft, ...submission }] of Object.entries(pendingSubmissions)) {
    if (beginsDraft) drafts[key] = submission.text + (ownValue(drafts, key) ?? '')
    pendingSubmissions[key] = submission
  }
  return { drafts, pendingSubmissions }
}

/** What else may go, the cheapest loss first and within each kind the oldest first. */
function lossesOf(record: WorkspaceRecord, conversationKey: string): Sacrifice[] {
  const otherConversations = Object.keys(record.drafts).filter(key => key !== conversationKey)
  const otherTabs = record.tabs.filter(tab => tab.id !== record.currentTabId)
  return [
    ...otherConversations.map(key => () => [takeEntry(record.drafts, key), takeEntry(record.referenceDrafts, key)]),
    ...otherTabs.map(tab => () => record.tabs.splice(record.tabs.indexOf(tab), 1)),
  ]
}

/**
 * Trims a freshly built record in place until it fits. False when even the barest form does not.
 * `onLoss` hears when something goes that the user has typed.
 */
export function trimToFit(record: WorkspaceRecord, conversationKey: string, onLoss?: () => void): boolean {
  const measureExcess = () => serializedByteLength(record) - RECORD_BYTE_LIMIT
  let excess = measureExcess()

  function free(sacrifices: Sacrifice[]): void {
    for (const sacrifice of sacrifices) {
      if (excess <= 0) break
      // Measuring megabytes after every step would stall typing. What was taken, with its brackets,
      // is never smaller than the room it freed, so the whole is measured only when it may fit.
      excess -= serializedByteLength(sacrifice())
      if (excess <= 0) excess = measureExcess()
    }
  }

  function shorten(key: string, keptLength: number): void {
    while (excess > 0 && record.drafts[key].length > keptLength) {
      const draft = record.drafts[key]
      const share = excess / serializedByteLength(draft)
      record.drafts[key] = cutText(draft, Math.max(keptLength, Math.floor(draft.length * (1 - share)) - 1))
      excess = measureExcess()
    }
  }

  free(sparesOf(record))
  if (excess <= 0) return true
  onLoss?.()
  const longestFirst = Object.keys(record.drafts).sort((a, b) => record.drafts[b].length - record.drafts[a].length)
  longestFirst.forEach(key => shorten(key, STORED_DRAFT_LENGTH))
  free(lossesOf(record, conversationKey))
  shorten(conversationKey, 0)
  return excess <= 0
}
