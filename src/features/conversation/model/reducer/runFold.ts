/*
 * Defines the state that the events of one run build up, and creates it empty. The fold functions
 * receive this one object and change it in place, so events must be folded in order of arrival.
 */
import type { RunEvent, RunWarning } from '@/services/api/records/runs'
import { StageTrack } from './stages'
import { Timeline } from './timeline'
import { createUsageTally, type UsageTally } from './usageTally'

export type NumberedEvent = RunEvent & { seq: number }

/** Everything the events of one run have said so far. It holds nothing of the base record. */
export interface RunFold {
  readonly runId: string
  readonly timeline: Timeline
  readonly stages: StageTrack
  readonly usage: UsageTally
  readonly warnings: RunWarning[]
  /**
   * Deltas for these messages are dropped.
   */
  readonly endedMessageIds: Set<string>
  readonly pendingQuestionIds: Set<string>
  lastSeq: number
  hasMessageBoundaries: boolean
  /**
   * Stands in for the id that a delta or message end lacks.
   */
  currentMessageId?: string
  createdAt?: string
  rootTurnId?: string
  terminalEvent?: RunEvent
}

/**
 * Each call creates fresh collections, so runs share no state.
 */
export function createRunFold(runId: string): RunFold {
  return {
    runId,
    timeline: new Timeline(),
    stages: new StageTrack(),
    usage: createUsageTally(),
    warnings: [],
    endedMessageIds: new Set(),
    pendingQuestionIds: new Set(),
    lastSeq: 0,
    hasMessageBoundaries: false,
  }
}
