/** Reads the times in the sandbox's status. */
import type { SandboxStatus } from '@/services/api/records/sandbox'

export const DEFAULT_IDLE_SECONDS = 300
const METRICS_LIFE_MS = 15_000

/**
 * Missing and unreadable times both give undefined, so callers can choose their own fallback with
 * `??`.
 */
export function instantOf(text: string | undefined): number | undefined {
  const instant = Date.parse(text ?? '')
  return Number.isNaN(instant) ? undefined : instant
}

export function idleDeadlineOf(status: SandboxStatus | null): number | undefined {
  return status?.state === 'idle' ? instantOf(status.idle_deadline_at) : undefined
}

export function secondsUntil(deadline: number, serverNow: number): number {
  // Rounds up, so 58.2 seconds count as 59 and 0 appears only once the deadline is reached.
  return Math.max(0, Math.ceil((deadline - serverNow) / 1000))
}

export function areMetricsStale(status: SandboxStatus | null, serverNow: number): boolean {
  // Without a sample time the age is 0, so only the `stale` flag can make such metrics stale.
  const sampledAt = instantOf(status?.metrics?.sampled_at) ?? serverNow
  return status?.metrics?.stale === true || serverNow - sampledAt > METRICS_LIFE_MS
}

export function isPrewarming(status: SandboxStatus, serverNow: number): boolean {
  // A missing time compares as now and therefore doesn't count as prewarming.
  return (instantOf(status.prewarm_until) ?? serverNow) > serverNow
}
