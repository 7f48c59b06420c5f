import { extractReferences, reconcileReferences } from '@/features/conversation/model/referenceLinks'
import type { AssetReference, WorkspaceReference } from '@/services/api/records/references'
import { copiesOf, uniqueBy } from '@/utils/lists'
import { ownValue } from '@/utils/values'
import type { StoreContext } from './context'
import { restAfter } from './sending/sentWords'
import { NEW_CONVERSATION, type ComposerReferences, type PendingSubmission } from './types'

interface Needs extends StoreContext {
  scheduleWorkspacePersistence(change?: 'typing'): void
}

const workspaceKey = ({ kind, path }: WorkspaceReference) => `${kind}:${path}`
const assetKey = ({ kind, id }: AssetReference) => `${kind}:${id}`

function without<T>(held: T[], sent: T[], keyOf: (reference: T) => string): T[] {
  const sentKeys = new Set(sent.map(keyOf))
  return held.filter(reference => !sentKeys.has(keyOf(reference)))
}

/** The held references, then those of `added` that are not among them. */
function withNew<T>(held: T[], added: T[], keyOf: (reference: T) => string): T[] {
  const heldKeys = new Set(held.map(keyOf))
  return [...held, ...uniqueBy(added, keyOf).filter(reference => !heldKeys.has(keyOf(reference)))]
}

/** The draft and the references in the composer, kept apart for each conversation. */
export function useComposer({ state, getters, scheduleWorkspacePersistence }: Needs) {
  /** The drafts stand in the order of their last edit: when there are too many to store, the first go. */
  function noteEdit(change?: 'typing'): void {
    const key = getters.conversationKey.value
    delete state.drafts[key]
    state.drafts[key] = state.draft
    scheduleWorkspacePersistence(change)
  }

  function setDraft(text: string): void {
    state.draft = text
    const submission = getters.pendingSubmission.value
    if (submission && restAfter(submission.text, text) === undefined) submission.hasLeftDraft = true
    noteEdit('typing')
  }

  /** Replaces the lists that are given. */
  function setReferences({ workspace, assets }: Partial<ComposerReferences>): void {
    if (workspace) state.workspaceReferences = copiesOf(workspace)
    if (assets) state.assetReferences = copiesOf(assets)
    rememberComposerReferences()
    noteEdit()
  }

  function addReferences({ workspace = [], assets = [] }: Partial<ComposerReferences>): void {
    setReferences({
      workspace: withNew(state.workspaceReferences, workspace, workspaceKey),
      assets: withNew(state.assetReferences, assets, assetKey),
    })
  }

  function rememberComposerReferences(): void {
    state.referenceDrafts[getters.conversationKey.value] = {
      workspace: copiesOf(state.workspaceReferences),
      assets: copiesOf(state.assetReferences),
    }
  }

  function restoreComposerReferences(sessionId: string | null): void {
    const saved = ownValue(state.referenceDrafts, sessionId ?? NEW_CONVERSATION)
    const linked = extractReferences(state.draft)
    const workspace = [...(saved?.workspace ?? []), ...linked.workspaceReferences]
    const assets = [...(saved?.assets ?? []), ...linked.assetReferences]
    state.workspaceReferences = copiesOf(uniqueBy(workspace, workspaceKey))
    state.assetReferences = copiesOf(uniqueBy(assets, assetKey))
  }

  /** Files what the composer holds under the conversation on screen. */
  function rememberComposer(): void {
    state.drafts[getters.conversationKey.value] = state.draft
    rememberComposerReferences()
  }

  function restoreComposer(sessionId: string | null): void {
    state.draft = ownValue(state.drafts, sessionId ?? NEW_CONVERSATION) ?? ''
    restoreComposerReferences(sessionId)
  }

  /**
   * Takes an accepted message out of its conversation's composer, on screen or not, so that the next Enter
   * does not send it again. What the user has added since stays, also the references that its text links.
   */
  function clearSentMessage({ sessionId, text, config, hasLeftDraft }: PendingSubmission): void {
    const key = sessionId ?? NEW_CONVERSATION
    const isShown = key === getters.conversationKey.value
    if (isShown) rememberComposer()

    const draft = ownValue(state.drafts, key) ?? ''
    const { workspace = [], assets = [] } = ownValue(state.referenceDrafts, key) ?? {}
    const left = (hasLeftDraft ? undefined : restAfter(text, draft)) ?? draft
    const { workspaceReferences, assetReferences } = reconcileReferences(
      draft,
      left,
      without(workspace, config.workspace_references, workspaceKey),
      without(assets, config.asset_references, assetKey),
    )

    state.drafts[key] = left
    state.referenceDrafts[key] = { workspace: workspaceReferences, assets: assetReferences }
    if (isShown) restoreComposer(sessionId)
  }

  function hasSavedComposer(sessionId: string): boolean {
    const { workspace = [], assets = [] } = ownValue(state.referenceDrafts, sessionId) ?? {}
    return Boolean(ownValue(state.drafts, sessionId)) || workspace.length + assets.length > 0
  }

  /**
   * The new conversation is about to become this session, and what is still in the composer moves with it.
   * After a lost reply the user may already have typed in that session: then each keeps its own.
   */
  function carryComposerIntoSession(sessionId: string): void {
    rememberComposer()
    if (!hasSavedComposer(sessionId)) {
      state.drafts[sessionId] = state.draft
      state.referenceDrafts[sessionId] = state.referenceDrafts[NEW_CONVERSATION]
      state.startedSessionId = sessionId
      state.drafts[NEW_CONVERSATION] = ''
      state.referenceDrafts[NEW_CONVERSATION] = { workspace: [], assets: [] }
    }
    restoreComposer(sessionId)
  }

  return {
    setDraft,
    setReferences,
    addReferences,
    rememberComposerReferences,
    restoreComposerReferences,
    rememberComposer,
    restoreComposer,
    clearSentMessage,
    carryComposerIntoSession,
  }
}
