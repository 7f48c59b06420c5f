/*
 * Checks the life of a sandbox in two ways: through the gateway, moving its clock with `passTime`
 * to follow state and bill, and on a bare `Machine` with hand-picked instants.
 */
import { expect, it } from 'vitest'
import { useGateway } from '@test/support/gateway'
import { Machine } from './machine'

const gateway = useGateway()

it("follows a user's runs from the start to the idle shutdown", async () => {
  const { sandbox, conversation } = gateway
  const stateAfter = (ms: number) => {
    sandbox.passTime(ms)
    return sandbox.statusOf(1001).state
  }
  expect(stateAfter(0)).toBe('not_started')

  const release = conversation.holdBeforeEnd()
  conversation.sendFromElsewhere(conversation.seedSession(), '你好')
  // The run is held open for 402 seconds, start included. That is 6.7 minutes, billed as 7 at 0.01
  // each, hence the 0.07 below.
  expect([stateAfter(0), stateAfter(2_000), stateAfter(400_000)]).toEqual(['starting', 'running', 'running'])
  expect(sandbox.statusOf(1002).state).toBe('not_started')

  release()
  await conversation.whenIdle()
  const account = gateway.accounts.byId(1001)
  const balanceWhileUp = account.computingPower
  expect([stateAfter(290_000), stateAfter(10_000), stateAfter(2_000)]).toEqual(['idle', 'stopping', 'not_started'])
  expect(sandbox.statusOf(1001).billing?.billed_minutes).toBe(7)
  expect(balanceWhileUp - account.computingPower).toBeCloseTo(0.07)
})

it('moves the deadline with the idle time, but is not woken by it', () => {
  const machine = new Machine()
  machine.prewarm(0)
  // The new 60 seconds count from 10,000, which gives a deadline of 70,000.
  machine.setIdleSeconds(60, 10_000)
  expect([machine.stateAt(69_999), machine.stateAt(70_000)]).toEqual(['idle', 'stopping'])
  machine.setIdleSeconds(600, 80_000)
  expect(machine.stateAt(80_000)).toBe('not_started')
  expect(machine.useAt(80_000)).toEqual({ started_at: null, active_ms: 0, billed_minutes: 0 })
})
