// @vitest-environment jsdom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { firePage } from '@test/support/pageHooks'
import { GatewayApi } from '@/services/api/gatewayApi'
import { readSandboxStatus } from '@/services/api/operations/sandboxReplies'
import type { SandboxStatus } from '@/services/api/records/sandbox'
import NextWorkbenchSandbox from './NextWorkbenchSandbox.vue'

// These rules are about timing, so the clock and the gateway's calls are stand-ins. The rest is in test/web.
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
/**
 * Relative to the faked clock, so the text stays exact however long the test really takes.
 */
const after = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString()
/**
 * The delay starts with the call. Wrapped in a mock implementation it starts at the read; passed
 * as a ready value it starts at once.
 */
const late = <Reply>(ms: number, reply: Reply) => new Promise<Reply>(resolve => setTimeout(resolve, ms, reply))

async function showSandbox(reply: SandboxStatus, activeRunId?: string) {
  const read = vi.spyOn(GatewayApi.profile, 'sandbox').mockResolvedValue(reply)
  const props = { active: true, scope: '1001:a', activeRunId }
  const panel = mount(NextWorkbenchSandbox, { props, global: { plugins: [createPinia()] } })
  await pass()
  async function tap(name: string) {
    const buttons = panel.findAll('[role="button"]')
    await buttons.find(button => [button.text(), button.attributes('aria-label')].includes(name))!.trigger('tap')
    await pass()
  }
  return { read, panel, tap }
}

enableAutoUnmount(afterEach)
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  return () => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  }
})

// Thirteen reads are the one on mounting plus one every 5 seconds; three are the first plus one
// every 30 seconds. An active run makes even an idle sandbox use the short interval.
it.each([
  ['starting', undefined, 13],
  ['stopping', undefined, 13],
  ['idle', 'run-1', 13],
  ['idle', undefined, 3],
  ['error', undefined, 3],
])('reads a sandbox that is %s (run: %s) %i times in a minute', async (state, runId, reads) => {
  const { read } = await showSandbox({ state }, runId)
  await pass(60_000)
  expect(read).toHaveBeenCalledTimes(reads)
})

it("counts down on the server's clock and reads once at the deadline, even when that read fails", async () => {
  // The server's clock is 90 seconds ahead, so 110 - 90 = 20 seconds remain. Measured on the local
  // clock it would be 110.
  const { read, panel } = await showSandbox({ state: 'idle', server_time: after(90), idle_deadline_at: after(110) })
  expect(panel.text()).toContain('空闲关闭倒计时 20 秒')
  read.mockRejectedValue(new Error('网络不可用'))
  // One millisecond is left, which is rounded up to a full second.
  await pass(19_999)
  expect(panel.text()).toContain('空闲关闭倒计时 1 秒')
  expect(read).toHaveBeenCalledTimes(1)
  await pass(1)
  expect(read).toHaveBeenCalledTimes(2)
  // After the failed read at the deadline the usual 30 seconds apply again, rather than an
  // immediate repeat for a deadline that has now passed.
  await pass(29_999)
  expect(read).toHaveBeenCalledTimes(2)
  // The failed read leaves the last known status on display.
  expect(panel.text()).toMatch(/沙箱空闲.*空闲沙箱即将关闭/)
})

// Only the reads at 0 and 30 seconds happen; the one at 60 is still a millisecond away.
it('does not hurry for a deadline that has passed', async () => {
  const { read } = await showSandbox({ state: 'idle', idle_deadline_at: after(-5) })
  await pass(59_999)
  expect(read).toHaveBeenCalledTimes(2)
})

it('forgets the status on a hide or in another conversation, and drops what was on its way', async () => {
  const { read, panel, tap } = await showSandbox({ state: 'running' })
  await tap('沙箱状态与资源')
  firePage('hide')
  await pass()
  // Hiding the page closes the details too and leaves no timer behind, neither for reading nor for
  // the countdown.
  expect([panel.text(), vi.getTimerCount()]).toEqual(['读取沙箱状态…', 0])

  read
    .mockReturnValueOnce(late(100, { state: 'running' }))
    .mockImplementation(async () => readSandboxStatus({ state: 7 }))
  firePage('show')
  await pass()
  await panel.setProps({ scope: '1001:b', activeRunId: 'run-2' })
  await pass(100)
  // One read each for mounting, showing the page again and the new scope. The second answer, due
  // at 100 ms, reports a running sandbox and must not replace the outcome of the third.
  expect(read).toHaveBeenCalledTimes(3)
  expect(panel.text()).toBe('沙箱不可用')
  await tap('沙箱状态与资源')
  expect(panel.get('[role="alert"]').text()).toBe('沙箱状态暂不可用')
  // The first call closes the open details and reports the step back as used; the second finds
  // nothing to close.
  expect([panel.vm.consumeBack(), panel.vm.consumeBack()]).toEqual([true, false])
})

it('keeps a saved idle time against an older read, and the old one after a failure', async () => {
  const { read, panel, tap } = await showSandbox({ state: 'running', idle_seconds: 300 })
  const save = vi.spyOn(GatewayApi.profile, 'updateSandbox').mockImplementation(() => late(50, 60))
  const pressed = () => panel.get('[aria-pressed="true"]').text()
  await tap('沙箱设置')
  await tap('5 分钟')
  // 300 seconds are already in force, so choosing 5 minutes again saves nothing.
  expect(save).not.toHaveBeenCalled()

  // This read starts before the save and ends after it, at 100 ms against 50, and still carries
  // the old 300 seconds.
  read.mockImplementationOnce(() => late(100, { state: 'running', idle_seconds: 300 }))
  await pass(5_000)
  await tap('1 分钟')
  // The choice is shown as pressed before the server has confirmed it.
  expect([pressed(), panel.get('[role="status"]').text()]).toEqual(['1 分钟', '保存中…'])
  await pass(100)
  expect([pressed(), panel.get('[role="status"]').text()]).toEqual(['1 分钟', '空闲回收设置已保存'])

  // An internal error's message must not reach the user; the general text appears and the
  // selection returns to the last saved minute.
  save.mockRejectedValue(new TypeError('x is undefined'))
  await tap('10 分钟')
  expect([pressed(), panel.get('[role="alert"]').text()]).toEqual(['1 分钟', '设置保存失败'])
  await pass(5_000)
  expect(read).toHaveBeenCalledTimes(3)
})
