/*
 * Sends a past message again, edited or unchanged, and then shows the path that the reply creates.
 * `resendMessage` checks and posts the request, and `showNewPath` opens the result and follows its
 * run. The pending request is kept in the shared state until the outcome has been shown, so that
 * repeating the same action reuses its request id. Scopes taken before each wait decide whether a
 * late result may still touch the screen.
 */
import { extractReferences } from '@/features/conversation/model/referenceLinks'
import { isFinalRefusal } from '@/services/api/apiError'
import type { BranchReply, MessageRecord } from '@/services/api/records/sessions'
import { newRequestId } from '@/services/api/requestId'
import type { StoreContext } from '../context'
import { captureScope } from '../scope'
import type { ComposerReferences } from '../types'
import { buildMessageConfig, requireModel, requireReferenceLimit } from './messageConfig'

interface Needs extends StoreContext {
  openSession(sessionId: string): Promise<void>
  refreshAfterRun(sessionId: string, generation: number): Promise<void>
  subscribeRun(runId: string, sessionId: string): void
}

/**
 * A retry keeps the references stored with the message; an edit reads them anew from the edited
 * text, so a link removed there is no longer sent.
 */
function referencesOf(message: MessageRecord, text: string, isRetry: boolean): ComposerReferences {
  if (isRetry) return { workspace: message.workspace_references ?? [], assets: message.asset_references ?? [] }
  const { workspaceReferences, assetReferences } = extractReferences(text)
  return { workspace: workspaceReferences, assets: assetReferences }
}

/** Edits or retries a past message. The conversation goes on from there on a new path. */
export function useResending({ state, getters, api, openSession, refreshAfterRun, subscribeRun }: Needs) {
  async function showNewPath(sessionId: string, reply: BranchReply): Promise<void> {
    if (reply.target_session_id) return openSession(reply.target_session_id)

    const { navigationGeneration } = state
    const opening = openSession(sessionId)
    // Taken once the opening has begun, so that changes it makes before its first wait do not
    // count as a move to another conversation.
    const scope = captureScope(state)
    await opening
    // Asks for the same session, not the same path, because a new path is just what the opening is
    // expected to bring.
    if (reply.run_id && scope.sameSession() && state.navigationGeneration === navigationGeneration) {
      subscribeRun(reply.run_id, sessionId)
    }
  }

  async function resendMessage(message: MessageRecord, text: string, isRetry = false): Promise<void> {
    if (!state.session || state.loading || state.busy || getters.operationBusy.value) return
    const config = buildMessageConfig(state.config, referencesOf(message, text, isRetry))
    // Both checks throw before `busy` is set or a request is noted, so a refusal here leaves
    // nothing to undo.
    requireModel(config)
    requireReferenceLimit(config)

    const sessionId = state.session.id
    const scope = captureScope(state)
    const { navigationGeneration } = state
    const key = JSON.stringify([sessionId, message.id, text, isRetry])
    // The config is not part of the key: after an unclear failure the same action goes out with
    // its first id and first config, even if the model has been changed since.
    const resend = state.pendingResend?.key === key ? state.pendingResend : { key, requestId: newRequestId(), config }
    state.pendingResend = resend
    state.busy = true
    try {
      const post = isRetry ? api.sessions.retry : api.sessions.resend
      const reply = await post(sessionId, message.id, text, resend.requestId, resend.config).catch(failure => {
        // The next try goes out with what is chosen by then, say another model.
        if (isFinalRefusal(failure) && scope.sameUser()) state.pendingResend = null
        throw failure
      })
      // After the state was cleared, the reply belongs to a user who is gone. The same question
      // guards `busy` below, which may by then be set for someone else.
      if (!scope.sameUser()) return

      const isUndisturbed = scope.samePath() && state.navigationGeneration === navigationGeneration
      // Whoever has moved on is not pulled back; the session is only refreshed. If this step
      // fails, the pending request stays for the next try.
      await (isUndisturbed ? showNewPath(sessionId, reply) : refreshAfterRun(sessionId, scope.generation))
      // Only now: while the old turns are on screen the user may well repeat it, and that must not pay for a second run.
      if (scope.sameUser()) state.pendingResend = null
    } finally {
      if (scope.sameUser()) state.busy = false
    }
  }

  return { resendMessage }
}
