import { confirmDialog } from '@/components/dialog/dialogs'
import { isFinalRefusal } from '@/services/api/apiError'
import type { Schedule, ScheduleRunResult } from '@/services/api/records/schedules'
import { useRequestGuard } from '@/stores/requestGuard'
import type { SectionVisit } from '@/stores/sectionVisit'
import type { Occurrences } from '../occurrences/useOccurrences'
import { sendRemoval, sendRun, sendToggle } from '../scheduleReplies'
import { newScheduleRequestId } from '../scheduleRequestId'
import type { ScheduleChanges } from '../useScheduleChanges'
import type { TaskList } from './useTaskList'

interface Needs {
  visit: SectionVisit
  changes: ScheduleChanges
  list: TaskList
  occurrences: Occurrences
}

function runNotice({ status, error, reason }: ScheduleRunResult): string {
  if (status === 'failed') throw new Error(error || reason || '执行失败，请检查任务状态')
  if (status === 'skipped') return reason || '本次运行已跳过，任务可能仍在处理中'
  return status === 'queued' || status === 'pending' ? '执行请求已排队' : '执行请求已受理'
}

/** What the buttons of a task's card do. */
export function useTaskActions({ visit, changes, list, occurrences }: Needs) {
  // It outlasts the visit, as the question does: the user may look at something else before answering.
  const guard = useRequestGuard()
  /** By task. Kept until the outcome is known, so that pressing again cannot start a second run. */
  const runRequestIds = new Map<string, string>()

  /** An outcome counts also when nobody is here to see it: the next press means another run. */
  async function startRun(taskId: string): Promise<ScheduleRunResult> {
    const requestId = runRequestIds.get(taskId) ?? newScheduleRequestId()
    const settle = () => runRequestIds.get(taskId) === requestId && runRequestIds.delete(taskId)
    runRequestIds.set(taskId, requestId)
    try {
      const result = await sendRun(taskId, requestId)
      settle()
      return result
    } catch (failure) {
      if (isFinalRefusal(failure)) settle()
      throw failure
    }
  }

  function runNow({ id }: Schedule) {
    return changes.run(async isWanted => {
      const result = await startRun(id)
      if (!isWanted()) return
      changes.notice = runNotice(result)
      if (occurrences.isShown) await occurrences.reload(id)
    })
  }

  function toggle(task: Schedule) {
    return changes.run(async isWanted => {
      try {
        const changed = await sendToggle(task)
        if (isWanted()) list.replace(changed)
      } catch (failure) {
        const stored = await list.findAfterConflict(task.id, failure)
        if (!stored) throw failure
        // Otherwise an earlier press has done it, and only the reply was lost: another one would undo it.
        if (stored.enabled === task.enabled) throw new Error('任务已被其他端更新，列表已刷新，请重新操作')
      }
    })
  }

  async function remove({ id, title }: Schedule) {
    const isSameUser = guard.capture()
    const content = `确认删除“${title}”？已经生成的执行记录会保留。`
    if (!(await confirmDialog({ title: '删除定时任务', content, danger: true })) || !isSameUser()) return

    await changes.run(async isWanted => {
      await sendRemoval(id)
      if (!isWanted()) return
      list.remove(id)
      runRequestIds.delete(id)
    })
  }

  visit.onAccountChange(() => runRequestIds.clear())

  return { runNow, toggle, remove }
}
