// @vitest-environment jsdom
import { SampleFactors, SampleStrategies } from '@gateway/research/samples'
import { expect, it } from 'vitest'
import type { ResearchAssetKind } from '@/services/api/records/research'
import { until } from '@test/support/nextStore'
import { useResearchRig } from '@test/support/researchScreen'
import { tuningCandidates } from '../../results/tuning/tuningCandidates'

const { gateway, open } = useResearchRig()

async function openTuningPane(kind: ResearchAssetKind, activeId: string) {
  const view = await open({ kind, activeId })
  view.panes.show('tuning')
  await view.idle()
  return view
}

it.each([
  ['factor', SampleFactors.lowVolatility.id],
  ['strategy', SampleStrategies.movingAverage.id],
] as const)('applies a candidate to a %s, but never over unsaved edits', async (kind, id) => {
  const { tuning, editing, actions } = await openTuningPane(kind, id)
  const candidate = tuningCandidates(kind, tuning.batch)[1]
  const { source } = editing.contents
  editing.edit({ source: `${source}#` })
  await tuning.applyCandidate(candidate)
  expect(gateway.requests(`POST ${kind}-tunings/:id/apply`)).toEqual([])

  editing.edit({ source })
  await tuning.applyCandidate(candidate)
  expect(actions.noticeText).toBe('候选已应用，源码和参数已更新')
  expect([editing.contents.source, editing.isDirty]).toEqual([gateway.research.asset(id).code, false])
  expect(editing.contents.source).not.toBe(source)
})

it('shows an applied candidate although the reply was lost', async () => {
  const { id } = SampleStrategies.movingAverage
  const { tuning, editing } = await openTuningPane('strategy', id)
  const { source } = editing.contents
  gateway.faults.loseReply('POST strategy-tunings/:id/apply')
  await tuning.applyCandidate(tuningCandidates('strategy', tuning.batch)[1])
  await until(() => editing.contents.source !== source)
  expect(editing.contents.source).toBe(gateway.research.asset(id).code)
})

it('reruns a batch under one request id, follows the new one alone and stops it', async () => {
  const { tuning, actions, next } = await openTuningPane('strategy', SampleStrategies.movingAverage.id)
  const RERUN = 'POST strategy-tunings/:id/rerun'
  gateway.research.pause()
  gateway.faults.answer(RERUN, 200, { id: tuning.batchId })
  await tuning.rerunTuning()
  expect(actions.errorText).toBe('服务端未返回新的调优批次编号')
  await tuning.rerunTuning()
  const [first, second] = gateway.requests(RERUN)
  expect(second.body).toEqual(first.body)
  await until(() => Object.keys(next.researchCursors).join() === `strategy-tuning:${tuning.batchId}`)

  await tuning.cancelTuning()
  expect(tuning.canCancel).toBe(false)
  gateway.research.resume()
  await until(() => tuning.status === 'cancelled')
})

it('asks the agent for a tuning, and opens the chat only once the message has gone out', async () => {
  const { tuning, actions, next, events } = await openTuningPane('factor', SampleFactors.momentum.id)
  next.loading = true
  await tuning.requestTuningInChat()
  expect([actions.errorText, events]).toEqual(['当前消息正在发送，请稍后重试', []])

  next.loading = false
  expect(next.session).toBeNull()
  await tuning.requestTuningInChat()
  expect(events).toEqual([['reference']])
  expect(gateway.conversation.messages(next.session!.id)).toEqual([expect.stringContaining('请对这个因子进行参数调优')])
})

it.each([
  ['factor', SampleFactors.machineLearning.id, '当前资产只读，无法启动调优。'],
  ['strategy', SampleStrategies.blank.id, '请先补充源码并完成校验。'],
  ['factor', SampleFactors.momentum.id, '因子分析正在运行，请结束后再启动调优。'],
] as const)('says why a %s cannot be tuned', async (kind, id, reason) => {
  gateway.research.pause()
  gateway.research.startRun(SampleFactors.momentum.id)
  const { tuning, actions } = await openTuningPane(kind, id)
  await tuning.requestTuningInChat()
  expect(actions.errorText).toBe(reason)
})
