import { computed, type ComputedRef } from 'vue'
import { createLiveRun, type LiveRun } from '@/features/conversation/model/liveRun'
import { applyRunEventsToTurn } from '@/features/conversation/model/runMerge'
import { runIdOf, type RunRecord } from '@/services/api/records/runs'
import type { TurnRecord } from '@/services/api/records/sessions'
import { ownValue } from '@/utils/values'
import type { NextState } from '../state'

interface Overlay {
  /** What the shown turn was made from. */
  sources: unknown[]
  shown: TurnRecord
}

/** A run that no loaded turn holds joins the turn it names, or else makes one of its own at the end. */
function addUnstoredRun(turns: TurnRecord[], run: RunRecord): void {
  const id = run.root_turn_id || `live:${runIdOf(run)}`
  const index = turns.findIndex(turn => turn.id === id)
  if (index >= 0) turns[index] = { ...turns[index], runs: [...turns[index].runs, run] }
  else turns.push({ id, ordinal: turns.length + 1, messages: [], runs: [run] })
}

/**
 * The conversation as the user sees it: the loaded turns with the live runs laid over them.
 * A turn that did not change stays the same object, so that only the streaming one is drawn again.
 */
export function useShownTurns(state: NextState): ComputedRef<TurnRecord[]> {
  const overlays = new WeakMap<TurnRecord, Overlay>()
  /** Where each stored run stands, so that a frame goes straight to the live ones. */
  const turnIndexes = computed(() => {
    const indexes = new Map<string, number>()
    state.turns.forEach((turn, index) => turn.runs.forEach(run => indexes.set(runIdOf(run), index)))
    return indexes
  })

  function liveRunOf(runId: string): LiveRun | undefined {
    const live = ownValue(state.runEvents, runId)
    return live?.events.length && state.runSessions[runId] === state.session?.id ? live : undefined
  }

  function activeRunOf(runId: string): RunRecord | undefined {
    const activeRun = state.snapshot?.active_run
    return activeRun && runIdOf(activeRun) === runId ? activeRun : undefined
  }

  function withLiveState(turn: TurnRecord): TurnRecord {
    const sources = turn.runs.map(runIdOf).flatMap(runId => {
      const events = liveRunOf(runId)?.events
      return [activeRunOf(runId), events?.[events.length - 1]]
    })
    if (!sources.some(Boolean)) return turn

    const held = overlays.get(turn)
    if (held?.sources.every((source, index) => source === sources[index])) return held.shown

    const { runEvents, runSessions, session, snapshot } = state
    const shown = applyRunEventsToTurn(turn, runEvents, runSessions, session?.id, snapshot?.active_run)
    overlays.set(turn, { sources, shown })
    return shown
  }

  return computed(() => {
    void state.liveRevision
    const turns = state.turns.slice()
    const unstoredRuns: RunRecord[] = []

    for (const runId of new Set([...Object.keys(state.runEvents), runIdOf(state.snapshot?.active_run)])) {
      if (!runId) continue
      const index = turnIndexes.value.get(runId)
      if (index !== undefined) {
        turns[index] = withLiveState(state.turns[index])
        continue
      }
      const live = liveRunOf(runId)
      const activeRun = activeRunOf(runId)
      if (live || activeRun) unstoredRuns.push((live ?? createLiveRun(runId)).reduce(activeRun))
    }
    for (const run of unstoredRuns) addUnstoredRun(turns, run)
    return turns
  })
}
