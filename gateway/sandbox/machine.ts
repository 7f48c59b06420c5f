/*
 * Works out a sandbox's state, idle deadline and active time from stored instants and the set of
 * open runs. Callers pass in `now`, which must not go backwards between calls. Starting a run or
 * prewarming goes through `wake`, which begins a new period if the machine is down; the last run's
 * end starts the idle countdown.
 */
import type { SandboxBilling } from '../../src/services/api/records/sandbox'
import { isoTime } from '../core/time'

const START_MS = 2_000
const STOP_MS = 2_000

export const MachineSize = { cpu_cores: 2, memory_bytes: 4 * 1024 ** 3 }
export const MinuteBilling = { minute_billing_policy: 'active_minute_v1', rate_per_minute: '0.01' }

type MachineState = 'not_started' | 'starting' | 'running' | 'idle' | 'stopping'

/** One user's sandbox. Its state follows from a few instants, so it needs no timer. */
export class Machine {
  idleSeconds = 300
  idleUntil = -Infinity
  prewarmUntil = -Infinity
  private readyAt = -Infinity
  private readonly runs = new Set<string>()
  private firstRunAt: number | undefined
  private busySince = 0
  private earlierActiveMs = 0

  /**
   * The order matters: a run that has begun still shows as starting until the machine is ready.
   */
  stateAt(now: number): MachineState {
    if (now < this.readyAt) return 'starting'
    if (this.runs.size > 0) return 'running'
    if (now < this.idleUntil) return 'idle'
    return now < this.idleUntil + STOP_MS ? 'stopping' : 'not_started'
  }

  prewarm(now: number): void {
    this.wake(now)
    if (this.firstRunAt === undefined) this.prewarmUntil = this.idleUntil
  }

  startRun(runId: string, now: number): void {
    this.wake(now)
    this.prewarmUntil = -Infinity
    this.firstRunAt ??= now
    if (this.runs.size === 0) this.busySince = now
    this.runs.add(runId)
  }

  endRun(runId: string, now: number): void {
    // Unknown runs are ignored, and while others go on the busy stretch stays open.
    if (!this.runs.delete(runId) || this.runs.size > 0) return
    this.earlierActiveMs += now - this.busySince
    this.countIdleTimeFrom(now)
  }

  setIdleSeconds(seconds: number, now: number): void {
    this.idleSeconds = seconds
    if (this.isUp(now)) this.countIdleTimeFrom(now)
  }

  /** Since it last started. Runs side by side count once. */
  useAt(now: number): Pick<SandboxBilling, 'started_at' | 'active_ms' | 'billed_minutes'> {
    const active_ms = this.earlierActiveMs + (this.runs.size > 0 ? now - this.busySince : 0)
    const started_at = this.firstRunAt === undefined ? null : isoTime(this.firstRunAt)
    return { started_at, active_ms, billed_minutes: Math.ceil(active_ms / 60_000) }
  }

  isUp(now: number): boolean {
    return this.runs.size > 0 || now < this.idleUntil
  }

  private wake(now: number): void {
    // A stopping machine counts as down, so waking it takes a full start and resets its use.
    if (!this.isUp(now)) {
      this.readyAt = now + START_MS
      this.firstRunAt = undefined
      this.earlierActiveMs = 0
    }
    this.countIdleTimeFrom(now)
  }

  private countIdleTimeFrom(now: number): void {
    // Idle time counts from readiness: a prewarm at 0 is ready at 2,000 and, with 300 seconds,
    // idles until 302,000.
    this.idleUntil = Math.max(now, this.readyAt) + this.idleSeconds * 1000
  }
}
