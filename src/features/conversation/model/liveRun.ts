import type { RunEvent, RunRecord } from '@/services/api/records/runs'
import { createRunFold } from './reducer/runFold'
import { foldEvent, pickNewerStage, recordOf } from './runReducer'

/**
 * The live events of one run, folded as they arrive, so that a run costs the same at its last event as at its first.
 * It changes in place and is not reactive: hold it shallowly and tell screens about changes yourself.
 */
export interface LiveRun {
  readonly runId: string
  /** In order of arrival, with at most one stage event. Always the same list; it grows. */
  readonly events: readonly RunEvent[]
  /** The run's terminal event is among the events. */
  readonly hasEnded: boolean
  /**
   * Takes one event; a stage event displaces the one held. False when nothing was taken: a stage that is older than
   * the one held, has no code, or comes after the end.
   */
  append(event: RunEvent): boolean
  /**
   * Equals `reduceRunEvents(events, runId, base)` without going through the events again, whatever the base.
   * Earlier results stay as they were, and blocks that did not change are the same objects as in them.
   */
  reduce(base?: RunRecord): RunRecord
}

export function createLiveRun(runId: string): LiveRun {
  const events: RunEvent[] = []
  const fold = createRunFold(runId)
  let stageEvent: RunEvent | undefined

  function hold(event: RunEvent): void {
    events.push(event)
    foldEvent(fold, event)
  }

  function replaceStageEvent(event: RunEvent): boolean {
    const stage = pickNewerStage(stageEvent?.stage, event.stage)
    if (!stage || stage === stageEvent?.stage || fold.terminalEvent) return false

    if (stageEvent) {
      // Searched from the end, this costs only the events that came since the last stage event.
      events.splice(events.lastIndexOf(stageEvent), 1)
      fold.stages.withdrawAnnouncement()
    }
    stageEvent = { ...event, stage }
    hold(stageEvent)
    return true
  }

  return {
    runId,
    events,
    get hasEnded() {
      return fold.terminalEvent !== undefined
    },
    append(event) {
      if (event.type === 'stage') return replaceStageEvent(event)
      hold(event)
      return true
    },
    reduce: (base = {}) => recordOf(fold, base),
  }
}
