/** Scheduled tasks, their executions and the IM channels. */
import type { Schedule } from '../../src/services/api/records/schedules'
import type { ConversationControls } from '../conversation'
import { limitOf } from '../core/paging'
import { fieldsOf, invalid, textField } from '../core/body'
import { Ledger } from '../core/ledger'
import { pageAfter } from '../core/newestFirst'
import { Refusal, type Call, type Routes } from '../core/routes'
import { firstRunOf, payloadOf } from './payload'
import { createRunner } from './runner'
import { seedSchedules } from './samples'
import { createPlanners } from './state'
import { nextTime, nextTimes } from './times'

interface SchedulesSetup {
  routes: Routes
  conversation: ConversationControls
  sampleData: boolean
}

const PREVIEW_COUNT = 3
const DELIVERY_MS = 1500

export function createSchedules({ routes, conversation, sampleData }: SchedulesSetup) {
  const planners = createPlanners()
  const runner = createRunner(planners, conversation)
  // Keyed by user and request id, so that a repeated create finds its first result and two users'
  // equal ids stay apart.
  const created = new Map<string, Schedule>()
  const deliveryTimers: NodeJS.Timeout[] = []
  if (sampleData) seedSchedules(planners, conversation)

  // Looks just among the caller's own tasks, so another user's id gets the same 404 as one that
  // doesn't exist.
  function taskOf({ user, params }: Call): Schedule {
    const task = planners.of(user.id).tasks.find(candidate => candidate.id === params.id)
    if (!task) throw new Refusal(404, 'schedule_not_found', '定时任务不存在或已删除')
    return task
  }

  // Changes a task if the caller has seen its latest version. `fields` runs after that check, on
  // the task as it stands. The record is changed in place, since the user's list and `created`
  // hold the same object, and the version goes up by one: a client that sent 4 must send 5 next
  // time.
  function change(call: Call, fields: (task: Schedule) => Partial<Schedule>): Schedule {
    const task = taskOf(call)
    if (fieldsOf(call.body).expected_version !== task.version) {
      throw new Refusal(409, 'schedule_version_conflict', '任务已被其他端更新，请刷新后重试')
    }
    return Object.assign(task, fields(task), { version: task.version! + 1 })
  }

  routes.add('GET', 'schedules', ({ user }) => ({ schedules: planners.of(user.id).tasks }))
  routes.add('GET', 'schedules/:id', taskOf)
  routes.add('GET', 'channel-targets', ({ user }) => ({ channels: planners.of(user.id).targets }))
  routes.add('POST', 'schedules/preview', ({ body }) => ({
    times: nextTimes(payloadOf(body), Date.now(), PREVIEW_COUNT),
  }))

  routes.add('POST', 'schedules', ({ user, body }) => {
    const key = `${user.id}:${textField(fieldsOf(body), 'client_request_id', /./)}`
    // A repeat gets the stored task with any later changes, and its payload isn't read again.
    if (created.has(key)) return created.get(key)
    const payload = payloadOf(body)
    const task = {
      ...payload,
      next_run_at: firstRunOf(payload),
      id: planners.nextId('schedule'),
      enabled: true,
      version: 1,
    }
    planners.of(user.id).tasks.unshift(task)
    created.set(key, task)
    return task
  })

  routes.add('PUT', 'schedules/:id', call => {
    const payload = payloadOf(call.body)
    // `Object.assign` copies undefined values too, so these clear the rule of the earlier kind. A
    // task that goes from `cron` to `interval_seconds` would otherwise keep both.
    const noRule = { cron: undefined, run_at: undefined, interval_seconds: undefined }
    return change(call, () => ({ ...noRule, ...payload, next_run_at: firstRunOf(payload) }))
  })

  routes.add('PATCH', 'schedules/:id', call => {
    const { enabled } = fieldsOf(call.body)
    if (typeof enabled !== 'boolean') throw invalid('enabled')
    // What a repeating task missed while it was paused is not made up for.
    const nextRunOf = (task: Schedule) =>
      enabled && task.kind !== 'date' ? nextTime(task, Date.now()) : task.next_run_at
    // A one-time task keeps its instant when it is switched on again, and any task keeps its
    // `next_run_at` when it is paused.
    return change(call, task => ({ enabled, next_run_at: nextRunOf(task) }))
  })

  routes.add('DELETE', 'schedules/:id', call => {
    const { tasks } = planners.of(call.user.id)
    // `taskOf` throws for an unknown task before `splice` runs. Without that, an index of -1 would
    // remove the last task in the list.
    tasks.splice(tasks.indexOf(taskOf(call)), 1)
    return {}
  })

  // A run by hand, dated with the present instant; it goes through the same runner as `fireDue`.
  new Ledger(routes).addOnce('schedules/:id/runs', call =>
    runner.run(planners.of(call.user.id), taskOf(call), new Date().toISOString()),
  )

  routes.add('GET', 'schedule-occurrences', ({ user, query }) => {
    const scheduleId = query.get('schedule_id')
    // A missing or empty `schedule_id` keeps the records of every task.
    const all = planners.of(user.id).occurrences.filter(record => !scheduleId || record.schedule_id === scheduleId)
    const { page, next_cursor } = pageAfter(all, query.get('cursor'), limitOf(query, 20))
    return { occurrences: page, next_cursor }
  })

  // Answers while the delivery is still submitting; the timer marks that same record as delivered
  // 1.5 seconds later. An unknown occurrence and an unknown provider end in the same 404, and the
  // old error is cleared at once.
  routes.add('POST', 'schedule-occurrences/:id/deliveries/:provider/retry', ({ user, params }) => {
    const occurrence = planners.of(user.id).occurrences.find(record => record.id === params.id)
    const delivery = occurrence?.deliveries.find(candidate => candidate.provider === params.provider)
    if (!delivery) throw new Refusal(404, 'not_found', 'Not found')
    Object.assign(delivery, { status: 'submitting', error: undefined })
    deliveryTimers.push(setTimeout(() => (delivery.status = 'delivered'), DELIVERY_MS))
    return {}
  })

  return {
    /** The stored records themselves: changing one is a change from another device. */
    tasks: (userId = 1001) => planners.of(userId).tasks,
    fireDue: runner.fireDue,
    // Stops the runner and any delivery still waiting, so no timer changes a record after closing.
    // Clearing a timer that has already fired does nothing.
    close() {
      runner.close()
      deliveryTimers.forEach(clearTimeout)
    },
  }
}
