/** A task as the user edits it, and how a stored task reads in those terms. */
import type { Schedule, ScheduleKind } from '@/services/api/records/schedules'
import { DEFAULT_ZONE, formatDateInZone, instantToZonedInput } from '../zonedTime/wallClock'

type CronPreset = 'daily' | 'weekdays' | 'weekly' | 'advanced'

/**
 * The fields of all three kinds exist side by side, so changing the kind discards nothing. Only
 * those of the chosen kind are checked and sent.
 */
export interface ScheduleForm {
  title: string
  prompt: string
  kind: ScheduleKind
  runDate: string
  runTime: string
  /** When a stored one-off task starts. The date and time leave out its seconds, and in autumn stand for two instants. */
  storedStart?: string
  timezone: string
  /** The count of units, as typed. */
  interval: string
  /** Seconds per unit. */
  intervalUnit: number
  cronPreset: CronPreset
  dailyTime: string
  /** "0" is Monday. */
  weekDay: string
  /**
   * Sent only with the "advanced" preset; the others build their expression from dailyTime and
   * weekDay.
   */
  cron: string
  /**
   * The providers are sent only with "im".
   */
  deliveryMode: 'mirt' | 'im'
  providers: readonly string[]
}

export const defaultScheduleForm: Readonly<ScheduleForm> = {
  title: '',
  prompt: '',
  kind: 'cron',
  runDate: '',
  runTime: '08:00',
  timezone: DEFAULT_ZONE,
  interval: '1',
  intervalUnit: 3600,
  cronPreset: 'daily',
  dailyTime: '08:00',
  weekDay: '0',
  cron: '0 8 * * *',
  deliveryMode: 'mirt',
  providers: [],
}

export const ScheduleKinds: { value: ScheduleKind; label: string }[] = [
  { value: 'cron', label: '按日历重复' },
  { value: 'date', label: '单次执行' },
  { value: 'interval', label: '按间隔重复' },
]

export const CronPresets: { value: CronPreset; label: string }[] = [
  { value: 'daily', label: '每天' },
  { value: 'weekdays', label: '工作日' },
  { value: 'weekly', label: '每周' },
  { value: 'advanced', label: '自定义 Cron' },
]

/**
 * The order from small to large matters: intervalOf searches from the end for the largest unit
 * that fits and falls back on the first.
 */
export const IntervalUnits = [
  { value: 1, label: '秒' },
  { value: 60, label: '分钟' },
  { value: 3600, label: '小时' },
  { value: 86400, label: '天' },
]

/** The gateway counts from Monday, where most cron programs count from Sunday. */
export const WeekdayLabels = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']
/**
 * Used both to write and to recognize the preset, and compared as text: "0,1,2,3,4" means the same
 * days but is treated as a custom expression.
 */
export const WORKING_DAYS = '0-4'

/**
 * Trimming comes first because a leading blank would count as an extra, empty field. An empty text
 * still yields one field.
 */
export function cronFields(cron: string): string[] {
  return cron.trim().split(/\s+/)
}

/**
 * Picks the largest unit that divides the seconds without a rest: 5400 is no whole number of hours
 * and becomes 90 分钟, while 604800 becomes 7 天. A missing or zero interval counts as one hour.
 */
function intervalOf(schedule: Schedule) {
  const seconds = schedule.interval_seconds || 3600
  const unit = [...IntervalUnits].reverse().find(({ value }) => seconds % value === 0) ?? IntervalUnits[0]
  return { count: seconds / unit.value, unit }
}

/**
 * Recognizes a plain minute and hour with any day and month: "30 9 * * 0-4" becomes weekdays at
 * 09:30. "0 8 1 * *" fails the pattern and is advanced with the default time. "0 8 * * 7" matches,
 * but 7 is no day from 0 to 6, so it is advanced as well.
 */
function recognizePreset(cron: string): Pick<ScheduleForm, 'cronPreset' | 'dailyTime' | 'weekDay'> {
  const advanced = { cronPreset: 'advanced', dailyTime: defaultScheduleForm.dailyTime, weekDay: '0' } as const
  const match = /^(\d{1,2}) (\d{1,2}) \* \* (\S+)$/.exec(cronFields(cron).join(' '))
  if (!match) return advanced

  const [, minute, hour, days] = match
  const timed = { ...advanced, dailyTime: `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}` }
  if (days === '*') return { ...timed, cronPreset: 'daily' }
  if (days === WORKING_DAYS) return { ...timed, cronPreset: 'weekdays' }
  return /^[0-6]$/.test(days) ? { ...timed, cronPreset: 'weekly', weekDay: days } : timed
}

/** Throws for a one-off task in a zone that this device does not know. */
export function scheduleToForm(schedule: Schedule): ScheduleForm {
  const { title, prompt, kind, timezone, providers, cron = '' } = schedule
  // The text has the shape "2025-06-01T09:00", from which the date and the time are cut by
  // position. If it is empty, the date stays empty and the time falls back to 08:00.
  const localStart = instantToZonedInput(schedule.run_at ?? '', timezone)
  const { count, unit } = intervalOf(schedule)
  return {
    title,
    prompt,
    kind,
    timezone,
    runDate: localStart.slice(0, 10),
    runTime: localStart.slice(11, 16) || defaultScheduleForm.runTime,
    storedStart: schedule.run_at,
    interval: String(count),
    intervalUnit: unit.value,
    cron,
    ...recognizePreset(cron),
    deliveryMode: providers.length > 0 ? 'im' : 'mirt',
    providers: [...providers],
  }
}

/** "工作日 09:30 · Asia/Shanghai" */
export function describeScheduleRule(schedule: Schedule): string {
  const { kind, timezone, cron = '' } = schedule
  if (kind === 'date') return `单次执行 · ${formatDateInZone(schedule.run_at, timezone)}`
  if (kind === 'interval') {
    const { count, unit } = intervalOf(schedule)
    return `每 ${count} ${unit.label} · ${timezone}`
  }
  // Uses the same recognition as scheduleToForm, so a task is described in the terms in which its
  // form opens.
  const { cronPreset, dailyTime, weekDay } = recognizePreset(cron)
  // Has to come before the lookup below, which has no entry for "advanced".
  if (cronPreset === 'advanced') return `自定义规则 ${cron} · ${timezone}`
  const days = { daily: '每天', weekdays: '工作日', weekly: `每${WeekdayLabels[Number(weekDay)]}` }[cronPreset]
  return `${days} ${dailyTime} · ${timezone}`
}
