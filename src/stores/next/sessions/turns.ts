import { ApiError } from '@/services/api/apiError'
import { isFinalRun, isTerminalRunStatus, runIdOf, type RunRecord } from '@/services/api/records/runs'
import type { TurnProcessPage, TurnRecord, TurnsPage } from '@/services/api/records/sessions'
import { uniqueBy } from '@/utils/lists'
import { isSameData } from '@/utils/sameData'
import { ownValue } from '@/utils/values'
import { inBackground } from '../background'
import type { StoreContext } from '../context'
import type { LiveRuns } from '../live/liveRuns'
import { captureScope } from '../scope'
import { resolveRun, runsOf, turnsBefore, withProcessPage } from './turnRules'

interface Needs extends StoreContext {
  liveRuns: LiveRuns
  refreshAfterRun(sessionId: string, generation: number): Promise<void>
  loadSessionResources(sessionId: string): Promise<void>
}

/** The loaded turns of the open session, and the hand-over of runs from their live events to their stored record. */
export function useTurns({ state, getters, api, channels, liveRuns, refreshAfterRun, loadSessionResources }: Needs) {
  /** What the gateway sent for a loaded turn. */
  const sources = new WeakMap<TurnRecord, TurnRecord>()
  /** The gateway has refused the cursor of the older turns, so the next reload must bring a new one. */
  let isCursorRefused = false

  function dropLiveRun(runId: string): void {
    liveRuns.forget(runId)
    channels.release(`run:${runId}`)
  }

  /** Their events would come back as turns of their own at the end of the conversation. */
  function forgetRuns(runIds: string[], sessionId: string): void {
    for (const runId of runIds) {
      if (state.runSessions[runId] !== sessionId || runId === getters.currentRunId.value) continue
      dropLiveRun(runId)
      delete state.runSessions[runId]
    }
  }

  function takeOverRun(incoming: RunRecord, held: RunRecord | undefined, sessionId: string): RunRecord {
    const runId = runIdOf(incoming)
    const hasEnded = isTerminalRunStatus(incoming.status)
    const live = hasEnded && state.runSessions[runId] === sessionId ? liveRuns.caughtUp(runId) : undefined
    const run = resolveRun(incoming, held, live)
    if (!live) return run

    if (!live.hasEnded) {
      // Events that stop short of the end would show the run as running. The outputs that the rest
      // would have announced are in the session's list.
      dropLiveRun(runId)
      inBackground(loadSessionResources(sessionId))
    } else if (isFinalRun(incoming)) {
      dropLiveRun(runId)
    }
    return run
  }

  /** Such a turn stays the same object, so that screens do not draw it again. */
  function isUnchanged(held: TurnRecord, incoming: TurnRecord): boolean {
    const hasLiveRun = held.runs.some(run => ownValue(state.runEvents, runIdOf(run)))
    return !hasLiveRun && isSameData(sources.get(held), incoming)
  }

  /** `older` are loaded turns that stay in front of a page that is not appended. */
  function hydrateTurns(
    turns: TurnRecord[],
    sessionId: string,
    append = false,
    pathRevision?: string,
    older: TurnRecord[] = [],
  ): void {
    const isShown = state.session?.id === sessionId
    const knownRevision = state.turnsPathRevision || state.session?.path_revision
    const isPathShown = isShown && (!pathRevision || !knownRevision || pathRevision === knownRevision)
    const earlierRunIds = isShown ? runsOf(state.turns).map(runIdOf) : Object.keys(state.runEvents)
    if (isShown && !isPathShown) forgetRuns(earlierRunIds, sessionId)

    const base = isPathShown ? state.turns : []
    const heldRuns = new Map(runsOf(base).map(run => [runIdOf(run), run]))
    const heldTurns = new Map(base.map(turn => [turn.id, turn]))
    const incoming = turns.map(turn => {
      const held = heldTurns.get(turn.id)
      if (held && isUnchanged(held, turn)) return held
      const runs = (turn.runs ?? []).map(run => takeOverRun(run, heldRuns.get(runIdOf(run)), sessionId))
      const loaded = { ...turn, runs }
      sources.set(loaded, turn)
      return loaded
    })

    const all = [...(append ? base : older), ...incoming]
    state.turns = uniqueBy(all, turn => turn.id).sort((a, b) => a.ordinal - b.ordinal)
    state.turnsPathRevision = pathRevision || (isPathShown ? state.turnsPathRevision : '')

    const loadedRunIds = new Set(runsOf(state.turns).map(runIdOf))
    const outOfSight = earlierRunIds.filter(runId => !loadedRunIds.has(runId) && ownValue(state.runEvents, runId))
    forgetRuns(outOfSight, sessionId)
  }

  /** The user may be reading them. Only a new path removes turns, so on the same one they still hold. */
  function turnsToKeep(newest: TurnsPage, sessionId: string): TurnRecord[] {
    const isSamePath = state.session?.id === sessionId && state.turnsPathRevision === newest.path_revision
    return isSamePath && !isCursorRefused ? turnsBefore(newest, state.turns) : []
  }

  function installTurnsPage(page: TurnsPage, sessionId: string, append = false): void {
    const older = append ? [] : turnsToKeep(page, sessionId)
    isCursorRefused = false
    hydrateTurns(page.turns, sessionId, append, page.path_revision, older)
    // The cursor belongs to the oldest loaded turn.
    if (older.length > 0) return
    state.hasMoreTurns = page.has_more === true
    state.turnsCursor = page.next_cursor ?? null
  }

  /** Null when the cursor belongs to a path that the session has left. */
  async function fetchOlderTurns(sessionId: string, before: string): Promise<TurnsPage | null> {
    try {
      return await api.sessions.turns(sessionId, { before })
    } catch (error) {
      if (error instanceof ApiError && error.status === 409) return null
      throw error
    }
  }

  async function loadMoreTurns(): Promise<void> {
    const { session, turnsCursor } = state
    if (!session || !state.hasMoreTurns || !turnsCursor || state.loading) return

    const scope = captureScope(state)
    state.loading = true
    try {
      const page = await fetchOlderTurns(session.id, turnsCursor)
      if (!scope.samePath()) return
      if (!page || (page.path_revision || null) !== scope.pathRevision) {
        isCursorRefused = true
        await refreshAfterRun(session.id, scope.generation)
      } else if (state.turnsCursor === turnsCursor) {
        // Otherwise a reload has gone back to the newest page, and this one would leave a hole behind it.
        installTurnsPage(page, session.id, true)
      }
    } finally {
      if (scope.sameVisit()) state.loading = false
    }
  }

  function mergeTurnProcessPage(page: TurnProcessPage): void {
    const revision = state.session?.path_revision
    if (revision && revision !== page.path_revision) return
    state.turns = state.turns.map(turn =>
      turn.id === page.root_turn_id ? { ...turn, runs: turn.runs.map(run => withProcessPage(run, page)) } : turn,
    )
  }

  return { hydrateTurns, installTurnsPage, loadMoreTurns, mergeTurnProcessPage }
}
