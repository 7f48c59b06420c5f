// @vitest-environment jsdom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { platform } from '@test/support/fakePlatform'
import { firePage } from '@test/support/pageHooks'
import * as platformWindow from '@/platform/screen/window'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { RunCostRecord } from '@/services/api/records/costs'
import type { RunRecord } from '@/services/api/records/runs'
import { useNextStore } from '@/stores/next'
import NextTurnMetrics from './NextTurnMetrics.vue'

const START = '2026-03-09T10:00:00Z'
const anchor = { left: 20, top: 600, width: 28, height: 28 }
const finished: RunRecord = { id: 'a', status: 'completed', duration_ms: 3210, usage: { total_tokens: 5500 } }
const pending: RunCostRecord = { run_id: 'a', billing_complete: true, amount_compute: '1.2' }
const charged = { ...pending, billing_state: 'settled' }

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const replyWith = (bill: RunCostRecord) => ({ session_id: 's', current_path_id: null, runs: [bill] })

async function showPopup(run: RunRecord, bill: RunCostRecord) {
  const costs = vi.spyOn(GatewayApi.sessions, 'costs').mockResolvedValue(replyWith(bill))
  const pinia = createPinia()
  const props = { popup: true, anchor, runs: [run], sessionId: 's' }
  const popup = mount(NextTurnMetrics, { props, global: { plugins: [pinia] } })
  await pass(0)
  return { popup, costs, next: useNextStore(pinia) }
}

enableAutoUnmount(afterEach)
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(START) })
  vi.spyOn(platformWindow, 'measureElement').mockResolvedValue(anchor)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// First in the file: the platform is asked only once to report resizes.
it.each<[string, (shown: Awaited<ReturnType<typeof showPopup>>) => unknown]>([
  ['a resize', () => platform.resizeWindow(800)],
  ['a hidden page', () => firePage('hide')],
  ['Escape', () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))],
  ['another conversation', ({ next }) => next.sessionGeneration++],
  ['other runs', ({ popup }) => popup.setProps({ runs: [{ id: 'b' }] })],
])('closes and stops reading on %s', async (_name, act) => {
  const shown = await showPopup(finished, pending)
  await act(shown)
  await pass(20_000)
  expect(shown.popup.emitted('close')).toHaveLength(1)
  expect(shown.costs).toHaveBeenCalledTimes(1)
})

it('counts and reads while the run works, and rests once it is charged', async () => {
  const { popup, costs } = await showPopup({ id: 'a', status: 'running', created_at: START }, pending)
  await pass(5500)
  expect(popup.text()).toContain('处理中运行耗时 5.5 秒')
  expect(popup.text()).toContain('1.2 算力待结算')
  expect(costs).toHaveBeenCalledTimes(2)

  costs.mockResolvedValue(replyWith(charged))
  await popup.setProps({ runs: [finished] })
  await pass(60_000)
  expect(popup.text()).toMatch(/已完成运行耗时 3\.2 秒.*合计0\.55 万.*合计1\.2 算力$/)
  expect(costs).toHaveBeenCalledTimes(3)
  expect(vi.getTimerCount()).toBe(0)
})

it.each([
  [() => Promise.reject(new Error('boom')), '算力账单暂时无法读取，请重新展开后重试。'],
  [async () => ({ ...replyWith(charged), current_path_id: 'p2' }), '账单数据与当前会话路径不匹配，暂不可用。'],
])('keeps the last amounts and stops after a failed read: %#', async (read, error) => {
  const { popup, costs } = await showPopup(finished, pending)
  costs.mockImplementation(read)
  await pass(60_000)
  expect(popup.get('[role="alert"]').text()).toBe(`${error} 已保留上次读取的数据。 账单算力已确定，等待结算。`)
  expect(popup.text()).toContain('1.2 算力待结算 · 暂不可用')
  expect(costs).toHaveBeenCalledTimes(2)
})

it('asks its host for the popup at the place of its button', async () => {
  const props = { runs: [finished], sessionId: 's' }
  const trigger = mount(NextTurnMetrics, { props, global: { plugins: [createPinia()] } })
  await trigger.get('[aria-label="查看运行详情"]').trigger('tap')
  await pass(0)
  expect(trigger.emitted('open')).toEqual([[{ anchor, ...props }]])
})
