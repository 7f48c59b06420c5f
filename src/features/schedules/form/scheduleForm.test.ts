/*
 * Exercises the path between a stored task, the editable form and the payload in both directions.
 * Tables cover forms that are sent, forms that are stopped with messages, and stored tasks that
 * are described and then saved unchanged; a last test covers the time zone options. Wherever a
 * start date is checked, a fixed clock is passed in, so the results do not depend on the day of
 * the run.
 */
import { describe, expect, it } from 'vitest'
import type { Schedule } from '@/services/api/records/schedules'
import { defaultScheduleForm, describeScheduleRule, scheduleToForm, type ScheduleForm } from './scheduleForm'
import { scheduleFormToPayload, validateScheduleForm } from './schedulePayload'
import { scheduleZoneOptions } from './zoneOptions'

/**
 * This is 08:00 in Asia/Shanghai. A start at 08:01 there lies one minute ahead and passes, while
 * one at 08:00 equals the clock and is refused as past.
 */
const NOW = Date.parse('2025-01-01T00:00:00Z')
const common = { title: '简报', prompt: '汇总', timezone: 'Asia/Shanghai', providers: [] }

/**
 * The blanks around the title and the line break after the prompt are deliberate: the payload is
 * expected to hold the trimmed texts of common.
 */
const aForm = (fields: Partial<ScheduleForm>) => ({
  ...defaultScheduleForm,
  title: ' 简报 ',
  prompt: '汇总\n',
  ...fields,
})
const aTask = (fields: Partial<Schedule>): Schedule => ({ id: 's', kind: 'cron', enabled: true, ...common, ...fields })

describe('a form', () => {
  it.each<[Partial<ScheduleForm>, object]>([
    [{ providers: ['feishu'] }, { cron: '0 8 * * *' }],
    [{ cronPreset: 'weekdays', dailyTime: '09:30' }, { cron: '30 9 * * 0-4' }],
    [{ cronPreset: 'weekly', weekDay: '6', dailyTime: '18:05' }, { cron: '5 18 * * 6' }],
    [{ cronPreset: 'advanced', cron: ' 0  */2 * * * ' }, { cron: '0  */2 * * *' }],
    [{ kind: 'interval', interval: '1.1' }, { interval_seconds: 3960 }],
    [{ kind: 'interval', interval: '365', intervalUnit: 86400 }, { interval_seconds: 31_536_000 }],
    [{ kind: 'date', runDate: '2025-01-01', runTime: '08:01' }, { run_at: '2025-01-01T00:01:00.000Z' }],
  ])('%j is sent as %j', (fields, rule) => {
    const form = aForm(fields)
    expect(validateScheduleForm(form, NOW)).toEqual({})
    // The providers from common are empty even for the row with feishu, because the default
    // deliveryMode is not "im" and the chosen channels are then left out.
    expect(scheduleFormToPayload(form, NOW)).toEqual({ ...common, kind: form.kind, model_id: null, ...rule })
  })

  it.each<[Partial<ScheduleForm>, object]>([
    [
      { title: ' ', prompt: '' },
      { title: '请填写任务名称。', prompt: '请填写发给 AI 的任务提示词。' },
    ],
    [{ timezone: 'Mars/Base', kind: 'date', runDate: '2030-01-01' }, { timezone: '请选择有效时区。' }],
    [{ dailyTime: '08:75' }, { dailyTime: '请选择有效的重复时间。' }],
    [{ cronPreset: 'advanced', cron: ' ' }, { cron: '请填写 Cron 表达式。' }],
    [{ cronPreset: 'advanced', cron: '0 8 * *' }, { cron: 'Cron 请使用五段格式：分 时 日 月 周。' }],
    [{ kind: 'interval', interval: '59', intervalUnit: 1 }, { interval: '重复间隔需为 60 秒至 365 天之间的整数。' }],
    [
      { kind: 'date', runTime: '' },
      { runDate: '请选择开始日期。', runTime: '请选择有效的开始时间。' },
    ],
    [{ kind: 'date', runDate: '2025-01-01' }, { runDate: '开始时间必须晚于当前时间。' }],
    [
      { kind: 'date', runDate: '2025-03-09', runTime: '02:30', timezone: 'America/New_York' },
      { runTime: '所选时间在此时区不存在，请换一个时间' },
    ],
  ])('%j is stopped with %j', (fields, messages) => {
    expect(validateScheduleForm(aForm(fields), NOW)).toEqual(messages)
    // The pattern looks only at the last character, so it checks that sending is refused and how
    // the message ends, not which problem is named.
    expect(() => scheduleFormToPayload(aForm(fields), NOW)).toThrow(/[^。]$/)
  })

  it('notices a missing channel only when it is sent', () => {
    // No clock is passed here: the form keeps the daily rule, which does not look at the current
    // time.
    const form = aForm({ deliveryMode: 'im' })
    expect(validateScheduleForm(form)).toEqual({})
    expect(() => scheduleFormToPayload(form)).toThrow('请至少选择一个 IM 投递渠道')
  })
})

// Days count from 0 for Monday, so "2" reads 周三, while "1-5" and "7" fit no preset and keep their
// raw text. 604800 seconds divide evenly by a day and read as 7 天; 90 seconds do not divide by a
// minute and stay in seconds.
it.each<[Partial<Schedule>, string]>([
  [{ kind: 'date', run_at: '2025-06-01T01:00:00.000Z' }, '单次执行 · 2025/06/01 09:00'],
  // The second 01:30 of that night.
  [{ kind: 'date', run_at: '2027-11-07T06:30:20.000Z', timezone: 'America/New_York' }, '单次执行 · 2027/11/07 01:30'],
  [{ kind: 'interval', interval_seconds: 604_800 }, '每 7 天 · Asia/Shanghai'],
  [{ kind: 'interval', interval_seconds: 90 }, '每 90 秒 · Asia/Shanghai'],
  [{ cron: '0 8 * * *', providers: ['weixin'] }, '每天 08:00 · Asia/Shanghai'],
  [{ cron: '30 9 * * 0-4' }, '工作日 09:30 · Asia/Shanghai'],
  [{ cron: '5 7 * * 2' }, '每周三 07:05 · Asia/Shanghai'],
  [{ cron: '0 8 * * 1-5' }, '自定义规则 0 8 * * 1-5 · Asia/Shanghai'],
  [{ cron: '0 8 * * 7' }, '自定义规则 0 8 * * 7 · Asia/Shanghai'],
  [{ cron: '0 8 1 * *' }, '自定义规则 0 8 1 * * · Asia/Shanghai'],
])('the task %j reads "%s" and is saved unchanged', (fields, description) => {
  // A payload has no id and no enabled flag, so both are removed before the comparison. The row
  // with 20 seconds passes only if the stored instant is kept, since the form's date and time end
  // at the minute.
  const { id, enabled, ...stored } = aTask(fields)
  expect(describeScheduleRule(aTask(fields))).toBe(description)
  expect(scheduleFormToPayload(scheduleToForm(aTask(fields)), NOW)).toEqual({ ...stored, model_id: null })
})

it('offers the well-known cities first in Chinese order, then every zone and the unknown one of the task', () => {
  // Offsets are taken at NOW, in January, so America/St_Johns is expected at its winter offset of
  // UTC-03:30.
  const options = scheduleZoneOptions('Mars/Base', NOW)
  // The cities fill indexes 0 to 20, and index 21 is the first of the plain zones.
  const cities = options.slice(0, 21).map(option => option.label)
  const find = (zone: string) => options.find(option => option.value === zone)

  expect(cities).toEqual([...cities].sort(new Intl.Collator('zh-CN').compare))
  // As many distinct values as options means that no city is offered again among the zones.
  expect(new Set(options.map(option => option.value)).size).toBe(options.length)
  expect(options[21].label).toBe('Africa/Abidjan（UTC+00:00）')
  expect(find('America/St_Johns')?.label).toBe('America/St Johns（UTC-03:30）')
  expect(find('Asia/Kathmandu')?.searchText).toContain('加德满都 UTC+0545 UTC+5:45')
  expect(find('Mars/Base')?.label).toBe('Mars/Base（UTC 偏移未知）')
})
