/*
 * Checks the simulated accounts through the app's own API calls, against a gateway with sample
 * data. The clock is fixed to one market morning, so dates, contract codes and log times can be
 * written out as constants. The first tests compare figures that different resources derive from
 * the same books; the later ones cover the clock, ranges, paging, the life of an account and
 * refusals. Time, quotas and log entries are changed through the simulation controls, which act on
 * the state that the routes read.
 */
import { lendCredential, useGateway } from '@test/support/gateway'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { apiDelete, apiGet, apiSend } from '@/services/api/operations/calls'
import { newRequestId } from '@/services/api/requestId'
import { compound, sum } from '../core/statistics'
import { DAY_MS, instantOf } from '../core/time'
import { SampleStrategies } from '../research/samples'
import { SampleAccounts } from './samples'
import { drawdownEpisodes } from './views/returns'

type Figures = Record<string, number>
type Page = { items: Figures[]; total: number; lastId: number }

const PATH = 'simulation-accounts'
const { futures, stocks, legacy } = SampleAccounts

// A Wednesday morning, while the exchanges are open.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: instantOf('2025-06-18', '10:00') }))
afterEach(() => void vi.useRealTimers())
const gateway = useGateway()
beforeEach(() => void lendCredential(gateway))

/**
 * The type defaults to a page of items; single objects such as funds name their own.
 */
const get = <Reply = Page>(id: string, name: string, query = {}) => apiGet<Reply>(`${PATH}/${id}/${name}`, query)
const versionsOf = (strategy: { id: string }) => gateway.research.historyOf(strategy.id, 'version')
/**
 * A key that an item lacks counts as 0, so one call can name the futures field and the stock field
 * together.
 */
const total = (items: Figures[], ...keys: string[]) => sum(items.flatMap(item => keys.map(key => item[key] ?? 0)))

/**
 * Each call makes a new request id, so a test of repeated requests must keep the object and send
 * it twice.
 */
const aCreation = (fields = {}) => ({
  request_id: newRequestId(),
  version_id: versionsOf(SampleStrategies.futures)[0],
  name: '新账户',
  init_cash: 8888888.88,
  ...fields,
})

// Both markets run through the same checks, though their field names and status codes differ.
describe.each([futures, stocks])('the books of $id', ({ id }) => {
  it('explain the equity by the trades, the positions and the fees', async () => {
    const funds = await get<Figures>(id, 'funds')
    const positions = await get(id, 'positions')
    // The count is far above the default page of 20, or the fees of older trades would be left out
    // of the sum.
    const trades = await get(id, 'trades', { count: 9999 })
    const { tradeQuality } = await get<{ tradeQuality: Figures & { symbolAttribution: Figures[] } }>(id, 'performance')
    const floating = total(positions.items, 'accumulateProfit', 'floatPnl')

    expect(positions.items.length).toBeGreaterThan(0)
    // Equity must equal the deposit plus closed and floating profit, less all fees. A fee or a
    // profit that is booked twice or forgotten shows up here.
    expect(funds.totalValue).toBeCloseTo(
      funds.deposit + tradeQuality.closePnlTotal + floating - total(trades.items, 'cost', 'commission'),
    )
    expect(funds.availableFunds).toBeGreaterThan(0)
    expect(total(tradeQuality.symbolAttribution, 'pnl')).toBeCloseTo(tradeQuality.closePnlTotal)
    // Status 2 means filled in both markets, and each fill adds exactly one filled order; rejected
    // and cancelled attempts must not count.
    expect((await get(id, 'orders', { status: '2' })).total).toBe(trades.total)
  })

  it('lead from the daily returns to the last report, and to the minute of that close', async () => {
    const { daily, performance } = await get<{ daily: Figures[]; performance: Figures }>(id, 'performance')
    const reports = await get(id, 'reports/daily')
    // Reports come newest first, so this is the latest one.
    const [last] = reports.items
    // Minutes are numbers: 15:00 reads as 1500.
    const closing = (await get(id, 'curves/minute')).items.filter(point => point.minute === 1500)

    expect(reports.total).toBe(daily.length)
    // Compounding the daily returns must arrive at the net value per unit of the last report.
    expect(compound(daily.map(day => day.ret)).at(-1)).toBeCloseTo(last.unitNet, 5)
    expect(performance.max_drawdown).toBe(last.maxDrawdown)
    expect(closing.map(point => point.totalValue)).toContain(last.totalValue)
  })
})

it('moves a running account, also at the weekend, and leaves a stopped one as it is', async () => {
  // The first round is on Wednesday, the second four days on, on Sunday. The clock is not reset
  // between them.
  for (const daysLater of [0, 4]) {
    gateway.simulation.advance(daysLater * DAY_MS)
    const seen = Array.from({ length: 8 }, () => {
      // Quotes get a new jitter every 2 seconds, so steps of 5 seconds see a different one each
      // time.
      gateway.simulation.advance(5000)
      return [futures, stocks].map(({ id }) => JSON.stringify(gateway.simulation.read(id, 'funds')))
    })
    expect(new Set(seen.map(([running]) => running)).size).toBeGreaterThan(1)
    expect(new Set(seen.map(([, stopped]) => stopped)).size).toBe(1)
  }
})

it('narrows the days and the trades to the range, but not the lifetime figures', async () => {
  const [all, month] = ['all', 'mtd'].map(range => gateway.simulation.read(stocks.id, 'performance', { range }))
  expect(month.monthly).toEqual([all.monthly?.at(-1)])
  expect(month.tradeQuality?.tradeCount).toBeLessThan(Number(all.tradeQuality?.tradeCount))
  expect(month.performance).toEqual(all.performance)
})

// From d2 two losses of 10% leave 0.9 × 0.9 = 0.81, a drawdown of 0.19, and the gain of 5% on d5
// does not make it good, hence the nulls. The dip on d1 is recovered on d2. Object.values makes
// the order of an episode's keys part of the check.
it('finds the drawdowns, the deepest first', () => {
  const days = [0.1, -0.01, 0.02, -0.1, -0.1, 0.05].map((ret, at) => ({ day: `d${at}`, at, ret, equity: 0, pnl: 0 }))
  expect(drawdownEpisodes(days).map(episode => Object.values(episode))).toEqual([
    ['d2', 'd4', null, -0.19, 2, null, 3],
    ['d0', 'd1', 'd2', -0.01, 1, 1, 2],
  ])
})

it('pages the log without a gap, and filters it', async () => {
  const first = await get(stocks.id, 'logs', { count: 50 })
  // The lastId is exclusive, and ids in an unfiltered log are consecutive, so the next page starts
  // exactly one below it.
  const second = await get(stocks.id, 'logs', { count: 50, lastId: first.lastId })
  expect([first.items.length, second.items[0].id]).toEqual([50, first.lastId - 1])

  gateway.simulation.addLog(stocks.id, '行情断开', 4)
  // The level here is a filter code, which the view translates before it compares.
  const query = { levels: '4', content: '断开', startDate: '2025-06-18', endDate: '2025-06-18' }
  expect((await get(stocks.id, 'logs', query)).items).toMatchObject([{ exhibitTime: '2025-06-18 10:00:00' }])
})

it('creates once per request, trades on start, stops for another version, and deletes', async () => {
  const creation = aCreation()
  const { id } = await apiSend<{ id: string }>(PATH, creation)
  // The same request id returns the account already made; the total of 4 below, three samples and
  // this one, shows that no second one exists.
  expect(await apiSend(PATH, creation)).toMatchObject({ id, status: 0 })
  expect(await apiGet(PATH)).toMatchObject({ total: 4, items: [{ simulationAccountId: id }, {}, {}, {}] })
  expect(await get(id, 'funds')).toMatchObject({ totalValue: 8888888.88 })

  await apiSend(`${PATH}/${id}/start`)
  // Starting is enough for a position to appear at the same instant, as the exchanges are open.
  expect((await get(id, 'positions')).items).toMatchObject([{ contractCode: 'RB2510' }])
  expect(await get(id, 'performance')).toMatchObject({ insufficient: { annual_return: { need: 60, have: 0 } } })

  // Versions are listed newest first, so index 1 is version 1. The running account must come back
  // with status 0.
  await apiSend(`${PATH}/${id}`, { version_id: versionsOf(SampleStrategies.futures)[1] }, 'PATCH')
  expect(await apiGet(`${PATH}/${id}`)).toMatchObject({ status: 0, binding: { version: 1 } })

  await apiDelete(`${PATH}/${id}`)
  await expect(get(id, 'funds')).rejects.toMatchObject({ status: 404 })
})

it('refuses what the real gateway refuses', async () => {
  const stockVersion = { version_id: versionsOf(SampleStrategies.busy)[0] }
  await expect(apiSend(PATH, aCreation({ init_cash: 1.001 }))).rejects.toMatchObject({ status: 422 })
  await expect(apiSend(`${PATH}/${futures.id}`, stockVersion, 'PATCH')).rejects.toMatchObject({ status: 422 })
  await expect(apiDelete(`${PATH}/${legacy.id}`)).rejects.toMatchObject({ status: 422 })

  // The user already has three sample accounts, so a quota of 3 is used up: 3 < 3 is false.
  gateway.simulation.setQuota(1001, 3)
  const detail = { code: 'SIMULATION_ACCOUNT_QUOTA_EXCEEDED', quota: { can_create: false } }
  await expect(apiSend(PATH, aCreation())).rejects.toMatchObject({ status: 409, details: { detail } })

  // The quota set above is the first user's alone, so this refusal comes from ownership: what
  // belongs to another user answers 404, not 403.
  lendCredential(gateway, 1002)
  await expect(get(futures.id, 'funds')).rejects.toMatchObject({ status: 404 })
  await expect(apiSend(PATH, aCreation())).rejects.toMatchObject({ status: 404 })
})
