import { until, useNextRig } from '@test/support/nextStore'
import { expect, it } from 'vitest'
import { computed, isReactive } from 'vue'

const { gateway, start } = useNextRig()

async function followBacktest() {
  const next = await start()
  const { research } = gateway.conversation
  const id = research.create(1001, 'strategy_backtest', { status: 'running', equity: [100] })
  const channel = `strategy-backtest:${id}`
  const view = computed(() => next.researchViews[channel])
  next.subscribeResearch('strategy_backtest', id, { status: 'queued' })
  return { next, research, id, channel, view }
}

it('follows a backtest to its end without tracking its points', async () => {
  const { next, research, id, channel, view } = await followBacktest()
  expect(view.value).toEqual({ status: 'queued' })
  await until(() => view.value.status === 'running')

  research.publishPatch(id, [{ op: 'append', path: ['equity'], offset: 1, items: [103] }], { terminal: true })
  await until(() => view.value.research_terminal)
  expect(view.value).toMatchObject({ equity: [100, 103], event_seq: 2, research_cursor: 'c2', research_reset: false })
  expect(next.researchCursors[channel]).toBe('c2')
  expect(isReactive(view.value)).toBe(false)
})

it('ignores a second subscription and keeps the last view after the end of the first', async () => {
  const { next, research, id, view } = await followBacktest()
  await until(() => view.value.status === 'running')
  next.subscribeResearch('strategy_backtest', id, { status: 'other' })
  next.unsubscribeResearch('strategy_backtest', id)
  research.publishSnapshot(id, { status: 'failed' })

  // The socket keeps its order: once this one has answered, the snapshot above would have arrived.
  const later = research.create(1001, 'factor_tuning', {})
  next.subscribeResearch('factor_tuning', later)
  await until(() => next.researchViews[`factor-tuning:${later}`])
  expect(view.value.status).toBe('running')
  expect(Object.keys(next.researchCursors)).toEqual([`factor-tuning:${later}`])
})

it('tells of a stream that the gateway refuses', async () => {
  const next = await start()
  next.subscribeResearch('factor_analysis', 'unknown')
  await until(() => next.realtimeError)
  expect(next.realtimeError).toBe('研究记录不存在')
})
