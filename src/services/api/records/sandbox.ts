/** The machine on which a user's agent works. Times are ISO texts on the server's clock. */

export interface SandboxBilling {
  minute_billing_policy?: string
  /** Compute units. */
  rate_per_minute?: string | number
  /** "off", "shadow" (recorded, not charged) or "enforced". */
  mode?: string
  /** Null until the first real task. */
  started_at?: string | null
  active_ms?: number
  billed_minutes?: number
}

export interface SandboxStatus {
  /** "not_started", "starting", "running", "idle", "stopping" or "error". */
  state: string
  /** How long it stays up without work. */
  idle_seconds?: number
  idle_deadline_at?: string
  server_time?: string
  prewarm_until?: string
  configuration?: { cpu_cores?: number; memory_bytes?: number }
  metrics?: {
    cpu_percent?: number
    memory_percent?: number
    memory_used_bytes?: number
    memory_limit_bytes?: number
    sampled_at?: string
    stale?: boolean
  }
  /** Of the user's home directory. Its state is "calculating", "stale" or "ready". */
  storage?: { state?: string; used_bytes?: number; sampled_at?: string }
  billing?: SandboxBilling
}
