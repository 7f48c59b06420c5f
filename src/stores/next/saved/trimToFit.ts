import { utf8Length } from '@/utils/utf8'
import { RECORD_BYTE_LIMIT } from '../limits'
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

/** What may go, the cheapest loss first and within each kind the oldest first. */
function sacrificesOf(record: WorkspaceRecord, conversationKey: string): Sacrifice[] {
  const otherConversations = Object.keys(record.drafts).filter(key => key !== conversationKey)
  const otherTabs = record.tabs.filter(tab => tab.id !== record.currentTabId)
  return [
    ...record.tabs.filter(holdsRereadableText).map(tab => () => takeEntry(tab, 'draft')),
    ...otherConversations.map(key => () => [takeEntry(record.drafts, key), takeEntry(record.referenceDrafts, key)]),
    ...otherTabs.map(tab => () => record.tabs.splice(record.tabs.indexOf(tab), 1)),
  ]
}

/** Trims a freshly built record in place until it fits. False when even the barest form does not. */
export function trimToFit(record: WorkspaceRecord, conversationKey: string): boolean {
  let excess = serializedByteLength(record) - RECORD_BYTE_LIMIT
  for (const sacrifice of sacrificesOf(record, conversationKey)) {
    if (excess <= 0) break
    // Measuring megabytes after every step would stall typing. What was taken, with its brackets,
    // is never smaller than the room it freed, so the whole is measured only when it may fit.
    excess -= serializedByteLength(sacrifice())
    if (excess <= 0) excess = serializedByteLength(record) - RECORD_BYTE_LIMIT
  }
  return excess <= 0
}
