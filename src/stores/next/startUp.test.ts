import { useNextRig, until } from '@test/support/nextStore'
import { lendCredential } from '@test/support/gateway'
import { describe, expect, it } from 'vitest'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import { runLogoutHooks } from '@/stores/auth/logoutHooks'

const { gateway, launch, start, restart } = useNextRig()

/** Leaves a saved workspace with an open session and a draft in it. */
async function leaveSessionOpen(): Promise<string> {
  const sessionId = gateway.conversation.seedSession({ turns: ['沪深300估值'] })
  const next = await start()
  await next.openSession(sessionId)
  next.setDraft('还没写完')
  next.persistWorkspace()
  return sessionId
}

describe('starting up', () => {
  it('loads once for overlapping calls, connects, and afterwards only refreshes', async () => {
    const sessionId = gateway.conversation.seedSession({ turns: ['沪深300估值'] })
    const next = launch()
    await expect(next.initialize('')).rejects.toThrow('请先登录')

    await Promise.all([next.initialize('1001'), next.initialize('1001')])
    expect(next).toMatchObject({ initialized: true, loading: false, sessions: [{ id: sessionId }] })
    await until(() => next.homepageCards.length > 0 && realtimeClient.state === 'connected')

    await next.initialize('1001')
    expect(gateway.requests('GET models')).toHaveLength(1)
    expect(gateway.requests('GET sessions')).toHaveLength(2)
  })

  it.each([
    ['the user’s own', { model_id: 'own' }, { default_model_id: 'offered' }, 'own'],
    ['the default of the offer', {}, { default_model_id: 'offered' }, 'offered'],
    ['the default of the config', { default_model_id: 'configured' }, {}, 'configured'],
    ['the first', {}, {}, 'first'],
    ['none', {}, { models: [] }, ''],
  ])('takes as model %s', async (_, config, offer, expected) => {
    gateway.faults.answer('GET user/config', 200, { model_id: '', ...config })
    gateway.faults.answer('GET models', 200, { models: [{ id: 'first' }], ...offer })
    expect((await start()).config.model_id).toBe(expected)
  })

  it('still reopens the saved session after a start without network', async () => {
    const sessionId = await leaveSessionOpen()
    const offline = launch()
    gateway.faults.refuseConnection('GET models')
    await expect(offline.initialize('1001')).rejects.toThrow()
    expect(offline).toMatchObject({ initialized: false, loading: false })
    offline.persistWorkspace()

    expect(await restart()).toMatchObject({ session: { id: sessionId }, draft: '还没写完', loading: false })
  })

  it('starts on a new conversation when the saved session is gone', async () => {
    await leaveSessionOpen()
    gateway.faults.answer('GET sessions/:id', 404)
    expect(await restart()).toMatchObject({ initialized: true, loading: false, session: null, draft: '' })
  })

  it('gives way to a session that the user opens meanwhile, and leaves its loading flag alone', async () => {
    await leaveSessionOpen()
    const chosenId = gateway.conversation.seedSession({ turns: ['行业轮动'] })
    const next = launch()
    const snapshot = gateway.faults.hold('GET sessions/:id')

    const starting = next.initialize('1001')
    const opening = next.openSession(chosenId)
    await starting
    expect(next.loading).toBe(true)

    snapshot.release()
    await opening
    expect(next).toMatchObject({ session: { id: chosenId }, loading: false })
  })
})

describe('a change of user', () => {
  it('shows the new user nothing of the old one, not even a late reply', async () => {
    await leaveSessionOpen()
    const next = launch()
    const list = gateway.faults.hold('GET sessions')
    const first = next.initialize('1001')
    await list.arrived

    lendCredential(gateway, 1002)
    const models = gateway.faults.holdBeforeActing('GET user/config')
    const second = next.initialize('1002')
    list.release()
    await first
    expect(next).toMatchObject({ userId: '1002', generation: 1, loading: true, sessions: [] })
    expect(next.drafts).toEqual({})

    models.release()
    await second
    expect(next).toMatchObject({ initialized: true, sessions: [], session: null })
  })

  it('forgets the state and the connection, but not the saved workspace: the session may only have run out', async () => {
    await leaveSessionOpen()
    const next = await restart()

    runLogoutHooks()
    expect(next).toMatchObject({ userId: '', session: null, turns: [], shownTurns: [], draft: '' })
    expect(realtimeClient.state).toBe('disconnected')
    expect(await restart()).toMatchObject({ draft: '还没写完' })
  })
})
