/** What is wrong with a form, and what is sent for it. Messages beside a field end with "。", thrown ones do not. */
import { isTimeText } from '@/components/popups/calendar/dateText'
import { errorText } from '@/services/api/errorText'
import type { Schedule, SchedulePayload, ScheduleRule } from '@/services/api/records/schedules'
import { instantToZonedInput, isKnownZone, zonedLocalToUtc } from '../zonedTime/wallClock'
import { cronFields, WORKING_DAYS, type ScheduleForm } from './scheduleForm'

export type CheckedField = 'title' | 'prompt' | 'timezone' | 'cron' | 'dailyTime' | 'interval' | 'runDate' | 'runTime'
export type FieldMessages = Partial<Record<CheckedField, string>>

/**
 * Both limits are inclusive: 60 and 31536000 seconds pass, 59 does not. Problems.interval states
 * them in words and has to change with them.
 */
const MIN_INTERVAL_SECONDS = 60
const MAX_INTERVAL_SECONDS = 365 * 86400

/**
 * Stored without the final "。" because these texts are also thrown as they stand; the field
 * messages append it.
 */
const Problems = {
  cron: 'Cron 请使用五段格式：分 时 日 月 周',
  dailyTime: '请选择有效的重复时间',
  interval: '重复间隔需为 60 秒至 365 天之间的整数',
  past: '开始时间必须晚于当前时间',
}

const hasFiveFields = (cron: string) => cronFields(cron).length === 5

/** A task whose time was not changed keeps its instant. */
function startOf({ runDate, runTime, timezone, storedStart = '' }: ScheduleForm): string {
  const localText = `${runDate}T${runTime}`
  // The wall-clock text alone would lose the seconds and could not tell the two passes of a
  // repeated autumn hour apart. So a stored instant that still reads the same in the chosen zone
  // is kept: 2027-11-07T06:30:20Z in New York stays exactly that, not just some 01:30.
  const isStored = instantToZonedInput(storedStart, timezone) === localText
  return isStored ? new Date(storedStart).toISOString() : zonedLocalToUtc(localText, timezone)
}

/** Undefined unless the interval is a whole number of seconds within the limits. */
function intervalSeconds(form: ScheduleForm): number | undefined {
  // In floating point 1.1 hours would be 3960.0000000000005 seconds.
  const seconds = Number((Number(form.interval) * form.intervalUnit).toPrecision(15))
  // An empty text becomes 0 and letters become NaN, so both fail here. A fraction is fine if the
  // seconds come out whole: 1.5 minutes are 90 seconds.
  const isValid = Number.isInteger(seconds) && seconds >= MIN_INTERVAL_SECONDS && seconds <= MAX_INTERVAL_SECONDS
  return isValid ? seconds : undefined
}

function cronMessages(form: ScheduleForm): FieldMessages {
  if (form.cronPreset !== 'advanced') return isTimeText(form.dailyTime) ? {} : { dailyTime: `${Problems.dailyTime}。` }
  // Tested before the field count, which an empty text would fail too, with a less fitting
  // message.
  if (!form.cron.trim()) return { cron: '请填写 Cron 表达式。' }
  return hasFiveFields(form.cron) ? {} : { cron: `${Problems.cron}。` }
}

function startMessages(form: ScheduleForm, now: number): FieldMessages {
  const messages: FieldMessages = {}
  if (!form.runDate) messages.runDate = '请选择开始日期。'
  if (!isTimeText(form.runTime)) messages.runTime = '请选择有效的开始时间。'
  // A conversion needs a date, a time and a known zone. An unknown zone adds no message here
  // because validateScheduleForm reports it beside its own field.
  if (messages.runDate || messages.runTime || !isKnownZone(form.timezone)) return messages

  try {
    return Date.parse(startOf(form)) > now ? {} : { runDate: `${Problems.past}。` }
  } catch (failure) {
    // The wording decides the field: 02:30 on 2025-03-09 is skipped in New York, and its message,
    // containing "不存在", goes beside the time. Other failures go beside the date, so rewording that
    // error would move it.
    const message = errorText(failure)
    return message.includes('不存在') ? { runTime: message } : { runDate: message }
  }
}

/**
 * Only the chosen kind is checked, so leftovers of another kind block nothing. A valid interval is
 * at least 60 and therefore never falsy.
 */
function ruleMessages(form: ScheduleForm, now: number): FieldMessages {
  if (form.kind === 'cron') return cronMessages(form)
  if (form.kind === 'interval') return intervalSeconds(form) ? {} : { interval: `${Problems.interval}。` }
  return startMessages(form, now)
}

/** No message means that the form may be submitted. */
export function validateScheduleForm(form: ScheduleForm, now = Date.now()): FieldMessages {
  const messages: FieldMessages = {}
  if (!form.title.trim()) messages.title = '请填写任务名称。'
  if (!form.prompt.trim()) messages.prompt = '请填写发给 AI 的任务提示词。'
  if (!isKnownZone(form.timezone)) messages.timezone = '请选择有效时区。'
  // The two sets share no field, so merging loses no message. All problems are reported together,
  // whereas scheduleFormToPayload stops at the first.
  return { ...messages, ...ruleMessages(form, now) }
}

function cronOf(form: ScheduleForm): string {
  if (form.cronPreset === 'advanced') return form.cron.trim()
  if (!isTimeText(form.dailyTime)) throw new Error(Problems.dailyTime)
  // Number drops the leading zero and the minute goes first: "09:30" on weekdays becomes "30 9 * *
  // 0-4". recognizePreset pads the digits again when the task is read back.
  const [hour, minute] = form.dailyTime.split(':').map(Number)
  const days = { daily: '*', weekdays: WORKING_DAYS, weekly: form.weekDay }[form.cronPreset]
  return `${minute} ${hour} * * ${days}`
}

function ruleOf(form: ScheduleForm, now: number): ScheduleRule {
  if (form.kind === 'date') {
    const start = startOf(form)
    // Checked again when sending, as the clock may have passed the start since the form was
    // validated. A start equal to now is refused too.
    if (Date.parse(start) <= now) throw new Error(Problems.past)
    return { run_at: start }
  }
  if (form.kind === 'interval') {
    const seconds = intervalSeconds(form)
    if (!seconds) throw new Error(Problems.interval)
    return { interval_seconds: seconds }
  }
  const cron = cronOf(form)
  if (!hasFiveFields(cron)) throw new Error(Problems.cron)
  return { cron }
}

/** Throws an error whose message is for the user. */
export function scheduleFormToPayload(form: ScheduleForm, now = Date.now()): SchedulePayload {
  const { kind, timezone } = form
  const title = form.title.trim()
  const prompt = form.prompt.trim()
  if (!title || !prompt) throw new Error('请填写任务名称和执行内容')
  if (!isKnownZone(timezone)) throw new Error(`不支持的时区：${timezone}`)
  if (form.deliveryMode === 'im' && form.providers.length === 0) throw new Error('请至少选择一个 IM 投递渠道')

  // Channels that are still in the form after a switch away from "im" are dropped here.
  const providers = form.deliveryMode === 'im' ? [...form.providers] : []
  return { title, prompt, kind, timezone, model_id: null, providers, ...ruleOf(form, now) }
}

/** The same text for a payload and for the task that it was saved as. */
export function contentOf(saved: SchedulePayload | Schedule): string {
  const { title, prompt, kind, timezone, providers, run_at = '', interval_seconds, cron } = saved
  // A start is compared as a number, so 2025-01-01T00:01:00Z and 2025-01-01T08:01:00+08:00 count
  // as the same. Providers are compared in order. The schedule editor relies on this text to
  // recognize a save whose reply was lost, so a new field that users can edit belongs in it.
  const rule = { date: Date.parse(run_at), interval: interval_seconds, cron }[kind]
  return JSON.stringify([title, prompt, kind, timezone, providers, rule])
}
