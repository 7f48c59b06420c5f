/** Checks the replies about the sandbox. */
import { amountOf, filledText, isRecord, type UnknownRecord } from '@/utils/values'
import { malformed, recordOf } from '../listReply'
import type { SandboxBilling, SandboxStatus } from '../records/sandbox'

/**
 * Keeps a group that was not sent apart from one with gaps: a value that is no record gives
 * undefined, while `{}` is still read and gives a record whose members are missing.
 */
function memberOf<Member>(value: unknown, read: (record: UnknownRecord) => Member): Member | undefined {
  return isRecord(value) ? read(value) : undefined
}

/**
 * The rate is the one member that may be a text or a number. Text is tried first, and `amountOf`
 * is asked only when there is none.
 */
function readBilling(billing: UnknownRecord): SandboxBilling {
  return {
    minute_billing_policy: filledText(billing.minute_billing_policy),
    rate_per_minute: filledText(billing.rate_per_minute) ?? amountOf(billing.rate_per_minute),
    mode: filledText(billing.mode),
    started_at: filledText(billing.started_at),
    active_ms: amountOf(billing.active_ms),
    billed_minutes: amountOf(billing.billed_minutes),
  }
}

/** Only the state is required; any other member of the wrong kind counts as missing. */
export function readSandboxStatus(reply: unknown): SandboxStatus {
  // An empty text still passes as a state, since only the type is tested.
  if (!isRecord(reply) || typeof reply.state !== 'string') throw new Error('沙箱状态暂不可用')
  // Built member by member, so a field that the gateway adds reaches no caller until it is named
  // here. `stale` is true only for a literal `true`; a missing or odd value gives false, not
  // undefined.
  return {
    state: reply.state,
    idle_seconds: amountOf(reply.idle_seconds),
    idle_deadline_at: filledText(reply.idle_deadline_at),
    server_time: filledText(reply.server_time),
    prewarm_until: filledText(reply.prewarm_until),
    configuration: memberOf(reply.configuration, size => ({
      cpu_cores: amountOf(size.cpu_cores),
      memory_bytes: amountOf(size.memory_bytes),
    })),
    metrics: memberOf(reply.metrics, metrics => ({
      cpu_percent: amountOf(metrics.cpu_percent),
      memory_percent: amountOf(metrics.memory_percent),
      memory_used_bytes: amountOf(metrics.memory_used_bytes),
      memory_limit_bytes: amountOf(metrics.memory_limit_bytes),
      sampled_at: filledText(metrics.sampled_at),
      stale: metrics.stale === true,
    })),
    storage: memberOf(reply.storage, storage => ({
      state: filledText(storage.state),
      used_bytes: amountOf(storage.used_bytes),
      sampled_at: filledText(storage.sampled_at),
    })),
    billing: memberOf(reply.billing, readBilling),
  }
}

/**
 * The caller takes the result for the stored setting, so an unreadable number fails instead of
 * falling back to a default. The test is against undefined, which lets a 0 from `amountOf`
 * through.
 */
export function readSavedIdleSeconds(reply: unknown): number {
  const seconds = amountOf(recordOf(reply).idle_seconds)
  if (seconds === undefined) throw malformed()
  return seconds
}
