/*
 * Turns the composer's content into a submission, posts it and keeps it on record until the
 * gateway's answer settles it. `send` and `retrySubmission` both go through `submit`, which
 * refuses or drops what cannot go out, then `submissionFor`, which picks the request id, and
 * `deliver`, which does the posting. Pending submissions are stored per conversation and `busy`
 * lets one request run at a time. Since the user may move on while a request is under way, results
 * are checked against the scope captured before it.
 */
import { CommandNames } from '@/features/conversation/model/commandNames'
import { isClearRefusal, isFinalRefusal } from '@/services/api/apiError'
import { errorText } from '@/services/api/errorText'
import type { AssetReference } from '@/services/api/records/references'
import type { DeliveryMode, SessionRecord } from '@/services/api/records/sessions'
import { newRequestId } from '@/services/api/requestId'
import { ignore } from '@/utils/attempt'
import { ownValue } from '@/utils/values'
import { inBackground } from '../background'
import type { StoreContext } from '../context'
import { captureScope } from '../scope'
import { NEW_CONVERSATION, type PendingSubmission } from '../types'
import { buildMessageConfig, countReferences, requireModel, requireReferenceLimit } from './messageConfig'

interface Needs extends StoreContext {
  clearSentMessage(submission: PendingSubmission): void
  carryComposerIntoSession(sessionId: string): void
  putSessionFirst(session: SessionRecord): void
  subscribeSession(sessionId: string): void
  subscribeRun(runId: string, sessionId: string): void
  reloadSessionView(sessionId: string): Promise<unknown>
  refreshSession(sessionId: string): Promise<void>
  refreshAfterRun(sessionId: string, generation: number): Promise<void>
  persistWorkspace(): void
  scheduleWorkspacePersistence(): void
}

type Message = Pick<PendingSubmission, 'text' | 'mode' | 'config'>

interface Acceptance {
  session: SessionRecord
  runId: string | null | undefined
}

/**
 * The text is compared untrimmed, so an added blank makes another message. Comparing configs as
 * JSON ignores fields that are undefined, but depends on the order of the keys.
 */
function isSameMessage(a: Message, b: Message): boolean {
  return a.text === b.text && a.mode === b.mode && JSON.stringify(a.config) === JSON.stringify(b.config)
}

/** A refused retry doesn't always settle what became of the try before it. */
function statusAfter(error: unknown, before?: PendingSubmission): 'failed' | 'uncertain' {
  const isRefused = before?.status === 'uncertain' ? isFinalRefusal(error) : isClearRefusal(error)
  return isRefused ? 'failed' : 'uncertain'
}

/** Sends a message: it is saved first, then posted, and can be retried under one request id until confirmed. */
export function useSending(needs: Needs) {
  const { state, getters, api } = needs

  // An open question holds back all messages. While an answer is still being delivered, only
  // steering and the compact command are refused, and other queued messages pass.
  function requireNoOpenQuestion({ text, mode }: Message): void {
    if (getters.userInputNeedsAnswer.value) throw new Error('请先回答或跳过当前澄清问题')
    if (!getters.userInputDeliveryBlocked.value) return
    if (mode === 'steer') throw new Error('请等待选择处理完成，或使用排队发送')
    if (text.trim() === CommandNames.compact) throw new Error('请等待选择处理完成')
  }

  const isDraft = ({ text }: Message) => text.trim() === state.draft.trim()

  /** The conversation's unconfirmed submission when this is the same message again, else a new one. */
  function submissionFor(message: Message): PendingSubmission {
    const existing = getters.pendingSubmission.value
    const currentRunId = getters.currentRunId.value ?? undefined
    // A conversation keeps one pending submission. Replacing it with another message would lose
    // the request id that makes its retry harmless.
    if (existing && !isSameMessage(existing, message)) {
      throw new Error('上一条发送尚未确认，请先重试或关闭待确认发送。')
    }
    if (existing?.mode === 'steer' && existing.targetRunId !== currentRunId) {
      throw new Error('原目标运行已结束或已切换，请关闭待确认发送并核对后另发。')
    }

    // Reusing the id lets a message that did arrive be recognised. `hasLeftDraft` marks a text
    // that was not the draft when it was first sent. A retry does not add the mark: if 比较两只ETF was
    // sent from the draft and the draft has since grown, the sent words still have to be cut off.
    return {
      ...message,
      requestId: existing?.requestId ?? newRequestId(),
      sessionId: state.session?.id ?? null,
      status: 'sending',
      ...(isDraft(message) || (existing && !existing.hasLeftDraft) ? {} : { hasLeftDraft: true }),
      ...(message.mode === 'steer' ? { targetRunId: currentRunId } : {}),
    }
  }

  // The session is read before the request goes out, so a switch during the wait does not change
  // which session the reply is credited to.
  async function post({ text, requestId, config, mode }: PendingSubmission): Promise<Acceptance> {
    const { session } = state
    if (session) {
      const reply = await api.sessions.send(session.id, text, requestId, config, mode)
      return { session, runId: reply.run_id }
    }
    const reply = await api.sessions.start(text, requestId, config, mode)
    return { session: reply.session, runId: reply.submission?.run_id }
  }

  // Requires that the visit has not changed since the send. Otherwise it would pull the user from
  // the conversation now open into this one.
  function followAcceptedMessage({ session, runId }: Acceptance): void {
    if (!state.session) {
      needs.carryComposerIntoSession(session.id)
      state.session = session
      state.savedSessionId = null
    }
    needs.subscribeSession(session.id)
    // Without a run id there is no run to follow yet, and `active_run_id` is left as it was.
    if (!runId) return
    state.session.active_run_id = runId
    needs.subscribeRun(runId, session.id)
  }

  async function deliver(submission: PendingSubmission, clearsComposer: boolean): Promise<void> {
    const scope = captureScope(state)
    // A conversation that has not started has no id, so all of them share one key, and one
    // unconfirmed start blocks the next.
    const key = submission.sessionId ?? NEW_CONVERSATION
    const isUnconfirmed = () => scope.sameUser() && state.pendingSubmissions[key]?.requestId === submission.requestId

    // Read before the entry is overwritten, because a failed retry is judged by how the try before
    // it ended.
    const before = ownValue(state.pendingSubmissions, key)
    // Saved before the request leaves: if the app is killed now, the retry still knows the request id.
    state.pendingSubmissions[key] = submission
    state.busy = true
    needs.persistWorkspace()
    try {
      const accepted = await post(submission)
      // The state now belongs to someone else or to nobody, so nothing of this reply may be
      // written.
      if (!scope.sameUser()) return
      if (isUnconfirmed()) delete state.pendingSubmissions[key]
      if (clearsComposer) needs.clearSentMessage(submission)
      needs.putSessionFirst(accepted.session)
      if (scope.sameVisit()) followAcceptedMessage(accepted)
      needs.persistWorkspace()
      // The user may have left and come back, to turns that were loaded before the message arrived.
      if (!scope.sameVisit()) return inBackground(needs.refreshAfterRun(accepted.session.id, scope.generation))

      // The message has arrived, whatever becomes of this reload. One that fails is made up for later.
      await needs.reloadSessionView(accepted.session.id).catch(ignore)
      if (scope.sameVisit()) needs.scheduleWorkspacePersistence()
    } catch (error) {
      // A failure keeps the submission with its request id, ready for a retry. The error is passed
      // on as well, so the caller learns of it.
      if (isUnconfirmed()) {
        state.pendingSubmissions[key] = { ...submission, status: statusAfter(error, before), error: errorText(error) }
        needs.persistWorkspace()
      }
      throw error
    } finally {
      // After a change of user the flag may belong to a request of the new one.
      if (scope.sameUser()) state.busy = false
    }
  }

  // Being busy or having nothing to send ends quietly, while a broken rule throws. The empty check
  // comes before the model check, so blanks never raise a complaint about the model.
  async function submit(message: Message, clearsComposer: boolean): Promise<void> {
    if (state.busy || state.loading || getters.operationBusy.value) return
    requireNoOpenQuestion(message)
    requireReferenceLimit(message.config)
    if (!message.text.trim() && countReferences(message.config) === 0) return
    requireModel(message.config)
    await deliver(submissionFor(message), clearsComposer)
  }

  /** Sends the composer's content. With `assets` the message is about those alone and leaves the composer as it is. */
  function send(text = state.draft, mode: DeliveryMode = 'queue', assets?: AssetReference[]): Promise<void> {
    // Given assets replace both kinds of references, so files attached in the composer do not slip
    // into the message.
    const references = assets
      ? { workspace: [], assets }
      : { workspace: state.workspaceReferences, assets: state.assetReferences }
    return submit({ text, mode, config: buildMessageConfig(state.config, references) }, !assets)
  }

  async function retrySubmission(): Promise<void> {
    const submission = getters.recoverableSubmission.value
    if (!submission) return
    const { text, mode, config } = submission
    // Uses the stored text and config, not the composer's, so the message equals the pending one
    // and keeps its id.
    await submit({ text, mode, config }, true)
  }

  function dismissSubmission(): void {
    // While a request is under way its entry is still needed to record the outcome.
    if (state.busy) return
    delete state.pendingSubmissions[getters.conversationKey.value]
    needs.persistWorkspace()
  }

  /** Aborts the current run, and with it the given question or else the one that is open. */
  async function stop(questionId?: string, version?: number): Promise<void> {
    if (!state.session || state.loading) return
    const scope = captureScope(state)
    const sessionId = state.session.id
    // A given question counts only with its version, and version 0 is valid, hence the comparison
    // with undefined. Without a question the abort goes out with no second argument.
    const question =
      questionId && version !== undefined
        ? { id: questionId, version }
        : state.snapshot?.user_inputs?.requests.find(({ status }) => status === 'pending')

    await api.sessions.abort(sessionId, question && { user_input_id: question.id, version: question.version })
    if (scope.sameSession()) await needs.refreshSession(sessionId)
  }

  return { send, retrySubmission, dismissSubmission, stop }
}
