/** Browser tabs of one user share one record. Each writes only the conversations that it has changed itself. */
import { ownValue } from '@/utils/values'
import { isSameData } from '../sameData'
import type { WorkspaceRecord } from './types'

type Conversations = Pick<WorkspaceRecord, 'drafts' | 'referenceDrafts' | 'pendingSubmissions'>

export const NO_CONVERSATIONS: Conversations = { drafts: {}, referenceDrafts: {}, pendingSubmissions: {} }

/** An empty draft and none at all are the same to the user. */
function composerOf({ drafts, referenceDrafts }: Conversations, key: string) {
  return [ownValue(drafts, key) ?? '', ownValue(referenceDrafts, key)]
}

function submissionOf({ pendingSubmissions }: Conversations, key: string) {
  return ownValue(pendingSubmissions, key)
}

function differ(a: Conversations, b: Conversations, partOf: (of: Conversations, key: string) => unknown) {
  return (key: string) => !isSameData(partOf(a, key), partOf(b, key))
}

/** The own entries come last, where the newest stand. */
function mergeTable<T>(stored: Record<string, T>, own: Record<string, T>, isChanged: (key: string) => boolean) {
  return Object.fromEntries([
    ...Object.entries(stored).filter(([key]) => !isChanged(key)),
    ...Object.entries(own).filter(([key]) => isChanged(key)),
  ])
}

/** `own` as far as it differs from `before`, which this tab held at its last write; the rest as it is stored. */
export function withStoredConversations(
  own: Conversations,
  before: Conversations,
  stored: Conversations,
): Conversations {
  const isComposerChanged = differ(own, before, composerOf)
  const isSubmissionChanged = differ(own, before, submissionOf)
  return {
    drafts: mergeTable(stored.drafts, own.drafts, isComposerChanged),
    referenceDrafts: mergeTable(stored.referenceDrafts, own.referenceDrafts, isComposerChanged),
    pendingSubmissions: mergeTable(stored.pendingSubmissions, own.pendingSubmissions, isSubmissionChanged),
  }
}

export function haveSameConversations(a: Conversations, b: Conversations): boolean {
  const tablesOf = (of: Conversations) => [of.drafts, of.referenceDrafts, of.pendingSubmissions]
  return isSameData(tablesOf(a), tablesOf(b))
}
