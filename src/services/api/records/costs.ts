/** What the runs of a session cost. Amounts and prices are decimal texts, and each is checked where it is read. */
import { isRecord, recordsIn } from '@/utils/values'

/** Per million tokens. */
interface DisplayPricing {
  /** "CNY" or "USD". */
  currency?: string
  input?: string
  cache_read?: string
  cache_write?: string
  output?: string
  /** "included": cache writes cost the input price. */
  cache_write_billing?: string
  /** A second price for cache writes, which the token counters do not tell apart. */
  cache_write_1h?: unknown
}

/** The bill of one physical run. */
export interface RunCostRecord {
  run_id?: string
  root_turn_id?: string
  inherited_partial?: boolean
  /** "off" and "shadow" charge nothing. */
  billing_mode?: string
  billing_state?: string
  /** The amount is final. */
  billing_complete?: boolean
  /** "snapshot": the prices frozen for this turn. "current": today's. */
  rule_source?: string
  amount_compute?: string
  settled_amount_compute?: string
  model_amount_compute?: string
  search_amount_compute?: string
  search_count?: number
  fetch_amount_compute?: string
  fetch_count?: number
  display_pricing?: DisplayPricing
  cny_to_compute?: string
  usd_to_compute?: string
}

interface SessionCosts {
  session_id: unknown
  current_path_id: unknown
  runs: RunCostRecord[]
}

export function readSessionCosts(reply: unknown): SessionCosts {
  if (!isRecord(reply) || !Array.isArray(reply.runs)) throw new Error('算力账单的格式不正确')
  return { session_id: reply.session_id, current_path_id: reply.current_path_id, runs: recordsIn(reply.runs) }
}
