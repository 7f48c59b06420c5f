import type { ResearchRun } from '@/services/api/records/research'
import { runKey } from '../../results/runIdentity'
import { isActiveRunStatus } from '../../results/runStatus'

/** What an event of the stream replaces without bringing any result. */
export const ProgressFields = [
  'progress',
  'execution_phase',
  'peak_rss_bytes',
  'updated_at',
  'event_seq',
  'research_cursor',
  'research_reset',
]

/** Its results are still to come, so placeholders stand in for them. */
export function isComputing(run: ResearchRun): boolean {
  return isActiveRunStatus(run.status) && !run.error
}

/** Changes whenever the results that the gateway holds for the run may have. */
export function resultSignature(run: ResearchRun): string {
  return JSON.stringify([runKey(run), run.status, run.result_versions])
}
