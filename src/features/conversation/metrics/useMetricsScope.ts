import { computed } from 'vue'
import { runIdOf, type RunRecord } from '@/services/api/records/runs'
import { useNextStore } from '@/stores/next'

export interface MetricsSubject {
  runs: readonly RunRecord[]
  sessionId?: string
}

/** Changes when the figures would be another turn's. The progress of the same runs leaves it alone. */
export function useMetricsScope(subject: MetricsSubject) {
  const next = useNextStore()
  return computed(() =>
    JSON.stringify([
      next.generation,
      next.sessionGeneration,
      subject.sessionId,
      next.pathKey,
      subject.runs.map(run => [runIdOf(run), run.included_run_ids]),
    ]),
  )
}
