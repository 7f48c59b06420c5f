/*
 * Describes the chat screen's requests as records for a sweep, pairing each with the conversation
 * it needs, the steps that send it and the visible sign that it worked. Shared steps are spread
 * into several records, and a field written after the spread replaces the shared one. A `link`
 * function seeds its conversation in the gateway only when it is called, and answers the session
 * id to open.
 */
import type { SessionSeed } from '@gateway/conversation/controls'
import { say, started } from '@gateway/conversation/script'
import type { Gateway } from '@gateway/index'
import { useDownloads, useNativeFiles } from '../../fakeFiles'
import type { Screen } from '../screen'
import type { SweptCall } from '../sweep'
import { ANY_CONTENT, ANY_RECEIPT, lacks, offers, press, shows } from './steps'

const MESSAGE = '比较两只ETF'
const type = (text: string) => (screen: Screen) => screen.type('消息内容', text)

const sending = {
  reach: type(MESSAGE),
  act: press('发送'),
  told: /消息发送结果待确认/,
  again: press('重试发送'),
  keeps: MESSAGE,
  // The field gives up the text only when sending has succeeded; until then the message counts as
  // unsent and should still be there, as `keeps` says.
  isDone: (screen: Screen) => !screen.typed().includes(MESSAGE),
}

export const suggesting = (trigger: string, hit: string) => ({
  async act(screen: Screen) {
    // Emptied first, so that typing the trigger is a change of the field even when an earlier
    // attempt left the same text in it.
    await type('')(screen)
    await type(trigger)(screen)
  },
  keeps: trigger,
  isDone: (screen: Screen) => screen.all('[role=option]').some(option => option.text().includes(hit)),
})

export function chatCalls(gateway: Gateway): SweptCall[] {
  // Returns the link function without seeding anything yet. When that is called, `prepare` gets
  // the id of the new session and alters it before the screen can open it.
  const about =
    (turn: NonNullable<SessionSeed['turns']>[number], prepare: (sessionId: string) => unknown = () => {}) =>
    () => {
      const session_id = gateway.conversation.seedSession({ turns: [turn] })
      prepare(session_id)
      return { session_id }
    }
  const link = about('你好')
  // Leaves a conversation with a run in progress. `running()` sends one message;
  // `running(MESSAGE)` sends a second one behind it, which waits in the queue.
  const running = (...queued: string[]) =>
    about('你好', id => {
      // Paused before anything is sent, so that the first run cannot finish and let the queue move
      // on.
      gateway.conversation.pause()
      for (const text of ['先做这个', ...queued]) gateway.conversation.sendFromElsewhere(id, text)
    })
  const recovering = {
    link: about('你好', id => gateway.conversation.setContextState(id, 'recovery_required')),
    act: press('重试'),
    told: /网络|超时|不可用|无效|不匹配/,
    isDone: lacks('会话上下文恢复失败'),
  }

  return [
    { call: 'POST sessions/start', ...sending },
    { call: 'POST sessions/:id/messages', link, ...sending, accepts: ['{}'] },
    {
      call: 'POST sessions/:id/messages/:message/resend',
      link,
      // The text is changed before the request is sent, so a failed resend can be checked for
      // keeping the edit.
      async reach(screen) {
        await screen.press('编辑消息')
        await screen.type('编辑消息内容', MESSAGE)
      },
      act: press('保存并重发'),
      keeps: MESSAGE,
      isDone: lacks('保存并重发'),
      accepts: ['{}'],
    },
    {
      call: 'POST sessions/:id/messages/:message/retry',
      link: about('失败'),
      act: press('重试'),
      told: /网络|超时|服务暂时不可用|格式有误/,
      isDone: lacks('模型服务请求过多'),
      accepts: ['{}'],
    },
    {
      call: 'POST sessions/:id/abort',
      link: running(),
      act: press(/^停止/),
      // Judged by the gateway's record of requests and not by the screen: one abort that has
      // arrived is enough.
      isDone: () => gateway.requests('POST sessions/:id/abort').length > 0,
      accepts: ANY_RECEIPT,
    },
    {
      call: 'DELETE sessions/:id/queue/:message',
      link: running(MESSAGE),
      act: press('移出队列'),
      isDone: lacks(MESSAGE),
      accepts: ANY_RECEIPT,
    },
    {
      call: 'POST sessions/:id/queue/:message/steer',
      link: running(MESSAGE),
      act: press('立即引导'),
      // Looks for the queue's remove button and not for the text, because a steered message may
      // still be shown outside the queue.
      isDone: screen => screen.all('[aria-label=移出队列]').length === 0,
      accepts: ANY_RECEIPT,
    },
    {
      call: 'POST sessions/:id/queue/resume',
      link: running(MESSAGE),
      reach: press(/^停止/),
      act: press('继续队列'),
      isDone: lacks('继续队列'),
      accepts: ANY_RECEIPT,
    },
    {
      call: 'POST sessions/:id/user-inputs/:question/answer',
      link: about('问我'),
      // There are two questions. The first answer is given and passed here, so the press that
      // follows submits both, and the field then holds the second answer, the one named in
      // `keeps`.
      async reach(screen) {
        await screen.type('自定义回答', '只看沪深300')
        await screen.press('下一题')
        await screen.type('自定义回答', '三年以上')
      },
      act: press(/^(提交|确认|继续)/),
      keeps: '三年以上',
      isDone: lacks('2 of 2'),
      accepts: ['{}'],
    },
    {
      call: 'PUT sessions/:id/feedback',
      link,
      act: press(/赞|有帮助/),
      // Accepts a pressed button in any message's actions, whichever rating was chosen.
      isDone: screen => screen.all('[aria-label=消息操作] [aria-pressed=true]').length > 0,
      accepts: ANY_RECEIPT,
    },
    {
      call: 'GET sessions/:id/turns/:turn/process',
      link: about('复盘'),
      // Any name will do; the selector limits the press to a process that is still folded, since
      // unfolding it is what reads the steps.
      act: screen => screen.press(/./, '[aria-label=会话过程] [aria-expanded=false]'),
      again: press('重试读取执行过程'),
      isDone: offers(/展开详情/),
    },
    {
      call: 'GET sessions/:id/costs',
      link,
      act: press('查看运行详情'),
      again: press('关闭运行详情', '查看运行详情'),
      // Any digit in the total will do, so the check does not depend on the amount.
      isDone: screen => /\d/.test(screen.all('[aria-label=费用合计]')[0].text()),
    },
    { call: 'POST sessions/:id/context/restore', ...recovering },
    {
      call: 'GET session-context-jobs/:id',
      ...recovering,
      link: about('你好', id => {
        gateway.conversation.setContextState(id, 'recovery_required')
        // Ten failures are lined up so that repeated attempts meet a failed job too. The job's own
        // error text is the sign of success here, as it can only be shown once the job has been
        // read.
        for (let count = 0; count < 10; count += 1) gateway.conversation.failNextContextJob(id, '备份已损坏')
      }),
      isDone: shows('备份已损坏'),
    },
    {
      call: 'GET sessions/:id/context',
      link: about('你好', id => gateway.conversation.unverifyLastMessage(id)),
      act: press('编辑消息'),
      isOneOff: true,
      isDone: shows('保存并重发'),
      accepts: ['null', 'text', '[null]', '{}'],
    },
    {
      call: 'POST sessions/:id/context/ensure',
      link: about('你好', id => gateway.conversation.unverifyLastMessage(id)),
      act: press('编辑消息'),
      isDone: shows('保存并重发'),
    },
    {
      call: 'PUT user/config',
      reach: press('选择模型与思考强度'),
      act: press(/^选择模型 GLM/i),
      // Read from the button that opens the choice, so the model must have become the current one
      // and not merely be on offer.
      isDone: screen => /GLM/i.test(screen.all('[aria-label=选择模型与思考强度]')[0].text()),
      accepts: ['{}'],
    },
    {
      call: 'PUT user/config/compaction',
      reach: press('上下文与压缩设置'),
      // Raises the slider's change event directly, with the value where the handler looks for it,
      // instead of dragging. The 60 must then appear as "60%" beside the threshold's label.
      act: screen => screen.all('slider')[0].trigger('change', { detail: { value: 60 } }),
      isDone: shows(/自动压缩阈值\s*60%/),
    },
    { call: 'GET workspace/search', ...suggesting('@行情', '行情.csv') },
    { call: 'GET workspace/skills/search', ...suggesting('/选股', '选股助手') },
    {
      call: 'GET runs/:run/images/:image',
      link: about('画图', () => useDownloads(useNativeFiles('android'))),
      again: press('重试图片'),
      isDone: offers('查看图片'),
      accepts: ANY_CONTENT,
    },
    {
      call: 'GET workspace/files/preview',
      name: 'a picture in an answer',
      link: about({ text: '看图', script: [started(), say('![净值](/home/mirt/workspace/报告/净值曲线.png)')] }),
      told: /图片无法加载/,
      again: press('图片无法加载，点击重试'),
      isDone: lacks(/图片无法加载|正在加载图片/),
    },
  ]
}
