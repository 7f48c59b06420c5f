/*
 * Builds the sweep rows for scheduled tasks: listing, previewing, creating, editing, enabling,
 * deleting and running them, and retrying a delivery. Each row links to the schedules section and
 * works through visible labels. Rows made with acting repeat the same presses for act and again,
 * while reach holds the form filling that must not be repeated.
 */
import type { SweptCall } from '../sweep'
import { ANY_RECEIPT, lacks, offers, press, shows } from './steps'

const schedules = () => ({ section: 'schedules' })
const acting = (...names: (string | RegExp)[]) => ({ link: schedules, act: press(...names), again: press(...names) })
const PROMPT = '汇总锂电行业新闻'

/**
 * Shared by preview and creation, which differ in the button pressed on the same filled form.
 */
const newTask: Partial<SweptCall> = {
  keeps: PROMPT,
  async reach(screen) {
    await screen.press('新建任务')
    await screen.type('任务名称', '晨报')
    await screen.type(/^定时发送内容/, PROMPT)
  },
}

export const scheduleCalls = (): SweptCall[] => [
  { call: 'GET schedules', link: schedules, isDone: offers('立即运行') },
  {
    call: 'GET channel-targets',
    link: schedules,
    reach: press('新建任务'),
    again: press('重试渠道状态'),
    isDone: lacks('渠道状态读取失败'),
    accepts: ['{}'],
  },
  { call: 'POST schedules/preview', ...newTask, ...acting('预览'), isDone: shows(/1\. \d{4}/), accepts: ['{}'] },
  { call: 'POST schedules', ...newTask, ...acting('创建任务'), isDone: shows('任务已保存'), accepts: ANY_RECEIPT },
  {
    call: 'PUT schedules/:id',
    ...acting('保存修改'),
    // Every card may carry an edit button, so the selector limits the press to the first card. The
    // form must be open before the new prompt can be typed.
    async reach(screen) {
      await screen.press('编辑', '.card:first-child .app-button')
      await screen.type(/^定时发送内容/, PROMPT)
    },
    keeps: PROMPT,
    isDone: shows('任务已保存'),
    accepts: ANY_RECEIPT,
  },
  { call: 'PATCH schedules/:id', ...acting('启用'), isDone: lacks('已暂停') },
  {
    call: 'DELETE schedules/:id',
    ...acting('删除行业轮动周报', '确定'),
    isDone: lacks('行业轮动周报'),
    accepts: ANY_RECEIPT,
  },
  { call: 'POST schedules/:id/runs', ...acting('立即运行'), isDone: shows('执行请求已'), accepts: ['{}'] },
  {
    call: 'GET schedule-occurrences',
    link: schedules,
    act: screen => screen.press('执行记录', '[role=tab]'),
    // Pressing the tab again is the retry here, so it repeats act exactly.
    again: screen => screen.press('执行记录', '[role=tab]'),
    isDone: offers('重试投递'),
  },
  {
    call: 'POST schedule-occurrences/:id/deliveries/:provider/retry',
    ...acting('重试投递'),
    // Retrying a delivery is offered in the records tab, which has to be opened first.
    reach: screen => screen.press('执行记录', '[role=tab]'),
    isDone: shows('投递重试已提交'),
    accepts: ANY_RECEIPT,
  },
]
