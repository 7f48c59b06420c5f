/** Scheduled tasks, their executions and the channels that receive their results. Times are ISO texts. */

export type ScheduleKind = 'cron' | 'date' | 'interval'

/** Exactly one of the three is set, as `kind` says. */
export interface ScheduleRule {
  /** Five fields. Week days run from Monday 0 to Sunday 6. */
  cron?: string
  run_at?: string
  interval_seconds?: number
}

export interface Schedule extends ScheduleRule {
  id: string
  title: string
  prompt: string
  kind: ScheduleKind
  timezone: string
  providers: string[]
  enabled: boolean
  version?: number
  /** Null for a one-off task that has run. */
  next_run_at?: string | null
}

export interface SchedulePayload extends ScheduleRule {
  title: string
  prompt: string
  kind: ScheduleKind
  timezone: string
  model_id: null
  /** None: the result goes to a conversation. */
  providers: string[]
}

export interface ChannelTarget {
  provider: string
  bound?: boolean
  requires_pairing?: boolean
  push_state?: string
  reason?: string
}

export interface OccurrenceDelivery {
  provider: string
  status?: string
  execution_status?: string
  run_id?: string
  session_id?: string
  execution_error?: string
  error?: string
}

export interface ScheduleOccurrence {
  id: string
  schedule_id?: string
  title?: string
  scheduled_at?: string
  status?: string
  /** Tells the outcome where `status` is only "done". */
  run_status?: string
  run?: { status?: string; error?: string }
  error?: string
  reason?: string
  skip_reason?: string
  session_id?: string
  deliveries: OccurrenceDelivery[]
}

export interface OccurrencePage {
  occurrences: ScheduleOccurrence[]
  next_cursor?: string | null
}

export interface ScheduleRunResult {
  status?: string
  error?: string
  reason?: string
}
