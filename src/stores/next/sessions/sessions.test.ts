import { say, started } from '@gateway/conversation/script'
import { useNextRig, until } from '@test/support/nextStore'
import { describe, expect, it } from 'vitest'
import { formatReferenceLink } from '@/features/conversation/model/referenceLinks'
import { GatewayApi } from '@/services/api/gatewayApi'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import type { NextStore } from '..'

const { gateway, start, settle } = useNextRig()

const seed = (...texts: string[]) =>
  gateway.conversation.seedSession({ turns: texts.map(text => ({ text, script: [started(), say('好的')] })) })
const numbered = (count: number) => Array.from({ length: count }, (_, index) => `问题${index + 1}`)
const questionsIn = (next: NextStore) => next.turns.map(turn => turn.messages[0].content)

describe('the session list', () => {
  it('lists pinned sessions first and once, pages to the end, and asks for activity a hundred at a time', async () => {
    const pinnedId = gateway.conversation.seedSession({ title: '置顶', pinned: true, ageMs: 86_400_000 })
    for (const title of numbered(104)) gateway.conversation.seedSession({ title })
    const next = await start()
    while (next.hasMoreSessions) await next.loadMoreSessions()
    expect(next.sessions).toHaveLength(105)
    expect(next.sessions[0].id).toBe(pinnedId)

    gateway.conversation.pause()
    gateway.conversation.sendFromElsewhere(next.sessions[104].id, '另一台设备')
    await next.refreshSessionActivities()
    expect(next.sessions[104].activity?.state).toBe('running')

    await next.refreshSessionActivities(() => gateway.requests('POST sessions/activity').length < 3)
    expect(gateway.requests('POST sessions/activity')).toHaveLength(3)
  })

  it('stops paging when the cursor does not move on', async () => {
    gateway.faults.answer('GET sessions', 200, { sessions: [], has_more: true, next_cursor: 'c' }, { times: 2 })
    const next = await start()
    await next.loadMoreSessions()
    expect(next.hasMoreSessions).toBe(false)
  })

  it('shows the newest search, whichever reply comes last', async () => {
    seed('黄金')
    seed('原油')
    const next = await start()
    const slow = gateway.faults.hold('GET sessions')
    const first = next.refreshSessions('黄金')
    await slow.arrived
    await next.refreshSessions('原油')
    slow.release()
    await first
    expect(next).toMatchObject({ sessions: [{ title: '原油' }], sessionsLoading: false })
  })
})

describe('switching conversations', () => {
  it('marks an opened session read', async () => {
    const sessionId = gateway.conversation.seedSession({ turns: ['黄金'], unread: true })
    const next = await start()
    await next.openSession(sessionId)
    await until(() => next.sessions[0].activity?.read_completion_seq === 1)
  })

  it('keeps a draft and references for each, also what was added while the next one loaded', async () => {
    const sessionId = seed('黄金')
    const next = await start()
    const linked = { kind: 'file', path: 'notes/a.md' } as const
    next.setDraft(`看看 ${formatReferenceLink(linked)}`)

    const opening = next.openSession(sessionId)
    next.workspaceReferences = [{ kind: 'directory', path: 'data' }]
    await opening
    expect(next).toMatchObject({ draft: '', workspaceReferences: [] })
    next.setDraft('接着问')

    next.newSession()
    expect(next.workspaceReferences.map(({ path }) => path)).toEqual(['data', 'notes/a.md'])
    await next.openSession(sessionId)
    expect(next.draft).toBe('接着问')
  })

  it.each(['another session', 'a new conversation'])('drops a load that %s has overtaken', async target => {
    const [slowId, otherId] = [seed('黄金'), seed('原油')]
    const next = await start()
    const slow = gateway.faults.hold('GET sessions/:id')
    const first = next.openSession(slowId)
    await slow.arrived

    if (target === 'another session') await next.openSession(otherId)
    else next.newSession()
    slow.release()
    await first
    expect(questionsIn(next)).toEqual(target === 'another session' ? ['原油'] : [])
    expect(next.loading).toBe(false)
  })

  it.each([
    [2, true],
    [3, false],
  ])('with snapshot and turns disagreeing %i times, opens: %s', async (times, opens) => {
    const sessionId = seed('黄金')
    const next = await start()
    gateway.faults.answer('GET sessions/:id/turns', 200, { turns: [], path_revision: 'other' }, { times })
    const outcome = await next.openSession(sessionId).catch((error: Error) => error.message)
    expect(outcome).toBe(opens ? undefined : '会话路径正在变化，请稍后重试。')
    expect(questionsIn(next)).toEqual(opens ? ['黄金'] : [])
  })
})

describe('turns', () => {
  async function openWith(count: number) {
    const sessionId = seed(...numbered(count))
    const next = await start()
    await next.openSession(sessionId)
    return { next, sessionId }
  }

  it('loads older pages in front of the newer', async () => {
    const { next } = await openWith(45)
    await next.loadMoreTurns()
    await next.loadMoreTurns()
    expect(questionsIn(next)).toEqual(numbered(45))
    expect(next).toMatchObject({ hasMoreTurns: false, loading: false })
  })

  it.each([
    ['a conflict', 409, {}],
    ['a page of another path', 200, { turns: [{ id: 'x', ordinal: 0, messages: [], runs: [] }], path_revision: 'x' }],
  ])('reloads instead of appending after %s', async (_, status, body) => {
    const { next } = await openWith(25)
    gateway.faults.answer('GET sessions/:id/turns', status, body)
    await next.loadMoreTurns()
    expect(next.turns).toHaveLength(20)
    expect(gateway.requests('GET sessions/:id')).toHaveLength(2)
  })

  it('keeps the older turns over the reload after a run, and pages on from them', async () => {
    const { next } = await openWith(45)
    await next.loadMoreTurns()
    const [oldest] = next.turns
    await next.send('问题46')
    await settle(next)
    expect(questionsIn(next)).toEqual(numbered(46).slice(5))
    expect(next.turns[0]).toBe(oldest)

    await next.loadMoreTurns()
    await next.refreshAfterRun(next.session!.id, next.generation)
    expect(questionsIn(next)).toEqual(numbered(46))
    expect(next.hasMoreTurns).toBe(false)
  })

  it('keeps no turn that an edit has removed', async () => {
    const { next } = await openWith(45)
    await next.loadMoreTurns()
    await next.resendMessage(next.turns[24].messages[0], '改过的问题')
    await settle(next)
    await next.loadMoreTurns()
    expect(questionsIn(next)).toEqual([...numbered(29), '改过的问题'])
  })

  it('takes a new cursor when the gateway refuses the old one on the same path', async () => {
    const { next } = await openWith(45)
    await next.loadMoreTurns()
    gateway.faults.answer('GET sessions/:id/turns', 409, {})
    await next.loadMoreTurns()
    expect(questionsIn(next)).toEqual(numbered(45).slice(25))
  })

  it.each([
    [1, 0],
    [21, 46],
  ])('leaves no hole when a reload brings %i more turns between two older pages', async (added, firstShown) => {
    const { next, sessionId } = await openWith(45)
    realtimeClient.suspend()
    for (const text of numbered(45 + added).slice(45)) {
      gateway.conversation.sendFromElsewhere(sessionId, text)
      await gateway.conversation.whenIdle()
    }
    await next.loadMoreTurns()
    const oldest = gateway.faults.hold('GET sessions/:id/turns')
    const loading = next.loadMoreTurns()
    await oldest.arrived
    await next.refreshAfterRun(sessionId, next.generation)
    oldest.release()
    await loading
    expect(questionsIn(next)).toEqual(numbered(45 + added).slice(firstShown))
  })

  it('does not let a late copy turn a finished run back into a running one', async () => {
    const { next, sessionId } = await openWith(1)
    const [turn] = next.turns
    next.hydrateTurns([{ ...turn, runs: [{ id: turn.runs[0].id, status: 'running' }] }], sessionId)
    expect(next.turns[0].runs[0].status).toBe('completed')
  })

  it('keeps a loaded process over a reload, and ignores one of another path', async () => {
    const script = [started(), say('好的', { thinking: '先想一想' })]
    const sessionId = gateway.conversation.seedSession({ turns: [{ text: '黄金', script }] })
    const next = await start()
    await next.openSession(sessionId)
    const query = { path_revision: next.turnsPathRevision }
    const page = await GatewayApi.sessions.turnProcess(sessionId, next.turns[0].id, query)

    next.mergeTurnProcessPage({ ...page, path_revision: 'other' })
    expect(next.turns[0].runs[0].process_loaded).not.toBe(true)

    next.mergeTurnProcessPage(page)
    await next.refreshAfterRun(sessionId, next.generation)
    expect(next.turns[0].runs[0]).toMatchObject({ process_loaded: true, process: [{ content: '先想一想' }] })
  })

  it('shares one reload between requests, and loads once more for those that came during it', async () => {
    const { next, sessionId } = await openWith(1)
    await Promise.all([1, 2, 3].map(() => next.refreshAfterRun(sessionId, next.generation)))
    expect(gateway.requests('GET sessions/:id/turns')).toHaveLength(1 + 2)
  })

  it('catches up on return to the foreground', async () => {
    const { next, sessionId } = await openWith(1)
    realtimeClient.suspend()
    gateway.conversation.sendFromElsewhere(sessionId, '另一台设备')
    await gateway.conversation.whenIdle()

    gateway.faults.answer('GET sessions', 500)
    await next.refreshVisibleState()
    await settle(next)
    expect(questionsIn(next)).toEqual(['问题1', '另一台设备'])
    await until(() => realtimeClient.state === 'connected')
  })
})
