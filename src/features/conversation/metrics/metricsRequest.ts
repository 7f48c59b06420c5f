import type { AnchorRect } from '@/components/popups/placement'
import type { RunRecord } from '@/services/api/records/runs'

/** What a turn's button asks its host to show. */
export interface MetricsRequest {
  anchor: AnchorRect
  runs: readonly RunRecord[]
  sessionId?: string
}
