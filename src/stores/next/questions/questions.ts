import type { UserInputAnswer, UserInputRequest } from '@/services/api/records/sessions'
import { newRequestId } from '@/services/api/requestId'
import { ownValue } from '@/utils/values'
import type { StoreContext } from '../context'
import { captureScope, pathOf, type SessionPath } from '../scope'
import type { AnswerCache } from './answerCache'
import { reconcileAnnounced } from './reconcile'
import { hasKnownStatus, inputBelongsToPath, userInputScope, withRequest } from './userInputs'

interface Needs extends StoreContext {
  answerCache: AnswerCache
  revealPendingResource(): void
  subscribeRun(runId: string, sessionId: string): void
  refreshSession(sessionId: string): Promise<void>
}

/** Whether a reply tells how the very question that was answered has ended. */
function resolvesQuestion(request: UserInputRequest, id: string, version: number, path: SessionPath): boolean {
  const isSameQuestion = request.id === id && request.version === version
  const isSameSession = (request.session_id ?? path.sessionId) === path.sessionId
  const isSamePath = isSameSession && (request.path_id ?? null) === path.pathId
  return isSameQuestion && isSamePath && hasKnownStatus(request) && request.status !== 'pending'
}

/** The agent's questions and the user's answers. */
export function useQuestions(needs: Needs) {
  const { state, api, answerCache, revealPendingResource, subscribeRun, refreshSession } = needs

  function showRequest(request: UserInputRequest): void {
    if (!state.snapshot) return
    state.snapshot.user_inputs = withRequest(state.snapshot.user_inputs, request)
    state.userInputRevision += 1
  }

  /** Takes the question of a run event. Returns the copy that the event should keep; null for another path's. */
  function receiveQuestion(announced: UserInputRequest): UserInputRequest | null {
    if (!state.snapshot) return announced
    const path = pathOf(state.session)
    if (!inputBelongsToPath(announced, path)) return null

    const { request, isNews } = reconcileAnnounced(answerCache, userInputScope(state.generation, path), announced)
    const shown = state.snapshot.user_inputs?.requests.find(({ id }) => id === request.id)
    const isOutdated = shown !== undefined && shown.version > request.version
    if (isNews && !isOutdated) showRequest(request)
    return request
  }

  /** The same answer goes out under the same id until it is confirmed, so the gateway takes it once. */
  function requestIdFor(key: string, fingerprint: string): string {
    const pending = ownValue(state.pendingAnswers, key)
    const requestId = pending?.fingerprint === fingerprint ? pending.requestId : newRequestId()
    state.pendingAnswers[key] = { fingerprint, requestId }
    return requestId
  }

  async function answer(id: string, version: number, answers: Record<string, UserInputAnswer>): Promise<void> {
    if (!state.session || state.loading) return
    const sessionId = state.session.id
    const scope = captureScope(state)
    const key = JSON.stringify([sessionId, scope.pathId, scope.pathRevision ?? '', id])
    const requestId = requestIdFor(key, JSON.stringify([version, answers]))

    const reply = await api.sessions.answerUserInput(sessionId, id, { version, request_id: requestId, answers })
    if (!scope.sameUser()) return

    const { request } = reply
    const isConfirmed = request && resolvesQuestion(request, id, version, scope)
    // The entry, not the reply: the run may already have reported the answer as delivered.
    const entry = isConfirmed ? answerCache.settle(userInputScope(scope.generation, scope), request) : undefined
    if (entry) {
      state.userInputRevision += 1
      if (state.pendingAnswers[key]?.requestId === requestId) delete state.pendingAnswers[key]
    }
    if (!scope.samePath()) return

    if (entry) {
      showRequest(entry.request)
      revealPendingResource()
    }
    if (reply.run_id) subscribeRun(reply.run_id, sessionId)
    await refreshSession(sessionId)
  }

  return { receiveQuestion, answer }
}
