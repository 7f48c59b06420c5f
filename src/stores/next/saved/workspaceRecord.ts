import { distinct, lastOf, uniqueBy } from '@/utils/lists'
import { isRecord, listOrEmpty, objectOrEmpty, ownValue, textOf, type UnknownRecord } from '@/utils/values'
import { HISTORY_LIMIT, RECORD_BYTE_LIMIT, STORED_CONVERSATION_LIMIT, STORED_TAB_LIMIT } from '../limits'
import { NEW_CONVERSATION, type ComposerReferences } from '../types'
import type { WorkspaceTab } from '../workbench/types'
import { isSafeId } from './fieldChecks'
import {
  isSuppressionEntry,
  sanitizePendingSubmission,
  sanitizeReceipt,
  sanitizeReferences,
  sanitizeWorkbench,
  sanitizeWorkspaceTab,
} from './sanitize'
import { normalizeApiBase, workspaceStorageKey } from './storageKey'
import { serializedByteLength, trimToFit } from './trimToFit'
import type { WorkspaceRecord } from './types'

/** The store's values or a stored record's: both pass the same checks. `draft` is the open conversation's. */
export type WorkspaceValues = {
  [Field in Exclude<keyof WorkspaceRecord, 'version' | 'userId' | 'apiBaseUrl'> | 'draft']?: unknown
}

/** The valid entries of a table by conversation. "new" has the form of an id. */
function entriesOf<T>(table: unknown, sanitize: (value: unknown, key: string) => T | null | undefined): [string, T][] {
  return Object.entries(objectOrEmpty(table)).flatMap(([key, value]): [string, T][] => {
    const kept = isSafeId(key) ? sanitize(value, key) : null
    return kept === null || kept === undefined ? [] : [[key, kept]]
  })
}

function lastEntries<T>(entries: [string, T][]): Record<string, T> {
  return Object.fromEntries(entries.slice(-STORED_CONVERSATION_LIMIT))
}

function filledReferences(value: unknown): ComposerReferences | null {
  const references = isRecord(value) ? sanitizeReferences(value.workspace, value.assets) : null
  return references && references.workspace.length + references.assets.length > 0 ? references : null
}

/** Every visited conversation leaves an empty entry behind. Those take no place from what the user typed. */
function storedComposers(values: WorkspaceValues, openKey: string) {
  const references = new Map(entriesOf(values.referenceDrafts, filledReferences))
  const others = entriesOf(values.drafts, textOf)
    .filter(([key, text]) => key !== openKey && (text !== '' || references.has(key)))
    .slice(-STORED_CONVERSATION_LIMIT)

  const referencesOf = (keys: string[]) =>
    keys.flatMap((key): [string, ComposerReferences][] => (references.has(key) ? [[key, references.get(key)!]] : []))
  const openReferences = referencesOf([openKey])
  const otherReferences = referencesOf(others.map(([key]) => key)).slice(
    openReferences.length - STORED_CONVERSATION_LIMIT,
  )

  return {
    drafts: { ...Object.fromEntries(others), [openKey]: textOf(values.draft) ?? '' },
    referenceDrafts: Object.fromEntries([...openReferences, ...otherReferences]),
  }
}

/** Opening old sessions adds tabs by the dozen. They do not push out the current tab, nor unsaved edits. */
function storedTabs(values: WorkspaceValues): WorkspaceTab[] {
  const sanitized = listOrEmpty(values.tabs).flatMap(tab => sanitizeWorkspaceTab(tab) ?? [])
  const tabs = uniqueBy(sanitized, tab => tab.id)
  const excess = Math.max(0, tabs.length - STORED_TAB_LIMIT)

  const others = tabs.filter(tab => tab.id !== values.currentTabId)
  const dropped = [...others.filter(tab => !tab.dirty), ...others.filter(tab => tab.dirty)].slice(0, excess)
  const rescued = tabs.slice(0, excess).filter(tab => tab.id === values.currentTabId)
  return [...tabs.filter(tab => !dropped.includes(tab) && !rescued.includes(tab)), ...rescued]
}

/**
 * The checked and bounded record, or null when there is no key for it or it cannot be made to fit.
 * `onLoss` hears when not all that was typed has room in it.
 */
export function buildWorkspaceRecord(
  userId: string,
  apiBaseUrl: string,
  values: WorkspaceValues,
  onLoss?: () => void,
): WorkspaceRecord | null {
  if (!workspaceStorageKey(userId, apiBaseUrl)) return null

  const sessionId = isSafeId(values.sessionId) ? values.sessionId : null
  const openKey = sessionId ?? NEW_CONVERSATION
  const tabs = storedTabs(values)
  const tabIds = tabs.map(tab => tab.id)
  const tabIdSet = new Set(tabIds)

  const record: WorkspaceRecord = {
    version: 1,
    userId,
    apiBaseUrl: normalizeApiBase(apiBaseUrl),
    sessionId,
    ...storedComposers(values, openKey),
    tabs,
    currentTabId: tabIds.find(id => id === values.currentTabId) ?? lastOf(tabIds),
    suppressedTabs: distinct(listOrEmpty(values.suppressedTabs).filter(isSuppressionEntry)).slice(-HISTORY_LIMIT),
    operationReceipts: listOrEmpty(values.operationReceipts)
      .flatMap(receipt => sanitizeReceipt(receipt) ?? [])
      .slice(-HISTORY_LIMIT),
    workbenches: lastEntries(entriesOf(values.workbenches, workbench => sanitizeWorkbench(workbench, tabIdSet))),
    pendingSubmissions: lastEntries(entriesOf(values.pendingSubmissions, sanitizePendingSubmission)),
  }
  return trimToFit(record, openKey, onLoss) ? record : null
}

function parseStoredText(text: string): unknown {
  if (text.length > RECORD_BYTE_LIMIT) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

function isRecordOf(userId: string, apiBaseUrl: string, stored: UnknownRecord): boolean {
  return stored.version === 1 && stored.userId === userId && stored.apiBaseUrl === normalizeApiBase(apiBaseUrl)
}

/** Checks what storage gives back. A foreign, damaged or oversized record is ignored as a whole. */
export function parseWorkspaceRecord(userId: string, apiBaseUrl: string, value: unknown): WorkspaceRecord | null {
  const stored = typeof value === 'string' ? parseStoredText(value) : value
  if (!isRecord(stored) || !isRecordOf(userId, apiBaseUrl, stored)) return null

  const { sessionId, drafts, tabs } = stored
  if (sessionId !== null && !isSafeId(sessionId)) return null
  if (!isRecord(drafts) || !Array.isArray(tabs) || tabs.length > STORED_TAB_LIMIT) return null
  if (serializedByteLength(stored) > RECORD_BYTE_LIMIT) return null

  return buildWorkspaceRecord(userId, apiBaseUrl, { ...stored, draft: ownValue(drafts, sessionId ?? NEW_CONVERSATION) })
}
