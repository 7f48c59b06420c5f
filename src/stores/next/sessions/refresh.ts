/*
 * Reloads the open session's snapshot and turns after a run, a change of path or a return to the
 * foreground, and keeps overlapping loads from undoing each other. `refreshSession` fetches the
 * snapshot alone and asks `refreshAfterRun` for the turns only if they look out of date. That one
 * shares a running reload among its callers and loads through `reloadSessionView`, which numbers
 * the loads. A failed load is handed to the owed reload, which comes back through
 * `refreshAfterRun`.
 */
import { errorText } from '@/services/api/errorText'
import type { SessionSnapshot, TurnsPage } from '@/services/api/records/sessions'
import { inBackground } from '../background'
import type { StoreContext } from '../context'
import { captureScope } from '../scope'
import { createOwedReload } from './owedReload'
import { hasMovedToAnotherPath, needsRefreshAfterRun } from './snapshotRules'
import type { FetchMark, SessionView } from './snapshots'

interface Needs extends StoreContext {
  loadSessionView(sessionId: string): Promise<SessionView>
  markFetch(): FetchMark
  installSnapshot(snapshot: SessionSnapshot, mark: FetchMark): void
  installTurnsPage(page: TurnsPage, sessionId: string): void
  refreshSessions(): Promise<void>
  subscribeSession(sessionId: string): void
  subscribeCurrentRun(): void
  watchSessionOperation(): void
}

/** The reload that is running, shared by everyone who asks for the same one meanwhile. */
interface SharedReload {
  key: string
  requests: number
  done: Promise<void>
}

/** Brings the open session up to date. */
export function useRefresh(needs: Needs) {
  const { state, getters, api, realtime } = needs
  let sharedReload: SharedReload | null = null
  // Loads are numbered as they start. If load 2 is installed before load 1 returns, the newest is
  // 2 and load 1 is dropped, since 1 < 2.
  let reloadsStarted = 0
  let newestInstalled = 0
  const owedReload = createOwedReload(realtime, ({ sessionId, generation }) => {
    if (sessionId) inBackground(refreshAfterRun(sessionId, generation))
  })

  /** Loads the snapshot and the newest turns again. False when the user or the path has moved on meanwhile. */
  async function reloadSessionView(sessionId: string): Promise<boolean> {
    const scope = captureScope(state)
    // Taken before the request, as `installSnapshot` needs to know when the fetch began, not when
    // it ended.
    const mark = needs.markFetch()
    const order = ++reloadsStarted
    const { snapshot, page } = await needs.loadSessionView(sessionId).catch(error => {
      // If a later load has already been installed, this failure leaves nothing to make up for.
      if (order > newestInstalled) owedReload.noteFailure(scope, order)
      throw error
    })
    if (!scope.samePath()) return false
    // Laid over a later reload, a slow one would take the newest turns away again.
    if (order < newestInstalled) return true

    newestInstalled = order
    owedReload.noteSuccess(order)
    needs.installTurnsPage(page, sessionId)
    needs.installSnapshot(snapshot, mark)
    needs.subscribeCurrentRun()
    return true
  }

  /** A request that comes during a load may know of a later change, so it gets one more load. */
  async function reloadUntilQuiet(reload: SharedReload, sessionId: string): Promise<void> {
    try {
      let served = 0
      // One load serves all requests made before it began. If two more come during the first,
      // `requests` is 3 and `served` is 1, so a single further load covers both.
      while (served < reload.requests) {
        served = reload.requests
        if (!(await reloadSessionView(sessionId))) return
      }
    } finally {
      // A reload with another key may have taken the place meanwhile, and it must stay shared.
      if (sharedReload === reload) sharedReload = null
    }
  }

  function refreshAfterRun(sessionId: string, generation: number): Promise<void> {
    // A request for a session or generation that is no longer open is dropped without an error.
    if (generation !== state.generation || state.session?.id !== sessionId) return Promise.resolve()

    const { sessionGeneration, pathId, pathRevision } = captureScope(state)
    // The path is part of the key, so a request made after a switch does not join a reload of the
    // old path.
    const key = JSON.stringify([generation, sessionGeneration, sessionId, pathId, pathRevision])
    if (sharedReload?.key === key) {
      sharedReload.requests += 1
      return sharedReload.done
    }

    inBackground(needs.refreshSessions())
    const reload: SharedReload = { key, requests: 1, done: Promise.resolve() }
    // Registered before the loading starts, so requests arriving during it find this object.
    // `done` is only a placeholder until the next line.
    sharedReload = reload
    reload.done = reloadUntilQuiet(reload, sessionId)
    return reload.done
  }

  async function refreshSession(sessionId: string): Promise<void> {
    const scope = captureScope(state)
    const mark = needs.markFetch()
    const snapshot = await api.sessions.snapshot(sessionId)
    const { session } = state
    if (session?.id !== sessionId || !scope.samePath()) return

    // Must be read before the new snapshot is installed, or there would be no old state left to
    // compare it with.
    const before = { session, runId: getters.currentRunId.value, status: state.snapshot?.active_run?.status }
    const areTurnsOutdated =
      owedReload.isOwed() || needsRefreshAfterRun(before, snapshot) || hasMovedToAnotherPath(session, snapshot.session)
    needs.installSnapshot(snapshot, mark)
    needs.subscribeCurrentRun()
    if (areTurnsOutdated) await refreshAfterRun(sessionId, scope.generation)
  }

  /** For the return to the foreground. Never fails: what is on screen stays. */
  async function refreshVisibleState(): Promise<void> {
    if (!state.userId) return
    const scope = captureScope(state)
    // Not awaited, so a slow reconnection does not hold up the refreshes below.
    realtime.resume().catch(error => {
      if (scope.sameUser()) state.realtimeError = errorText(error)
    })
    if (state.sessionOperation?.state === 'unavailable') needs.watchSessionOperation()

    const refreshes = [needs.refreshSessions()]
    if (scope.sessionId) {
      needs.subscribeSession(scope.sessionId)
      refreshes.push(refreshSession(scope.sessionId))
    }
    // Waits for both and swallows their errors, so a failing list does not cut the session's
    // refresh short.
    await Promise.allSettled(refreshes)
  }

  function dispose(): void {
    // A load under way is not aborted, but later requests no longer join it.
    sharedReload = null
    owedReload.clear()
  }

  return {
    isReloadOwed: owedReload.isOwed,
    reloadSessionView,
    refreshAfterRun,
    refreshSession,
    refreshVisibleState,
    dispose,
  }
}
