import type { SessionSnapshot, TurnsPage } from '@/services/api/records/sessions'
import { inBackground } from '../background'
import type { StoreContext } from '../context'
import { awaitsRefresh, forgetRefreshRequests, type AnswerCache } from '../questions/answerCache'
import { reconcileUserInputs, type FetchAge } from '../questions/reconcile'
import { userInputScope } from '../questions/userInputs'
import { isSamePath, pathOf } from '../scope'
import { lagsBehind } from './snapshotRules'

const VIEW_TRIES = 3

export interface SessionView {
  snapshot: SessionSnapshot
  page: TurnsPage
}

/** Where things stood when a fetch left. It tells afterwards whether the reply has been overtaken. */
export interface FetchMark {
  questionScope: string
  userInputRevision: number
  pushCount: number
}

interface Needs extends StoreContext {
  answerCache: AnswerCache
  revealPendingResource(): void
  refreshAfterRun(sessionId: string, generation: number): Promise<void>
}

/** Fetches and installs snapshots of the open session. */
export function useSnapshots({ state, api, answerCache, revealPendingResource, refreshAfterRun }: Needs) {
  let pushCount = 0

  /** The snapshot and the newest turns, of one and the same conversation path. */
  async function loadSessionView(sessionId: string): Promise<SessionView> {
    for (let tries = 0; tries < VIEW_TRIES; tries += 1) {
      const [snapshot, firstRead] = await Promise.all([api.sessions.snapshot(sessionId), api.sessions.turns(sessionId)])
      if (snapshot.session.id !== sessionId) continue

      // No later snapshot would tell of that end again, and the run would show as running for good.
      const page = lagsBehind(firstRead, snapshot) ? await api.sessions.turns(sessionId) : firstRead
      if (snapshot.session.path_revision === page.path_revision) return { snapshot, page }
    }
    throw new Error('会话路径正在变化，请稍后重试。')
  }

  function markFetch(): FetchMark {
    const questionScope = userInputScope(state.generation, pathOf(state.session))
    return { questionScope, userInputRevision: state.userInputRevision, pushCount }
  }

  function ageOf(mark: FetchMark | undefined, questionScope: string): FetchAge {
    if (mark?.questionScope !== questionScope) return 'unknown'
    return mark.userInputRevision === state.userInputRevision ? 'fresh' : 'overtaken'
  }

  function refresh({ session }: SessionSnapshot): void {
    inBackground(refreshAfterRun(session.id, state.generation))
  }

  function installSnapshot(snapshot: SessionSnapshot, mark?: FetchMark): void {
    const path = pathOf(snapshot.session)
    const scope = userInputScope(state.generation, path)
    const age = ageOf(mark, scope)
    // Only a reply that nothing has overtaken can say that an answer is no longer on its way.
    if (age === 'overtaken' && awaitsRefresh(answerCache, scope)) refresh(snapshot)
    // The channel tells of every change in order, so it always has the newest state. A slow reply laid over
    // it would stay wrong: a queued run that has started meanwhile would show as not running.
    if (age === 'overtaken' && mark?.pushCount !== pushCount) return

    const isPathShown = isSamePath(pathOf(state.snapshot?.session), path)
    // A refresh asked for on an earlier visit was dropped when the user left.
    if (!isPathShown) forgetRefreshRequests(answerCache, scope)
    const { userInputs, wantsRefresh } = reconcileUserInputs(answerCache, {
      scope,
      path,
      age,
      incoming: snapshot.user_inputs,
      shown: isPathShown ? state.snapshot?.user_inputs : undefined,
    })

    state.snapshot = { ...snapshot, user_inputs: userInputs }
    state.session = snapshot.session
    state.userInputRevision += 1
    revealPendingResource()
    if (wantsRefresh) refresh(snapshot)
  }

  function installPushedSnapshot(snapshot: SessionSnapshot): void {
    pushCount += 1
    installSnapshot(snapshot)
  }

  return { loadSessionView, markFetch, installSnapshot, installPushedSnapshot }
}
