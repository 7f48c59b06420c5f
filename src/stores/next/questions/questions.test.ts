import { ask, say, started } from '@gateway/conversation/script'
import { useNextRig, until } from '@test/support/nextStore'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { GatewayApi } from '@/services/api/gatewayApi'
import { realtimeClient } from '@/services/realtime/realtimeClient'

const { gateway, start, settle } = useNextRig()

const ANSWER = 'POST sessions/:id/user-inputs/:inputId/answer'
const choose = (option: string) => ({ market: { selected_option_ids: [option], custom_text: null } })

afterEach(() => void vi.restoreAllMocks())

async function beAsked() {
  const next = await start()
  gateway.conversation.scriptNextRun([started(), ask(), say('好的')])
  await next.send('检验反转因子')
  await until(() => next.hasPendingUserInput)
  return { next, sessionId: next.session!.id, question: { ...next.currentUserInputs!.requests[0] } }
}

describe('a question of the agent', () => {
  it('blocks every message until answered, and steering and compacting until delivered', async () => {
    const { next, question } = await beAsked()
    await expect(next.send('别的事')).rejects.toThrow('请先回答或跳过当前澄清问题')

    gateway.conversation.pause()
    await next.answer(question.id, question.version, choose('hs300'))
    await expect(next.send('换个方向', 'steer')).rejects.toThrow('请等待选择处理完成，或使用排队发送')
    await expect(next.send(' /compact ')).rejects.toThrow(/^请等待选择处理完成$/)
    await next.send('排队的消息')

    gateway.conversation.resume()
    await settle(next)
    expect(next).toMatchObject({ userInputNeedsAnswer: false, userInputDeliveryBlocked: false })
    expect(next.pendingAnswers).toEqual({})
  })

  it('is answered once under one request id; another answer takes another id', async () => {
    const { next, question } = await beAsked()
    gateway.faults.answer(ANSWER, 500)
    gateway.faults.loseReply(ANSWER)
    await expect(next.answer(question.id, question.version, choose('all'))).rejects.toThrow()
    await expect(next.answer(question.id, question.version, choose('hs300'))).rejects.toThrow()
    await next.answer(question.id, question.version, choose('hs300'))

    const ids = gateway.requests(ANSWER).map(({ body }) => (body as { request_id: string }).request_id)
    expect(ids.map(id => id === ids[2])).toEqual([false, true, true])
    expect(gateway.conversation.effects(ids[2])).toHaveLength(1)
  })

  it('does not come back with a late snapshot', async () => {
    const { next, sessionId, question } = await beAsked()
    await next.answer(question.id, question.version, choose('hs300'))
    await settle(next)

    const queue = { messages: [], paused: true }
    gateway.conversation.pushSnapshot(sessionId, { user_inputs: { requests: [question], blocked: true }, queue })
    await until(() => next.snapshot?.queue?.paused)
    expect(next).toMatchObject({ hasPendingUserInput: false, userInputDeliveryBlocked: false })
  })

  it('is not blocked again by an answer’s reply that comes after its delivery', async () => {
    const { next, question } = await beAsked()
    const reply = gateway.faults.hold(ANSWER)
    const answering = next.answer(question.id, question.version, choose('hs300'))
    await reply.arrived
    await settle(next)

    gateway.faults.answer('GET sessions/:id', 500, {}, { times: Infinity })
    reply.release()
    await expect(answering).rejects.toThrow()
    expect(next.userInputDeliveryBlocked).toBe(false)
  })

  it('takes the reply to a question of no session as well, also when the reload after it fails', async () => {
    const { next, question } = await beAsked()
    const request = { ...question, session_id: null, status: 'answered' }
    gateway.faults.answer(ANSWER, 200, { request })
    gateway.faults.answer('GET sessions/:id', 500, {}, { times: Infinity })
    await expect(next.answer(question.id, question.version, choose('hs300'))).rejects.toThrow()
    expect(next.currentUserInputs?.requests).toMatchObject([{ status: 'answered' }])
  })

  it('is not wiped out by the reload of the message that led to it', async () => {
    const next = await start()
    gateway.conversation.pause()
    gateway.conversation.scriptNextRun([started(), ask()])
    const snapshot = gateway.faults.hold('GET sessions/:id')
    const sending = next.send('检验反转因子')
    await snapshot.arrived
    gateway.conversation.resume()
    await until(() => next.hasPendingUserInput)

    snapshot.release()
    await sending
    expect(next.hasPendingUserInput).toBe(true)
  })

  it('blocks nothing on return, when it was delivered while the user was elsewhere', async () => {
    const { next, sessionId, question } = await beAsked()
    gateway.conversation.pause()
    await next.answer(question.id, question.version, choose('hs300'))
    next.newSession()
    gateway.conversation.resume()
    await gateway.conversation.whenIdle()

    // This gateway lists a question only until its delivery, and its first push overtakes the refresh.
    const unlisted = { user_inputs: { requests: [], blocked: false } }
    realtimeClient.suspend()
    const snapshot = { ...gateway.conversation.snapshot(sessionId), ...unlisted }
    let overtake!: () => void
    vi.spyOn(GatewayApi.sessions, 'snapshot')
      .mockResolvedValue(snapshot)
      .mockResolvedValueOnce(snapshot)
      .mockReturnValueOnce(new Promise(resolve => (overtake = () => resolve(snapshot))))
    const subscribe = vi.spyOn(realtimeClient, 'subscribe')
    await next.openSession(sessionId)
    const [channel, push] = subscribe.mock.calls[0]
    push({ channel, event: 'snapshot', data: snapshot } as never)
    overtake()

    await until(() => !next.userInputDeliveryBlocked)
  })

  it('is cancelled with the run', async () => {
    const { next, question } = await beAsked()
    await next.stop()
    expect(gateway.requests('POST sessions/:id/abort')[0].body).toEqual({ user_input_id: question.id, version: 1 })
    await until(() => !next.userInputNeedsAnswer && !next.running)
  })

  it('is dropped with its whole event when it is of another path', async () => {
    const { next, sessionId, question } = await beAsked()
    const foreign = { ...question, id: 'foreign', path_id: 'another' }
    gateway.conversation.emit(sessionId, { type: 'user_input_requested', user_input: foreign })
    gateway.conversation.emit(sessionId, { type: 'text_delta', delta: '之后' })
    await until(() => next.liveText === '之后')

    expect(next.currentUserInputs?.requests.map(({ id }) => id)).toEqual([question.id])
    expect(JSON.stringify(next.runEvents[next.currentRunId!].events)).not.toContain('foreign')
  })
})
