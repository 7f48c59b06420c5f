/*
 * Keeps each user's schedules in memory, behind one map and one counter. The planners handed out
 * are the live objects, so callers change the state by changing them.
 */
import type { ChannelTarget, Schedule, ScheduleOccurrence } from '../../src/services/api/records/schedules'

/** What the gateway holds for one user. Both lists have the newest first. */
export interface Planner {
  userId: number
  tasks: Schedule[]
  occurrences: ScheduleOccurrence[]
  targets: ChannelTarget[]
}

export function createPlanners() {
  const planners = new Map<number, Planner>()
  let lastNumber = 0

  function of(userId: number): Planner {
    const targets = ['feishu', 'dingtalk', 'weixin'].map(provider => ({
      provider,
      bound: false,
      push_state: 'unbound',
    }))
    // Asking for an unknown user creates an empty planner, so `of` has no missing case.
    if (!planners.has(userId)) planners.set(userId, { userId, tasks: [], occurrences: [], targets })
    return planners.get(userId)!
  }

  // The kinds share one counter: schedule-1 may be followed by occurrence-2.
  return { of, all: () => [...planners.values()], nextId: (kind: string) => `${kind}-${++lastNumber}` }
}

export type Planners = ReturnType<typeof createPlanners>
