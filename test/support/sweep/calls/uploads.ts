/*
 * Builds the sweep rows for attaching a file to a message: reading the limits, creating the
 * upload, sending its bytes, checking it and cancelling it. Each row picks the same small text
 * file through the fake Weixin picker. Rows about an upload that already failed first arrange that
 * failure in the gateway.
 */
import type { Gateway } from '@gateway/index'
import { useWeixinFiles } from '../../fakeFiles'
import type { Screen } from '../screen'
import type { SweptCall } from '../sweep'
import { offers, press, shows } from './steps'

const check = press('检查 持仓.txt 上传状态')

export function uploadCalls(gateway: Gateway): SweptCall[] {
  const pick = (screen: Screen) => {
    // The choice is queued before the press, because the picker is opened by that press and takes
    // its answer from the queue.
    useWeixinFiles().picks.push([{ name: '持仓.txt', content: '600519' }])
    return screen.press('添加文件')
  }
  const isAttached = (screen: Screen) => screen.all('[aria-label=消息引用]').length > 0
  const FAILED = /网络|超时|不可用|不匹配|格式有误|待确认|失败|尚未上传/
  const withFailedUpload = (screen: Screen) => {
    // The fault is set before picking, so the content request meets a 500 and leaves an upload to
    // retry or cancel.
    gateway.faults.answer('PUT workspace/uploads/:id/content', 500)
    return pick(screen)
  }

  return [
    { call: 'GET workspace/uploads/limits', act: pick, isDone: isAttached },
    { call: 'POST workspace/uploads', act: pick, told: FAILED, again: check, isDone: offers('重试 持仓.txt') },
    {
      call: 'PUT workspace/uploads/:id/content',
      act: pick,
      told: FAILED,
      again: press('重试 持仓.txt'),
      isDone: isAttached,
    },
    {
      call: 'GET workspace/uploads/:id',
      reach: withFailedUpload,
      act: press('重试 持仓.txt'),
      told: FAILED,
      again: check,
      isDone: offers('重试 持仓.txt'),
    },
    {
      call: 'DELETE workspace/uploads/:id',
      reach: withFailedUpload,
      act: press('取消上传 持仓.txt'),
      told: FAILED,
      isDone: shows('已取消'),
    },
  ]
}
