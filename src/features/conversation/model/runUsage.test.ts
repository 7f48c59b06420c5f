/*
 * Checks how the token and cost figures of a run come about from two sources: the usage reports of
 * single model requests, and the session statistics of the runtime. The first two suites test the
 * helpers directly and through the whole reducer, the last one the summary made at the end of a
 * run. The fixtures use small round numbers so that each expected total can be worked out by hand.
 */
import { numbered, someStats } from '@test/support/runEvents'
import { describe, expect, it } from 'vitest'
import type { RunEvent, RunRecord } from '@/services/api/records/runs'
import { reduceRunEvents } from './runReducer'
import { accumulateUsage, parseSessionStats, summarizeNativeStats } from './runUsage'

const request = { input: 100, output: 10, cacheRead: 50, cacheWrite: 0 }
const summary = { input: 1, output: 2, cacheRead: 3, cacheWrite: 4 }
const usage = { type: 'usage', usage: request }
const end = { type: 'completed', summary_usage: summary }
const stats = (phase: string, input: number, fields = {}) => ({
  type: 'session_stats',
  phase,
  stats: someStats(input, fields),
})

function reduce(events: RunEvent[], base?: RunRecord): RunRecord {
  return reduceRunEvents(numbered(...events), 'r', base)
}

describe('the reports of the model', () => {
  it('add up', () => {
    // Input includes what was read from and written to the cache: 100 + 50 for the first request,
    // 20 + 7 for the second, 177 together. Cache writes count as uncached, so that figure is 100 +
    // 27 = 127.
    expect(accumulateUsage({ input: 20, output: 5, cacheRead: 0, cacheWrite: 7 }, accumulateUsage(request))).toEqual({
      input_tokens: 177,
      uncached_input_tokens: 127,
      cache_read_tokens: 50,
      cache_write_tokens: 7,
      output_tokens: 15,
      total_tokens: 192,
      request_count: 2,
    })
  })

  it('leave a figure unknown for good once a part of it was missing', () => {
    // Without cacheWrite the input cannot be worked out, but the reported total of 25 still adds
    // to 160. The output of -1 then makes the total unknown too, and later valid reports do not
    // bring either figure back.
    const partial = accumulateUsage({ input: 20, output: 5, cacheRead: 0, totalTokens: 25 }, accumulateUsage(request))
    expect(partial).toMatchObject({ input_tokens: null, uncached_input_tokens: null, total_tokens: 185 })
    const later = accumulateUsage(request, accumulateUsage({ ...request, output: -1 }, partial))
    expect(later).toMatchObject({ input_tokens: null, total_tokens: null, cache_read_tokens: 150, request_count: 4 })
  })

  it('tell how full the context is, unless the runtime did', () => {
    // The request filled 100 + 50 + 10 = 160 of 640 tokens, which is 25 percent; the empty report
    // after it does not wipe this out.
    expect(reduce([usage, { type: 'usage' }], { context: { limit: 640 } }).context).toEqual({
      limit: 640,
      tokens: 160,
      percent: 25,
      source: 'last_model_usage',
    })
    expect(reduce([usage], { context: { tokens: 1, source: 'pi_rpc' } }).context).toEqual({
      tokens: 1,
      source: 'pi_rpc',
    })
  })
})

describe('the statistics of the runtime', () => {
  it.each([
    { sessionId: '' },
    { cost: -1 },
    { toolCalls: 1.5 },
    { tokens: { input: 1 } },
    { contextUsage: null },
    { contextUsage: { contextWindow: 0, tokens: 1, percent: 1 } },
    { contextUsage: { contextWindow: 10, tokens: null } },
  ])('are refused whole with %j', fields => {
    expect(parseSessionStats({ ...someStats(1), ...fields })).toBeUndefined()
  })

  it('lose the fields we do not know', () => {
    const clean = someStats(1, { sessionFile: 'f', contextUsage: { contextWindow: 10, tokens: null, percent: null } })
    expect(parseSessionStats({ ...clean, extra: 1, tokens: { ...clean.tokens, extra: 1 } })).toStrictEqual(clean)
    expect(summarizeNativeStats([]).stats_status).toBe('legacy')
  })

  const baseline = stats('baseline', 1000)
  // The statistics attached here must be ignored; otherwise 9000 would show up in the cases below.
  const unavailable = { type: 'stats_unavailable', phase: 'final', stats: someStats(9000) }
  // The expected values are status, source, input tokens of the turn, cost of the turn and cost of
  // the session. The turn is the latest report minus the baseline: 1500 - 1000 = 500 tokens and
  // 1.5 - 1 = 0.5. Where the session differs or a counter falls, that difference means nothing and
  // is null, while the session cost still comes from the latest report.
  it.each<[string, RunEvent[], unknown[]]>([
    ['complete', [baseline, usage, stats('final', 1500)], ['available', 'pi_rpc', 500, 0.5, 1.5]],
    ['not final', [baseline, stats('update', 1500)], ['partial', 'pi_rpc', 500, 0.5, 1.5]],
    ['lost at the end', [baseline, stats('update', 1500), unavailable], ['partial', 'pi_rpc', 500, 0.5, 1.5]],
    ['only a baseline', [baseline, usage], ['partial', 'assistant_usage', 150, null, 1]],
    [
      'of another session',
      [baseline, stats('final', 1500, { sessionId: 'other' })],
      ['partial', 'unavailable', null, null, 1.5],
    ],
    [
      'counting backwards',
      [baseline, stats('final', 1500, { totalMessages: 0 })],
      ['partial', 'unavailable', null, null, 1.5],
    ],
    ['missing', [unavailable], ['unavailable', 'unavailable', null, null, null]],
  ])('when %s', (_, events, expected) => {
    const { stats_status, usage_source, usage, cost } = reduce(events)
    expect([stats_status, usage_source, usage?.input_tokens, cost?.turn_usd, cost?.session_usd]).toEqual(expected)
  })

  it('give the context and are kept as received', () => {
    const report = stats('update', 1, { contextUsage: { contextWindow: 10, tokens: 4, percent: 40 } })
    // The report with phase 'odd' leaves no trace, and the model's usage does not replace a
    // context that the runtime has given.
    const run = reduce([{ ...report, collected_at: 'noon' }, stats('odd', 2), usage])
    expect(run.context).toEqual({ tokens: 4, limit: 10, percent: 40, source: 'pi_rpc' })
    expect(run.native_stats?.collected_at).toBe('noon')
    expect(run.native_events).toEqual([{ phase: 'update', stats: report.stats, collected_at: 'noon' }])
  })
})

describe('the closing summary', () => {
  // The summary adds 1 + 2 + 3 + 4 = 10 tokens and one request: 500 becomes 510, and 160 becomes
  // 170. With no other report the total stays null, though the request is counted.
  it.each<[string, RunEvent[], number | null, number]>([
    ['combined', [stats('baseline', 1000), usage, stats('final', 1500), end], 510, 2],
    ['assistant_usage', [usage, end], 170, 2],
    ['assistant_usage', [end], null, 1],
  ])(
    'is counted once (%s, case %#), also when the result is the next base',
    (usage_source, events, total_tokens, request_count) => {
      const expected = { usage_source, usage: { total_tokens, request_count }, summary_usage_counted: true }
      expect(reduce(events)).toMatchObject(expected)
      // Folding the same events onto their own result must not add the 10 tokens a second time.
      expect(reduce(events, reduce(events))).toMatchObject(expected)
    },
  )

  it('waits for the end of the run', () => {
    // The base already holds the summary, but without a terminal event the total stays 160 instead
    // of 170.
    expect(reduce([usage], { summary_usage: summary }).usage?.total_tokens).toBe(160)
  })
})
