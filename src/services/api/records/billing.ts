/** Bills, the notifications about them and the activity of a year. Amounts are decimal texts of compute units. */
import type { ModelUsage } from './runs'

/** What a conversation run used. For the two fetch fields null is not the same as absent. */
export interface ConversationUse {
  request_count?: number
  model_name?: string
  model_id?: string
  usage?: ModelUsage | null
  model_amount?: string
  search_count?: number
  search_amount?: string
  fetch_count?: number | null
  fetch_amount?: string | null
}

export interface SandboxUse {
  minute_billing_policy?: string
  active_ms?: number
  online_ms?: number
  billed_minutes?: number
}

export interface BillingRequestItem {
  seq?: number
  kind?: string
  quantity?: number
  compute?: string
  usage?: ModelUsage
  reason?: string
  state?: string
}

interface WalletTransaction {
  type?: string
  minute?: number
  transaction_id?: string
}

export interface BillingEntry extends ConversationUse, SandboxUse {
  id?: string
  kind?: string
  category?: string
  purpose?: string
  state?: string
  /** "off" and "shadow" are computed but never charged. */
  mode?: string
  /** ISO text or epoch milliseconds, as all instants here. */
  created_at?: string | number

  amount?: string | null
  /** Null says that the gateway does not know; an absent field, that a settled bill was charged in full. */
  settled_amount?: string | null
  refunded_amount?: string | null
  rate_per_minute?: string | null

  run_id?: string
  runtime_ms?: number
  peak_rss_bytes?: number | null
  usage_complete?: boolean
  failure_category?: string
  transaction_count?: number
  transactions_tail?: WalletTransaction[]

  child_count?: number
  completed_child_count?: number
  children?: BillingEntry[]
  tuning_phase?: string
  candidate_index?: number

  sandbox_configuration?: { cpu_cores?: number; memory_bytes?: number }
  request_items?: BillingRequestItem[]
  display?: { web_search_unit_cny?: string; web_fetch_unit_cny?: string }
}

export interface BillPage {
  entries: BillingEntry[]
  next_cursor?: string | null
}

export interface BillingNotification extends ConversationUse, SandboxUse {
  id: string
  read_at?: string | number | null
  /** A list of its own, not that of the bills. */
  category?: string
  amount_compute?: string
  amount?: string
  billing_created_at?: string | number
}

export interface NotificationPage {
  notifications: BillingNotification[]
  next_cursor?: string | null
  read_watermark?: string | null
  unread_count: number
}

export type ActivityMetric = 'compute' | 'token' | 'factor' | 'strategy'

export interface ActivityDay {
  date: string
  compute?: string
  tokens?: number
  runs?: number
}

export interface ResearchCompute {
  compute_lifetime?: string
  compute_last_365_days?: string
  compute_last_7_days?: string
}

export interface UsageInsights {
  total_compute?: string
  peak_daily_compute?: string
  research_compute?: { factor?: ResearchCompute; strategy?: ResearchCompute }

  total_tokens?: number
  peak_daily_tokens?: number
  most_used_model?: { name?: string; count?: number }
  most_used_thinking?: { id?: string; count?: number }
  web_search_count?: number

  peak_daily_runs?: number
  peak_daily_runs_date?: string
  runs_today?: number
  runs_last_7_days?: number
  runs_last_30_days?: number
  total_runs?: number
  average_runs_on_active_days?: number
  active_days?: number
  positive_return_runs?: number
  versions_created?: number
  /** A fraction: 0.25 is 25 %. */
  max_total_return?: number
  max_peak_rss_bytes?: number
  avg_peak_rss_bytes?: number
}

export interface ActivityDetail {
  /** One for each calendar day, oldest first. */
  days: ActivityDay[]
  insights: UsageInsights
  start_date?: string
  end_date?: string
  summary_status?: string
  updated_at?: string | number
  timezone?: string
}
