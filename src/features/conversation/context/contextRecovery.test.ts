/*
 * Drives the recovery with a fake gateway and fake timers, and checks what reaches a plain
 * `screen` object. `setUp` wires a gateway on which a run succeeds by default, and each test
 * overrides just the replies it needs. Time moves only through `pass`, so polls and rereads can be
 * pinned to the millisecond.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ApiError } from '@/services/api/apiError'
import type { SessionContext } from '@/services/api/records/sessions'
import { createContextRecovery, type ContextRecoveryOptions } from './contextRecovery'
import { normalizeSessionContext } from './sessionContext'

/**
 * The async variant also lets pending promises settle, so `pass(0)` moves a run forward without
 * moving the clock.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const aJob = (status: string, fields = {}) => ({ id: 'j1', status, ...fields })

function setUp(state: SessionContext['state'] = 'recovery_required') {
  const screen = { context: { state, revision: 3 } as SessionContext, isWorking: false, error: '' }
  // `scope()` hands out this same object, so a test leaves the session by changing a field on it.
  const scope = { userId: '1', generation: 0, sessionId: 's1', pathId: null, navigationGeneration: 0 }
  const gateway = {
    read: vi.fn<ContextRecoveryOptions['read']>(async () => ({ state: 'ready', revision: 4 })),
    action: vi.fn<ContextRecoveryOptions['action']>(async () => aJob('queued')),
    job: vi.fn<ContextRecoveryOptions['job']>(async () => aJob('completed')),
  }
  let requests = 0
  const recovery = createContextRecovery({
    ...gateway,
    scope: () => scope,
    initial: () => screen.context,
    // Counts up, so a repeated id in the expectations proves that a request was reused and not
    // built anew.
    requestId: () => `id-${++requests}`,
    publish: context => (screen.context = context),
    working: isWorking => (screen.isWorking = isWorking),
    error: text => (screen.error = text),
  })
  return { screen, scope, gateway, recovery }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('follows a job until the context is ready, one run at a time', async () => {
  const { screen, gateway, recovery } = setUp()
  gateway.job.mockResolvedValueOnce(aJob('running'))
  const run = recovery.run('restore')
  expect(await recovery.run('ensure')).toBeUndefined()
  // Polls come every 650 ms. At 1299 only the first has happened and said "running"; the second,
  // at 1300, says "completed".
  await pass(1299)
  expect([gateway.job.mock.calls.length, screen.isWorking]).toEqual([1, true])
  await pass(1)
  expect(await run).toMatchObject({ state: 'ready', job: { status: 'completed' } })
  expect(screen.isWorking).toBe(false)
})

it('repeats a request that was not accepted under the same id and revision', async () => {
  const { screen, gateway, recovery } = setUp()
  gateway.action.mockRejectedValue(new Error('没有回应'))
  for (const kind of ['ensure', 'ensure', 'restore'] as const) {
    await expect(recovery.run(kind)).rejects.toThrow('没有回应')
    // Raises the revision after each failure. The second "ensure" must still carry 3, while
    // "restore" is a different request and takes the 5 reached by then.
    screen.context.revision += 1
  }
  expect(gateway.action.mock.calls.map(call => Object.values(call[2]).join())).toEqual(['id-1,3', 'id-1,3', 'id-2,5'])
})

it('starts afresh after a refusal, with the revision that the gateway has by now', async () => {
  const { gateway, recovery } = setUp()
  // Only the first action is refused. The default `read` then answers revision 4, which the second
  // request has to carry.
  gateway.action.mockRejectedValueOnce(new ApiError(409, '', '版本已变化'))
  await expect(recovery.run('restore')).rejects.toThrow('版本已变化')
  void recovery.run('restore')
  await pass(0)
  expect(gateway.action.mock.calls.map(call => Object.values(call[2]).join())).toEqual(['id-1,3', 'id-2,4'])
})

it.each([
  [aJob('failed', { error: { message: '备份损坏' } }), '备份损坏'],
  [aJob('cancelled'), '会话恢复已取消'],
  [aJob('completed'), '会话上下文暂未恢复，请稍后重试恢复。'],
  [aJob('completed', { session_id: 's2' }), '会话恢复任务与当前会话不匹配'],
])('tells why a job has not helped (%#)', async (job, text) => {
  const { screen, gateway, recovery } = setUp()
  gateway.job.mockResolvedValue(job)
  // The context stays unready after the job, so a completed job counts as a failure too.
  gateway.read.mockResolvedValue({ state: 'recovering', revision: 4 })
  // The rejection is awaited from the start, while time passes beside it; otherwise it would occur
  // with no handler attached.
  await Promise.all([expect(recovery.run('restore')).rejects.toThrow(text), pass(650)])
  expect(screen.error).toBe(text)
})

it('reads a pending context again, through failures, and asks nothing in the background', async () => {
  const { screen, gateway, recovery } = setUp('recovering')
  gateway.read.mockRejectedValueOnce(new Error('没有回应'))
  recovery.schedule()
  // The first reread falls at 1500 and fails, which must not end the rereading.
  await pass(1500)
  const run = recovery.run('restore')
  await pass(0)
  // Interrupts the run in its first wait: it resolves to undefined, no job is polled and the reads
  // stay at one for ten seconds.
  recovery.setForeground(false)
  await pass(10_000)
  expect([await run, gateway.read.mock.calls.length, gateway.job.mock.calls.length]).toEqual([undefined, 1, 0])

  recovery.setForeground(true)
  await pass(10_000)
  expect([screen.context.state, gateway.read.mock.calls.length]).toEqual(['ready', 2])
})

it('drops what comes for a session that was left', async () => {
  const { screen, scope, recovery } = setUp()
  const run = recovery.run('restore')
  // The action's reply is still pending here, so it arrives for a session that is no longer
  // current and must not be published.
  scope.sessionId = 's2'
  expect(await run).toBeUndefined()
  expect(screen).toEqual({ context: { state: 'recovery_required', revision: 3 }, isWorking: false, error: '' })
})

it('refuses a malformed context', () => {
  // "constructor" is a key that plain objects inherit, so a bare property lookup would take it for
  // a known state.
  for (const fields of [{ revision: '1' }, { revision: -1 }, { state: 'constructor' }]) {
    expect(normalizeSessionContext({ state: 'ready', revision: 1, ...fields })).toBeUndefined()
  }
  // An incomplete message is dropped, but the context around it survives.
  expect(normalizeSessionContext({ state: 'ready', revision: 1, messages: [{ id: 'm' }] })?.messages).toEqual([])
})
