import { isTerminalRunStatus, runIdOf, type RunRecord } from '@/services/api/records/runs'
import type { SessionRecord, SessionSnapshot } from '@/services/api/records/sessions'
import type { SessionOperationAction } from '../types'

/** What was on screen before a newer snapshot came. */
export interface ShownRun {
  session: SessionRecord | null
  runId: string | null
  status: string | undefined
}

/** Whether a newer snapshot means that the run changed or ended, so that the turns are out of date. */
export function needsRefreshAfterRun(before: ShownRun, { session, active_run: activeRun }: SessionSnapshot): boolean {
  const completions = (record: SessionRecord | null) => record?.activity?.completion_seq ?? 0
  if (completions(session) > completions(before.session)) return true
  if (!before.runId) return false

  const runId = session.active_run_id ?? (activeRun && runIdOf(activeRun))
  const hasJustEnded = isTerminalRunStatus(activeRun?.status) && !isTerminalRunStatus(before.status)
  return runId !== before.runId || hasJustEnded
}

export function hasMovedToAnotherPath(before: SessionRecord, after: SessionRecord): boolean {
  return Boolean(before.path_revision) && after.path_revision !== before.path_revision
}

/** "clone" or "fork" for a run that carries out such an operation; it is no answer of the agent. */
export function operationActionOf(run: RunRecord | null | undefined): SessionOperationAction | null {
  if (run?.session_operation !== true) return null
  return run.command === 'clone' || run.command === 'fork' ? run.command : null
}
