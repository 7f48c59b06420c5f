/*
 * Drives the research part of the gateway through the app's own API client and a WebSocket, and
 * compares the answers with the state read through gateway.research. Tests that look at a run or
 * tuning halfway pause the gateway first and then move the job on with playUntil, so that they
 * don't depend on timing. Others store finished runs with addPastRun and check the figures. Writes
 * carry a fresh request id and the revisions they build on, which the helpers at the top supply.
 */
import { once } from 'node:events'
import { lendCredential, useGateway } from '@test/support/gateway'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import WebSocket from 'ws'
import { factorChartLeaves } from '@/features/research/results/factor/factorChartPayload'
import { researchMetricCards } from '@/features/research/results/metricCards'
import {
  canApplyCandidate,
  candidateRunPhase,
  tuningCandidates,
} from '@/features/research/results/tuning/tuningCandidates'
import { GatewayApi } from '@/services/api/gatewayApi'
import { apiGet, apiSend } from '@/services/api/operations/calls'
import type { AssetReference } from '@/services/api/records/references'
import type { ResultField } from '@/services/api/records/research'
import { newRequestId } from '@/services/api/requestId'
import { applyResearchEvent, type ResearchValue } from '@/services/realtime/research/researchMerge'
import { API_PREFIX } from '../core/routes'
import { DEFAULT_MODEL_ID } from '../settings'
import { sum } from '../core/statistics'
import { SampleFactors, SampleResearch, SampleStrategies } from './samples'
import { factorSource, rotationSource } from './seed/sources'

type Figures = Record<string, number>

const gateway = useGateway()
const { factors, strategies } = GatewayApi
// Each test starts with the default user again, even after one that lent the credential of user
// 1002. The void keeps the hook from returning a value, since Vitest would take a returned
// function for a cleanup.
beforeEach(() => void lendCredential(gateway))

/**
 * Each call makes a new request id. To test a repeated request, keep the returned object and send
 * it twice; calling this again makes a separate write.
 */
const aWrite = (fields: object) => ({ request_id: newRequestId(), ...fields })
/**
 * Relies on historyOf listing the newest record first.
 */
const latest = (assetId: string, which: 'run' | 'tuning' | 'version') => gateway.research.historyOf(assetId, which)[0]

/**
 * The revisions are read at the moment of the call, so a result that is kept across an edit
 * becomes outdated.
 */
function atRevisionsOf(assetId: string, fields = {}) {
  const { source_revision, config_revision } = gateway.research.asset(assetId)
  return aWrite({ expected_source_revision: source_revision, expected_config_revision: config_revision, ...fields })
}

/**
 * The number of rows held so far is the next offset, and 500 is the most that the route gives at
 * once. 1200 rows take three requests, at offsets 0, 500 and 1000.
 */
async function allRows<Row = Figures>(runId: string, field: ResultField, extra = {}): Promise<Row[]> {
  const rows: Row[] = []
  for (let hasMore = true; hasMore;) {
    const page = await strategies.result(runId, field, rows.length, 500, extra)
    rows.push(...(page.items as Row[]))
    hasMore = page.has_more === true
  }
  return rows
}

/** Every value that the app's own merge makes of a channel's events; null for an event that it rejects. */
async function follow(channel: string): Promise<(ResearchValue | null)[]> {
  // The ticket is fetched over HTTP first and then handed to the socket as one of its
  // subprotocols.
  const { ticket } = await apiSend<{ ticket: string }>('mobile/realtime-ticket')
  const socket = new WebSocket(`ws://127.0.0.1:${gateway.port}${API_PREFIX}mobile/ws`, [
    'mirt-mobile-v2',
    `mirt-ticket.${ticket}`,
  ])
  // The first message is awaited before the listener below is attached, so it is not merged as an
  // event of the channel.
  await once(socket, 'message')
  const values: (ResearchValue | null)[] = []
  let cursor: string | undefined
  socket.on('message', text => {
    const { event, data } = JSON.parse(String(text))
    // Each event builds on the value and cursor that the last one left. After a rejected event the
    // merge starts again from an empty value without a cursor.
    const merged = applyResearchEvent(values.at(-1) ?? {}, cursor, { ...data, event })
    cursor = merged?.cursor
    values.push(merged && merged.value)
  })
  socket.send(JSON.stringify({ type: 'subscribe', channel }))
  // One value shows that the subscription is answered, so the caller can move the job on without
  // losing events. The returned array goes on filling afterwards.
  await vi.waitFor(() => expect(values).toHaveLength(1))
  return values
}

async function playOut(id: string, values: (ResearchValue | null)[]) {
  gateway.research.playUntil(id)
  // The job has ended by now, but its events still have to cross the socket. The last merged value
  // must equal the gateway's own record, and no event on the way may have been rejected.
  await vi.waitFor(() => expect(values.at(-1)).toEqual(gateway.research.valueOf(id)))
  expect(values).not.toContain(null)
}

async function askAgent(text: string, ...asset_references: AssetReference[]) {
  const { session } = await GatewayApi.sessions.start(text, newRequestId(), {
    model_id: DEFAULT_MODEL_ID,
    asset_references,
  })
  // The resources are read only once the agent has finished its turn. They come back as one
  // string, in which a test can look for an id.
  await gateway.conversation.whenIdle()
  return JSON.stringify(await GatewayApi.sessions.resources(session.id))
}

describe('assets', () => {
  it('pages the library, counts by search text, and keeps users apart', async () => {
    const first = await factors.list()
    const second = await factors.list({ cursor: first.next_cursor, includeCounts: false })
    // The set removes duplicates, so 30 ids from two pages show that no asset is given twice or
    // left out.
    expect(new Set([...first.items, ...second.items].map(item => item.id)).size).toBe(30)
    expect([first.counts?.all, second.counts, second.next_cursor]).toEqual([30, undefined, null])
    // The items keep to the chosen market, while the counts cover the search text in other markets
    // too: the future match is counted but not listed.
    expect(await factors.list({ query: '动量', market: 'etf' })).toMatchObject({
      items: [SampleFactors.etf],
      counts: { etf: 1, future: 1 },
    })

    // To another user the assets and runs look as if they did not exist: the answer is not found,
    // not forbidden.
    lendCredential(gateway, 1002)
    expect((await factors.list()).items).toEqual([])
    await expect(factors.getSource(SampleFactors.etf.id)).rejects.toMatchObject({ code: 'factor_not_found' })
    await expect(factors.runDetail(SampleResearch.factor_analysis.id)).rejects.toMatchObject({ status: 404 })
  })

  it('writes once per request, and only onto the revision that was named', async () => {
    const creation = aWrite({ title: '新策略', description: '', market: 'etf', code: '' })
    const { id } = await strategies.create(creation)
    // The same request id gives back the asset already made. The next call has the same title
    // under a new request id, and so meets the name conflict.
    expect((await strategies.create(creation)).id).toBe(id)
    await expect(strategies.create(aWrite({ title: '新策略', market: 'etf' }))).rejects.toMatchObject({
      code: 'strategy_name_conflict',
    })

    // The open brackets on the second line make the source invalid, which does not stop it from
    // being saved.
    const save = aWrite({ base_source_revision: 1, code: 'def init():\n    f("(", [1' })
    await strategies.saveSource(id, save)
    // The repeated save still names revision 1, yet it gets the first answer, with revision 2, and
    // no conflict. The new request below names revision 1 as well and is refused.
    expect(await strategies.saveSource(id, save)).toMatchObject({
      source_revision: 2,
      config_revision: 1,
      validation: { status: 'invalid', diagnostics: [{ line: 2 }] },
    })
    await expect(strategies.saveSource(id, aWrite({ base_source_revision: 1, code: '' }))).rejects.toMatchObject({
      status: 409,
    })
    // The revisions are current here, so it is the invalid source that keeps the strategy from
    // running.
    await expect(strategies.run(id, atRevisionsOf(id))).rejects.toMatchObject({ code: 'strategy_quality_gate_failed' })
  })

  it('keeps parameters that are not valid as a draft', async () => {
    const { id, parameters } = await factors.get(SampleFactors.formula.id)
    const parameters_draft = { ...parameters, period_end: '2020-01-01' }
    // The valid parameters stay as they were beside the draft, and the configuration still moves
    // from revision 1 to 2.
    expect(await factors.patch(id, { base_config_revision: 1, parameters_draft })).toMatchObject({
      parameters,
      parameters_draft,
      parameter_validation: { status: 'invalid', config_revision: 2, diagnostics: [{ field: 'period_end' }] },
    })
    await expect(factors.remove(SampleFactors.machineLearning.id)).rejects.toMatchObject({ status: 403 })
  })

  it('saves a run as a version once, and restores it', async () => {
    const { id } = SampleStrategies.rotation
    const { code } = gateway.research.asset(id)
    const names = { run_id: latest(id, 'run'), name: '初版' }
    await strategies.createVersion(id, aWrite(names))
    // aWrite gives this call another request id, so it counts as a second attempt to save the run
    // and not as a repeat of the first.
    await expect(strategies.createVersion(id, aWrite(names))).rejects.toMatchObject({
      code: 'version_run_already_saved',
    })

    // Taken before the edit on purpose: the edit moves the source on, so restoring with these
    // revisions is a conflict, while freshly read ones work.
    const outdated = atRevisionsOf(id)
    gateway.research.edit(id, { code: 'def other(): pass' })
    expect((await strategies.get(id)).current_version).toEqual({ version: 1, modified: true })
    await expect(strategies.restoreVersion(id, latest(id, 'version'), outdated)).rejects.toMatchObject({ status: 409 })
    await strategies.restoreVersion(id, latest(id, 'version'), atRevisionsOf(id))
    expect(await strategies.getSource(id)).toMatchObject({ code, current_version: { modified: false } })
  })
})

describe('runs', () => {
  it('streams a backtest through its stages, anew after a retry, and bills it', async () => {
    // While paused, the run moves only when playUntil plays it, so the socket can subscribe before
    // the first step.
    gateway.research.pause()
    const { id } = await strategies.run(SampleStrategies.bound.id, atRevisionsOf(SampleStrategies.bound.id))
    const values = await follow(`strategy-backtest:${id}`)
    // A backtest has its first metrics after the first beat of its simulation, when an eighth of
    // the days is done. The chart must then show just those days and call itself incomplete.
    gateway.research.playUntil(id, run => run.metrics !== undefined)
    const partial = await strategies.chart(id)
    expect(partial).toMatchObject({ complete: false, points: gateway.research.valueOf(id).equity })

    // The retry keeps the run's id, so the open subscription carries both attempts and the merge
    // has to cope with the restart.
    gateway.research.retry(id)
    await playOut(id, values)
    // Values from before the first stage have no stage name and are filtered out.
    const stages = new Set(values.map(value => (value?.progress as { stage?: string }).stage).filter(Boolean))
    expect(stages.size).toBe(9)
    expect(values.at(-1)).toMatchObject({
      attempt: 2,
      status: 'succeeded',
      terminal: true,
      equity: (await strategies.chart(id)).points,
    })
    const { entries } = await apiGet<{ entries: { run_id?: string }[] }>('billing/entries')
    // Two attempts under one id must leave a single entry in the bill.
    expect(entries.filter(entry => entry.run_id === id)).toHaveLength(1)
  })

  it('stops a run, which then cannot be shared', async () => {
    gateway.research.pause()
    const id = gateway.research.startRun(SampleFactors.etf.id)
    // Cancelling only marks the run. The job sees the mark at its next step, here before any work
    // has begun, which is why nothing is charged.
    expect(await factors.cancel(id)).toMatchObject({ status: 'cancelling', cancel_requested: true })
    gateway.research.playUntil(id)
    expect(await factors.runDetail(id)).toMatchObject({
      status: 'cancelled',
      billing_status: 'not_charged',
      terminal: true,
    })
    await expect(factors.createShare(id)).rejects.toMatchObject({ status: 422 })
  })

  it.each(['rotation', 'bound', 'futures', 'busy'] as const)(
    'keeps the books of the %s strategy in agreement',
    async name => {
      const id = latest(SampleStrategies[name].id, 'run')
      const metrics = (await strategies.runDetail(id)).metrics as Figures
      const chart = (await strategies.chart(id)) as Record<string, Figures[]>
      const symbols = await allRows(id, 'symbol_performance')
      const trades = await allRows(id, 'trades')

      expect(chart.points.at(-1)?.equity).toBe(metrics.final_equity)
      // The strategies start with 1,000,000, so a final equity of 1,250,000 must go with a total
      // return of 0.25.
      expect(metrics.final_equity / 1e6 - 1).toBeCloseTo(metrics.total_return, 5)
      // A precision of 0 lets the sum of the rounded rows differ from the total by less than 0.5.
      expect(sum(symbols.map(row => row.net_pnl))).toBeCloseTo(metrics.final_equity - 1e6, 0)
      // The trades are counted three ways, from the rows, by symbol and by day, and each count
      // must equal the one in the metrics.
      const counts = [
        trades.length,
        sum(symbols.map(row => row.trade_count)),
        sum(chart.trade_days.map(day => day.total)),
      ]
      expect(counts).toEqual(Array(3).fill(metrics.trade_count))

      const symbol = String(symbols[0].symbol)
      const { bars } = await strategies.symbolChart(id, symbol)
      const [first] = await allRows(id, 'trades', { symbol })
      // display_ts begins with the day, which is all that a bar's timestamp holds. The trade's
      // price must lie within half a percent of that day's open.
      const bar = bars.find(({ timestamp }) => String(first.display_ts).startsWith(String(timestamp)))
      expect(first.price / Number(bar?.open)).toBeCloseTo(1, 2)
    },
  )

  it('gives other parameters other results, and the same the same', () => {
    // The first and third strategy have the same source, the second a window of 40 instead of 20.
    // Equal returns for the equal pair show that results depend on the inputs and not on chance.
    const returns = [20, 40, 20].map((window, index) => {
      const id = gateway.research.addAsset(1002, {
        kind: 'strategy',
        title: `策略${index}`,
        code: rotationSource(window, 3, 10),
      })
      return gateway.research.metricsOf(gateway.research.addPastRun(id, Date.now()))?.total_return
    })
    expect(returns[1]).not.toBe(returns[0])
    expect(returns[2]).toBe(returns[0])
  })

  // Besides the defaults, the cases try many groups with the direction reversed, and a single
  // symbol with an early end of the period, where figures could easily be missing.
  it.each([
    ['stock', {}],
    ['future', { group_number: 20, factor_direction: -1 }],
    ['etf', { symbols: ['510300.SH'], period_end: '2021-01-05' }],
  ] as const)('fills every card and chart of a %s analysis with %j', async (market, changes) => {
    const id = gateway.research.addAsset(1001, {
      kind: 'factor',
      title: '因子',
      market,
      code: factorSource('', 5, 'close'),
    })
    gateway.research.edit(id, { parameters: { ...gateway.research.asset(id).parameters, ...changes } })
    const run = await factors.runDetail(gateway.research.addPastRun(id, Date.now()))

    expect(researchMetricCards('factor', run).filter(card => card.value === '—')).toEqual([])
    expect(factorChartLeaves({ returns: run.return_chart, ics: run.ic_charts })).toHaveLength(11)
    // JSON.stringify writes NaN and infinite numbers as null, so this finds them at any depth.
    expect(JSON.stringify(run)).not.toMatch(/null|NaN/)
    const { series } = factorChartLeaves(run.return_chart)[0]
    // The series that total_return describes comes first in the future case, whose direction is
    // -1, and last but one in the others.
    const chosen = series.at(market === 'future' ? 0 : -2) as { data: number[] }
    expect(chosen.data.at(-1)).toBeCloseTo((run.metrics as Figures).total_return, 5)
  })

  it('keeps a link until it is revoked, and never shares the source', async () => {
    const { id } = SampleResearch.strategy_backtest
    const { token, result } = await strategies.createShare(id)
    expect(result).toMatchObject({ title: SampleStrategies.rotation.title, initial_balance: 1e6 })
    expect(JSON.stringify(result)).not.toContain('def ')
    // Sharing again gives the same token while the link stands; after it is revoked, a new token
    // is made.
    expect((await strategies.createShare(id)).token).toBe(token)
    await strategies.revokeShare(id)
    expect((await strategies.createShare(id)).token).not.toBe(token)
  })
})

describe('tunings', () => {
  it.each([
    ['factor', SampleFactors.reversal.id, factors, 'trial_id'],
    ['strategy', SampleStrategies.rotation.id, strategies, 'candidate_id'],
  ] as const)('tunes a %s at the request of the chat, and applies a candidate', async (kind, id, api, idField) => {
    // Paused before the agent is asked, so that the tuning it starts is still at its beginning
    // when the socket subscribes.
    gateway.research.pause()
    const runCount = gateway.research.historyOf(id, 'run').length
    const resources = await askAgent('请对这个策略进行参数调优。', { kind, id })
    const tuningId = latest(id, 'tuning')
    expect(resources).toContain(tuningId)

    const values = await follow(`${kind}-tuning:${tuningId}`)
    await playOut(tuningId, values)
    // Phases are collected from every value received, not just the last, because waiting,
    // authorizing and running are gone by the end.
    const phases = values.flatMap(value => tuningCandidates(kind, value).map(candidateRunPhase))
    expect(new Set(phases)).toEqual(new Set(['waiting', 'authorizing', 'running', 'succeeded', 'failed']))
    // The runs of the candidates belong to the tuning and must not appear in the asset's own
    // history.
    expect(gateway.research.historyOf(id, 'run')).toHaveLength(runCount)

    const batch = await api.tuningDetail(tuningId)
    const candidate = tuningCandidates(kind, batch)[2]
    expect(canApplyCandidate(kind, batch, candidate)).toBe(true)
    // Factor candidates carry a trial_id and strategy candidates an id; idField names the field in
    // which the route expects it.
    await api.applyTuning(tuningId, atRevisionsOf(id, { [idField]: candidate.trial_id ?? candidate.id }))
    expect(canApplyCandidate(kind, await api.tuningDetail(tuningId), candidate)).toBe(false)
    // A new run with the applied parameters must reach exactly the metrics that the candidate
    // showed.
    expect(gateway.research.metricsOf(gateway.research.addPastRun(id, Date.now()))).toEqual(candidate.metrics)
  })

  it('reruns a batch, and stops the candidates that are still open', async () => {
    gateway.research.pause()
    const { id } = await strategies.rerunTuning(SampleResearch.strategy_tuning.id, newRequestId())
    // Stops while the third candidate is running: two have succeeded by then, and the running one
    // and the three that wait must end as cancelled.
    gateway.research.playUntil(id, batch => tuningCandidates('strategy', batch)[2].status === 'running')
    await strategies.cancelTuning(id)
    gateway.research.playUntil(id)
    const batch = await strategies.tuningDetail(id)
    expect(batch.status).toBe('cancelled')
    expect(tuningCandidates('strategy', batch).map(candidateRunPhase)).toEqual([
      'succeeded',
      'succeeded',
      ...Array(4).fill('cancelled'),
    ])
  })
})

describe('the agent', () => {
  it('repairs the source of a failed run and runs it again', async () => {
    const { id } = SampleStrategies.failed
    const failed = await strategies.runDetail(latest(id, 'run'))
    expect(failed).toMatchObject({ status: 'failed', error: { code: 'STRATEGY_RUNTIME_ERROR', line: 10 } })
    await askAgent('请检查这次失败的研究任务，修复原因后说明修改。', { kind: 'strategy_backtest', id: failed.id })
    // Revision 2 shows that the agent saved a repaired source. The new run stands before the
    // failed one, which is kept.
    expect((await strategies.getSource(id)).source_revision).toBe(2)
    expect((await strategies.backtests(id)).runs.map(run => run.status)).toEqual(['succeeded', 'failed'])
  })

  it('makes a real factor for a user who has none', async () => {
    lendCredential(gateway, 1002)
    const resources = await askAgent('检验一个因子')
    const { items } = await factors.list()
    expect(items).toMatchObject([{ analysis_count: 1, latest_run: { status: 'succeeded' } }])
    expect(resources).toContain(items[0].id)
  })
})

it('finds ETFs by name and by code', async () => {
  for (const q of ['黄金', '518880']) {
    expect(await apiGet('market/instruments', { market: 'etf', limit: 10, q })).toMatchObject({
      items: [{ symbol: '518880.SH' }],
    })
  }
})
