import { end, started } from '@gateway/conversation/script'
import { platform } from '@test/support/fakePlatform'
import { useNextRig, until } from '@test/support/nextStore'
import { describe, expect, it } from 'vitest'

const { gateway, start, restart } = useNextRig()

const OPERATE = 'POST sessions/:id/operations'

async function withSession({ open = true } = {}) {
  const sessionId = gateway.conversation.seedSession({ title: '研究', turns: ['黄金', '原油'] })
  const next = await start()
  if (open) await next.openSession(sessionId)
  return { next, sessionId }
}

describe('cloning and forking', () => {
  it('leads into the fork, and lets nothing be sent meanwhile', async () => {
    const { next } = await withSession()
    await expect(next.startSessionOperation('fork')).rejects.toThrow('请选择要创建分支的对话轮次')

    gateway.conversation.pause()
    await next.startSessionOperation('fork', next.turns[0].id)
    await next.send('别的事')
    await next.startSessionOperation('clone')
    await next.refreshAfterRun(next.session!.id, next.generation)
    expect(next.runEvents).toEqual({})

    gateway.conversation.resume()
    await until(() => next.session?.title === '研究（分支）')
    expect(next).toMatchObject({ turns: [{}], sessionOperation: null, operationNotice: '' })
    expect(gateway.conversation.effects()).toMatchObject([{ kind: 'fork' }])
  })

  it.each(['is not in that session', 'went to another section'])('only tells a user who %s', async where => {
    const { next, sessionId } = await withSession({ open: where === 'went to another section' })
    const shownId = next.session?.id
    gateway.conversation.pause()
    await next.startSessionOperation('clone', undefined, sessionId)
    if (shownId) next.currentPage = 'files'

    gateway.conversation.resume()
    await until(() => next.operationNotice === '会话已复制')
    expect(next.session?.id).toBe(shownId)
    await until(() => next.sessions.length === 2)
  })

  it.each([
    [end('cancelled'), 'cancelled', '会话操作已取消'],
    [end('suspended'), 'failed', '会话操作失败，请刷新后重试'],
    [end('failed', { error: '空间不足' }), 'failed', '空间不足'],
  ])('reports the end %j and can be started afresh', async (ending, state, error) => {
    const { next, sessionId } = await withSession({ open: false })
    gateway.conversation.scriptNextRun([started(), ending])
    await next.startSessionOperation('clone', undefined, sessionId)
    await until(() => next.sessionOperation?.state === state)
    expect(next.sessionOperation?.error).toBe(error)

    await next.startSessionOperation('clone', undefined, sessionId)
    await until(() => next.operationNotice)
  })

  it.each([
    ['was lost', () => gateway.faults.loseReply(OPERATE)],
    ['named no run', () => gateway.faults.answer(OPERATE, 200, {})],
  ])('makes one copy when it is repeated because the reply %s', async (_, disturb) => {
    const { next, sessionId } = await withSession({ open: false })
    disturb()
    await expect(next.startSessionOperation('clone', undefined, sessionId)).rejects.toThrow()
    expect(next.sessionOperation?.state).toBe('failed')

    await next.startSessionOperation('clone', undefined, sessionId)
    await until(() => next.operationNotice)
    expect(next.sessions).toHaveLength(2)
  })

  it('reports no failure for a copy that was finished before its request failed', async () => {
    const { next, sessionId } = await withSession()
    await until(() => gateway.realtime.channels.length > 0)
    const reply = gateway.faults.hold(OPERATE)
    const cloning = next.startSessionOperation('clone')
    await until(() => next.session?.id !== sessionId)

    const call = platform.uni.request.mock.calls.findIndex(([{ url }]) => url.endsWith('/operations'))
    platform.uni.request.mock.results[call].value.abort()
    await expect(cloning).resolves.toBeUndefined()
    reply.release()
  })

  it('ends although the last event of its run went missing', async () => {
    const { next } = await withSession()
    gateway.conversation.pause()
    await next.startSessionOperation('clone')
    gateway.conversation.stepUntil('command_result')
    await until(() => next.sessionOperation?.targetSessionId)

    gateway.realtime.skipSeq(3)
    gateway.conversation.resume()
    await until(() => next.session?.title === '研究（副本）')
  })

  it('does not lead away a user who is opening another conversation', async () => {
    const { next, sessionId } = await withSession()
    const otherId = gateway.conversation.seedSession({ turns: ['白银'] })
    gateway.conversation.pause()
    await next.startSessionOperation('clone')
    const snapshot = gateway.faults.hold(`GET sessions/${otherId}`)
    const opening = next.openSession(otherId)
    gateway.conversation.pushSnapshot(sessionId)
    gateway.conversation.resume()
    await until(() => next.operationNotice)

    snapshot.release()
    await opening
    expect(next.session?.id).toBe(otherId)
  })

  it('is taken up again after a restart and after a broken connection', async () => {
    const { next: killed } = await withSession()
    gateway.conversation.pause()
    await killed.startSessionOperation('clone')
    killed.persistWorkspace()

    const next = await restart()
    expect(next.operationBusy).toBe(true)
    gateway.realtime.closeAll(1008)
    await until(() => next.sessionOperation?.state === 'unavailable')

    await next.refreshVisibleState()
    expect(next.sessionOperation?.state).toBe('running')
    gateway.conversation.resume()
    await until(() => next.session?.title === '研究（副本）')
  })
})
