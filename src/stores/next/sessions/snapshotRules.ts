import { isTerminalRunStatus, runIdOf, type RunRecord } from '@/services/api/records/runs'
import type { SessionRecord, SessionSnapshot, TurnsPage } from '@/services/api/records/sessions'
import type { SessionOperationAction } from '../types'

/** What was on screen before a newer snapshot came. */
interface ShownRun {
  session: SessionRecord | null
  runId: string | null
  status: string | undefined
}

function activeRunIdOf({ session, active_run: activeRun }: SessionSnapshot): string {
  return session.active_run_id ?? runIdOf(activeRun)
}

/** Whether a newer snapshot means that the run changed or ended, so that the turns are out of date. */
export function needsRefreshAfterRun(before: ShownRun, snapshot: SessionSnapshot): boolean {
  const { session, active_run: activeRun } = snapshot
  const completions = (record: SessionRecord | null) => record?.activity?.completion_seq ?? 0
  if (completions(session) > completions(before.session)) return true
  if (!before.runId) return false

  const hasJustEnded = isTerminalRunStatus(activeRun?.status) && !isTerminalRunStatus(before.status)
  return activeRunIdOf(snapshot) !== before.runId || hasJustEnded
}

/** The page shows a run as going on that the snapshot knows nothing of: it ended between the two reads. */
export function lagsBehind({ turns }: TurnsPage, snapshot: SessionSnapshot): boolean {
  const newestRuns = turns[turns.length - 1]?.runs ?? []
  return newestRuns.some(run => !isTerminalRunStatus(run.status) && runIdOf(run) !== activeRunIdOf(snapshot))
}

export function hasMovedToAnotherPath(before: SessionRecord, after: SessionRecord): boolean {
  return Boolean(before.path_revision) && after.path_revision !== before.path_revision
}

/** "clone" or "fork" for a run that carries out such an operation; it is no answer of the agent. */
export function operationActionOf(run: RunRecord | null | undefined): SessionOperationAction | null {
  if (run?.session_operation !== true) return null
  return run.command === 'clone' || run.command === 'fork' ? run.command : null
}
