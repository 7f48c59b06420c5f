/*
 * Checks cron times in three time zones, and that a late tick runs each due task once. The table
 * feeds nextTimes directly, while the last test starts a whole gateway and moves time on by
 * passing a later `now` to fireDue.
 */
import { expect, it, onTestFinished } from 'vitest'
import { startGateway } from '../index'
import { nextTimes } from './times'

it.each([
  ['working days start on Monday', '30 9 * * 0-4', 'Asia/Shanghai', '2025-05-16', ['05-16T01:30', '05-19T01:30']],
  ['6 is Sunday', '0 18 * * 6', 'Etc/UTC', '2025-05-16', ['05-18T18:00', '05-25T18:00']],
  ['steps and lists', '*/40 1,3 1 * *', 'Etc/UTC', '2025-05-16', ['06-01T01:00', '06-01T01:40']],
  ['a skipped time is left out', '30 2 * * *', 'America/New_York', '2025-03-08', ['03-08T07:30', '03-10T06:30']],
  ['a doubled time runs once', '30 1 * * *', 'America/New_York', '2025-11-02', ['11-02T05:30', '11-03T06:30']],
  ['a day that never comes', '0 0 30 2 *', 'Etc/UTC', '2025-05-16', []],
])('%s', (_name, cron, timezone, from, times) => {
  // The slice keeps month to minute, in UTC: 05-16T01:30 is 09:30 in Shanghai.
  expect(nextTimes({ kind: 'cron', cron, timezone }, Date.parse(from), 2).map(time => time.slice(5, 16))).toEqual(times)
})

it('runs the enabled tasks that are due, each once', async () => {
  const gateway = await startGateway()
  onTestFinished(() => gateway.close())
  const before = gateway.conversation.sessions().length
  const nextMonth = Date.now() + 30 * 86_400_000
  gateway.schedules.fireDue(nextMonth)
  await gateway.conversation.whenIdle()
  gateway.schedules.fireDue(nextMonth)
  // The second fireDue adds nothing, because the first moved each next_run_at past nextMonth.
  expect(gateway.conversation.sessions()).toHaveLength(before + 2)
})
