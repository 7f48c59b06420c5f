// @vitest-environment jsdom
import { SampleFactors, SampleStrategies } from '@gateway/research/samples'
import { beforeEach, describe, expect, it } from 'vitest'
import { nextTick } from 'vue'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import { until } from '@test/support/nextStore'
import { useResearchRig } from '@test/support/researchScreen'
import { historyLabel } from './historyLabel'

const { gateway, open } = useResearchRig()
const { id } = SampleStrategies.bound
const START = 'POST strategies/:id/backtests'
const READ = 'GET strategy-backtests/:id'
const CHART = 'GET strategy-backtests/:id/chart'

const openStrategy = () => open({ kind: 'strategy', activeId: id, symbolHosted: true })

async function startBacktest() {
  const view = await openStrategy()
  await view.runs.runAsset()
  await until(() => view.runs.liveRun?.research_cursor && view.runs.chart.curve)
  return view
}

beforeEach(() => gateway.research.pause())

describe('starting', () => {
  it('saves the settings first, and stops at their diagnostics', async () => {
    const { editing, runs, actions } = await open({ kind: 'factor', activeId: SampleFactors.momentum.id })
    editing.edit({ parameters: { ...editing.contents.parameters, period_end: '2001-01-01' } })
    await runs.runAsset()
    expect([actions.errorText, runs.wasStoppedBySettings]).toEqual([expect.stringContaining('未通过校验'), true])
    expect(gateway.requests('POST factors/:id/analyses')).toEqual([])
  })

  it('starts one run when its reply is lost, and another when the user asks again after that', async () => {
    const { runs, panes } = await openStrategy()
    const before = gateway.research.historyOf(id, 'run')
    gateway.faults.loseReply(START)
    await runs.runAsset()
    await runs.runAsset()
    expect(gateway.research.historyOf(id, 'run')).toEqual([runs.runId, ...before])
    expect(panes.activePane).toBe('results')

    await runs.selectRun(before[0])
    await runs.runAsset()
    expect(gateway.research.historyOf(id, 'run')).toHaveLength(before.length + 2)
  })

  it.each(['arrives late', 'is lost'])('starts another run after one whose reply %s, the user gone', async reply => {
    const { runs, opening, idle } = await openStrategy()
    if (reply === 'is lost') gateway.faults.loseReply(START)
    else gateway.faults.delay(START, 50)
    void runs.runAsset()
    await until(() => gateway.requests(START).length > 0)
    opening.closeDocument()
    await idle()

    await opening.openAsset(id)
    const { runId } = runs
    await runs.cancelRun()
    await runs.runAsset()
    expect(gateway.research.historyOf(id, 'run').slice(0, 2)).toEqual([runs.runId, runId])
  })

  it('tries again under a new request id once the gateway has refused', async () => {
    const { runs, actions } = await openStrategy()
    gateway.faults.answer(START, 402, { error: { code: 'compute_quota_exceeded', message: '' } })
    await runs.runAsset()
    expect(actions.errorText).toBe('算力余额不足')
    await runs.runAsset()
    const [refused, started] = gateway.requests(START).map(({ body }) => (body as { request_id: string }).request_id)
    expect(started).not.toBe(refused)
  })

  it('shows what another device has saved when the run is refused for it', async () => {
    const { runs, editing } = await openStrategy()
    gateway.research.edit(id, { code: 'def theirs(): pass' })
    await runs.runAsset()
    await until(() => editing.contents.source === 'def theirs(): pass')
  })
})

describe('following', () => {
  it('neither reads nor derives anything for progress alone, and reads the curve again at the end', async () => {
    const { runs } = await startBacktest()
    const { run } = runs
    const reads = gateway.requests(READ).length
    gateway.research.publishPatch(runs.runId, [{ op: 'set', path: ['progress'], value: { percent: 41 } }])
    await until(() => JSON.stringify(runs.liveRun?.progress) === '{"percent":41}')
    await runs.chart.reload()
    expect(runs.run).toBe(run)
    expect(gateway.requests(READ)).toHaveLength(reads)

    gateway.research.playUntil(runs.runId)
    await until(() => runs.run?.status === 'succeeded' && runs.chart.curve?.complete)
    expect(gateway.requests(CHART).length).toBeLessThanOrEqual(4)
  })

  it("keeps the channel's status over a record that was fetched before it", async () => {
    const { runs, actions } = await startBacktest()
    const cancel = gateway.faults.hold('POST strategy-backtests/:id/cancel')
    void runs.cancelRun()
    await cancel.arrived
    gateway.research.playUntil(runs.runId)
    await until(() => runs.run?.status === 'cancelled')
    cancel.release()
    await until(() => !actions.isBusy)
    expect(runs.run?.status).toBe('cancelled')
  })

  it('polls while the socket is down, into a new attempt too', async () => {
    const { runs } = await startBacktest()
    const { runKey } = runs
    gateway.faults.refuseConnection('POST mobile/realtime-ticket', { times: Infinity })
    gateway.realtime.cutAll()
    await until(() => realtimeClient.state !== 'connected')
    gateway.research.retry(runs.runId)
    gateway.research.playUntil(runs.runId)
    await until(() => runs.run?.status === 'succeeded')
    expect(runs.runKey).not.toBe(runKey)
  })

  it('closes the share dialog and the symbol with a new attempt, not for a look at another window', async () => {
    const { runs, panes, overlays, events, isPageVisible } = await openStrategy()
    panes.show('results')
    await until(() => runs.liveRun?.research_cursor && runs.chart.curve)
    overlays.openShare()
    overlays.openSymbol(' 600000.SH ', '600000.sh')
    expect([overlays.isSharing, overlays.hostedSymbol?.name]).toEqual([true, undefined])
    isPageVisible.value = false
    await nextTick()
    isPageVisible.value = true
    await nextTick()
    expect(overlays.isSharing).toBe(true)

    gateway.research.retry(runs.runId)
    await until(() => !overlays.isSharing)
    expect(events.map(([name]) => name)).toEqual(['open-symbol', 'close-symbol'])
    expect(runs.run?.metrics).not.toEqual(expect.objectContaining({ sharpe: expect.anything() }))
  })
})

describe('versions', () => {
  it('saves a run once under a name of 120 characters, whatever their size', async () => {
    const { runs, versions, histories, doc } = await startBacktest()
    gateway.research.playUntil(runs.runId)
    await until(() => runs.run?.status === 'succeeded')
    versions.openVersionDialog()
    expect(versions.form.name).toBe('回测版本 2025/1/9')

    versions.form.name = '📈'.repeat(120)
    gateway.faults.loseReply('POST strategies/:id/versions')
    await versions.saveVersion()
    await versions.saveVersion()
    expect([versions.runId, histories.versions.items.length, doc.asset?.current_version?.version]).toEqual(['', 2, 2])
  })

  it('restores over unsaved edits only when the user agrees', async () => {
    const { versions, editing, user } = await openStrategy()
    const [versionId] = gateway.research.historyOf(id, 'version')
    editing.edit({ source: 'def mine(): pass' })
    user.agrees = false
    await versions.restore('version', versionId)
    expect(editing.isDirty).toBe(true)

    user.agrees = true
    await versions.restore('version', versionId)
    expect([editing.contents.source, editing.isDirty]).toEqual([gateway.research.valueOf(versionId).code, false])
  })
})

it('holds the run channel only while the results can be seen', async () => {
  const { runs, next, isPageVisible } = await startBacktest()
  isPageVisible.value = false
  await nextTick()
  expect(next.researchCursors).toEqual({})

  gateway.research.playUntil(runs.runId)
  isPageVisible.value = true
  await until(() => runs.run?.status === 'succeeded')
})

it('unlocks tuning when an analysis ends that is not the open one', async () => {
  const { id } = SampleFactors.momentum
  const [older] = gateway.research.historyOf(id, 'run')
  const { runs, panes, tuningGates } = await open({ kind: 'factor', activeId: id })
  gateway.research.pause()
  await runs.runAsset()
  const started = runs.runId
  await runs.selectRun(older)
  gateway.research.playUntil(started)
  expect(runs.isAnalysisRunning).toBe(true)

  panes.show('tuning')
  await until(() => tuningGates.blockReason === '')
})

it('labels a run of the history by its time and status', () => {
  const run = { created_at: '2024-05-06T06:03:09Z', status: 'failed' }
  expect([run, {}].map(historyLabel)).toEqual(['2024-05-06 14:03:09 · 失败', '时间未记录 · —'])
})
