/*
 * Fills one fixed user's planner with sample schedules, push targets and four weeks of run
 * history. seedSchedules adds each task, asks nextTimes when it would have run, and gives each
 * past time an outcome that outcomeOf picks by its age. Session ids are looked up by title, so the
 * sample conversations must exist before this runs, or the records carry no link.
 */
import type { Schedule, ScheduleOccurrence } from '../../src/services/api/records/schedules'
import type { ConversationControls } from '../conversation'
import { DAY_MS } from '../core/time'
import type { Planners } from './state'
import { nextTime, nextTimes } from './times'

const USER_ID = 1001
const HISTORY_DAYS = 28

type SampleTask = Pick<Schedule, 'title' | 'prompt' | 'kind'> & Partial<Schedule>

/**
 * `now` matters only to the last task, whose run_at is 19:30 UTC ten days earlier, inside the four
 * weeks of history.
 */
const sampleTasks = (now: number): SampleTask[] => [
  {
    title: '工作日盘前简报',
    prompt: '整理隔夜外盘、重要公告和今日经济数据，列出三条最值得关注的线索，并注明来源。',
    kind: 'cron',
    cron: '30 8 * * 0-4',
  },
  {
    title: '行业轮动周报',
    prompt: '复盘本周各行业的涨跌与资金流向，更新行业动量排名，并指出排名变化最大的三个行业。',
    kind: 'cron',
    cron: '0 18 * * 4',
    providers: ['feishu'],
  },
  {
    title: '股指期货基差监控',
    prompt: '计算 IF、IC、IM 各合约的年化升贴水，贴水超过 10% 时说明原因。',
    kind: 'interval',
    interval_seconds: 4 * 3600,
    enabled: false,
  },
  {
    title: '议息会议点评',
    prompt: '阅读最新的议息声明，总结措辞变化及其对 A 股和人民币汇率的可能影响。',
    kind: 'date',
    timezone: 'America/New_York',
    run_at: new Date(Math.floor(now / DAY_MS - 10) * DAY_MS + 19.5 * 3_600_000).toISOString(),
  },
]

/** `age` counts the task's runs from the newest. */
function outcomeOf(task: Schedule, age: number, session_id?: string): Omit<ScheduleOccurrence, 'id'> {
  const completed = { status: 'done', run_status: 'completed' }
  if (task.providers.length > 0) {
    // The run and its delivery are separate results: the newest run completes but its message
    // fails to go out, while older ones are delivered.
    const result = age === 0 ? { status: 'failed', error: '渠道接口超时，消息未能送达' } : { status: 'delivered' }
    const delivery = { provider: task.providers[0], execution_status: 'completed', run_id: `sample-${age}`, session_id }
    return { ...completed, deliveries: [{ ...delivery, ...result }] }
  }
  // Only tasks without providers get here: their third newest run failed and their seventh newest
  // was skipped.
  if (age === 2) return { status: 'failed', error: '算力余额不足，请充值后重试。', deliveries: [] }
  if (age === 6) return { status: 'skipped', skip_reason: '上一次执行尚未结束，本次已跳过', deliveries: [] }
  return { ...completed, session_id, deliveries: [] }
}

/** Four tasks and their last four weeks. The records lead to sample conversations on the same subjects. */
export function seedSchedules(planners: Planners, conversation: ConversationControls): void {
  const now = Date.now()
  const planner = planners.of(USER_ID)
  const sessionAbout = (title: string) => conversation.sessions(USER_ID).find(session => session.title === title)?.id
  // Matched to the tasks by index, so only the first two tasks have a conversation to link to.
  const sessionIds = [sessionAbout('今日盘面'), sessionAbout('行业轮动月度复盘')]

  planner.targets = [
    { provider: 'feishu', bound: true, push_state: 'ready' },
    { provider: 'dingtalk', bound: true, requires_pairing: true, push_state: 'needs_pairing' },
    { provider: 'weixin', bound: false, push_state: 'unbound' },
  ]
  for (const [index, sample] of sampleTasks(now).entries()) {
    // The sample is spread last, so its own timezone, providers or enabled replace these defaults.
    const task = { id: planners.nextId('schedule'), timezone: 'Asia/Shanghai', providers: [], enabled: true, ...sample }
    planner.tasks.push({ ...task, version: 1, next_run_at: nextTime(task, now) })
    if (!task.enabled) continue

    // Asking for 28 times covers a daily task. A weekly one would reach about 24 weeks into the
    // future, so later times are filtered out.
    const times = nextTimes(task, now - HISTORY_DAYS * DAY_MS, HISTORY_DAYS).filter(time => Date.parse(time) <= now)
    for (const [age, scheduled_at] of times.reverse().entries()) {
      const record = { id: planners.nextId('occurrence'), schedule_id: task.id, title: task.title, scheduled_at }
      planner.occurrences.push({ ...record, ...outcomeOf(task, age, sessionIds[index]) })
    }
  }
  // The tasks' histories were added one after another; comparing the time strings in reverse
  // merges them, newest first.
  planner.occurrences.sort((a, b) => b.scheduled_at!.localeCompare(a.scheduled_at!))
}
