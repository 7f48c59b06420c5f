/*
 * Turns an untyped request body into a checked SchedulePayload and works out when it would first
 * run. payloadOf stops at the first bad field and keeps only the rule that belongs to the kind.
 * firstRunOf takes its result and refuses a schedule with no time still to come.
 */
import type { ScheduleKind, SchedulePayload, ScheduleRule } from '../../src/services/api/records/schedules'
import { fieldsOf, integerField, invalid, textField, type Fields } from '../core/body'
import { Refusal } from '../core/routes'
import { isKnownZone, nextTime } from './times'

const Providers = ['feishu', 'dingtalk', 'weixin']

function ruleOf(kind: ScheduleKind, fields: Fields): ScheduleRule {
  if (kind === 'cron') return { cron: textField(fields, 'cron') }
  if (kind === 'date') return { run_at: textField(fields, 'run_at') }
  const seconds = integerField(fields, 'interval_seconds')
  // From one minute to 365 days, or 31,536,000 seconds, both ends included.
  if (seconds < 60 || seconds > 365 * 86_400) throw invalid('interval_seconds')
  return { interval_seconds: seconds }
}

/** The body that creating, updating and previewing have in common. */
export function payloadOf(body: unknown): SchedulePayload {
  const fields = fieldsOf(body)
  const kind = textField(fields, 'kind', /^(cron|date|interval)$/) as ScheduleKind
  const timezone = textField(fields, 'timezone')
  if (!isKnownZone(timezone)) throw invalid('timezone')
  const { providers } = fields
  if (!Array.isArray(providers) || !providers.every(provider => Providers.includes(provider)))
    throw invalid('providers')

  const texts = { title: textField(fields, 'title', /\S/), prompt: textField(fields, 'prompt', /\S/) }
  return { ...texts, kind, timezone, model_id: null, providers, ...ruleOf(kind, fields) }
}

export function firstRunOf(payload: SchedulePayload): string {
  // payloadOf takes cron as plain text, so its syntax is first checked here, when nextTime parses
  // it. A run_at that is past or unreadable gives null.
  const time = nextTime(payload, Date.now())
  if (!time) throw new Refusal(422, 'schedule_never_runs', '按此设置，任务不会再执行')
  return time
}
