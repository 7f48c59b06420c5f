/** Runs tasks, when they are due or when asked: each run is a new conversation that the agent answers. */
import type { Schedule, ScheduleOccurrence, ScheduleRunResult } from '../../src/services/api/records/schedules'
import type { ConversationControls } from '../conversation'
import type { Planner, Planners } from './state'
import { nextTime } from './times'

const TICK_MS = 1000

export function createRunner(planners: Planners, conversation: ConversationControls) {
  // Occurrences still being answered, by run id. They are the same objects as in the planner's
  // list, so changing one when its run ends also changes the history.
  const running = new Map<string | undefined, ScheduleOccurrence>()

  function run({ userId, occurrences }: Planner, task: Schedule, scheduledAt: string): ScheduleRunResult {
    const record = {
      id: planners.nextId('occurrence'),
      schedule_id: task.id,
      title: task.title,
      scheduled_at: scheduledAt,
    }
    // The check goes by task, so different tasks may run side by side. A skipped run is still
    // recorded, but starts no conversation.
    if ([...running.values()].some(other => other.schedule_id === task.id)) {
      const reason = '上一次执行尚未结束，本次已跳过'
      occurrences.unshift({ ...record, status: 'skipped', skip_reason: reason, deliveries: [] })
      return { status: 'skipped', reason }
    }

    const session_id = conversation.seedSession({ userId, title: task.title })
    const run_id = conversation.sendFromElsewhere(session_id, task.prompt)
    const deliveries = task.providers.map(provider => ({
      provider,
      status: 'pending',
      execution_status: 'running',
      run_id,
    }))
    const occurrence = { ...record, status: 'running', session_id, deliveries }
    occurrences.unshift(occurrence)
    running.set(run_id, occurrence)
    return { status: 'queued' }
  }

  /** Runs every enabled task whose time has come by `now`, once however many of its times have passed. */
  function fireDue(now = Date.now()): void {
    for (const planner of planners.all()) {
      for (const task of planner.tasks) {
        if (!task.enabled || !task.next_run_at || Date.parse(task.next_run_at) > now) continue
        run(planner, task, task.next_run_at)
        // Counted from now and not from the missed time: a 60-second task that is ten minutes late
        // runs once and is next due 60 seconds after now. A date task gets null and is not due
        // again. This also moves on after a skipped run.
        task.next_run_at = nextTime(task, now)
      }
    }
  }

  conversation.onRunEnd((_userId, { id, status, error }) => {
    const occurrence = running.get(id)
    // A run that is not in the map was not started here and is left alone.
    if (!occurrence) return
    running.delete(id)
    Object.assign(occurrence, { status: 'done', run_status: status, run: { status, error } })
    for (const delivery of occurrence.deliveries) {
      // The occurrence is done whatever the result, which stays in run_status. Only a completed
      // run marks its deliveries as delivered.
      Object.assign(delivery, { execution_status: status, status: status === 'completed' ? 'delivered' : 'none' })
    }
  })

  // unref lets the process exit while the ticker is still set.
  const ticker = setInterval(() => fireDue(), TICK_MS).unref()
  return { run, fireDue, close: () => clearInterval(ticker) }
}
