/*
 * Pins down how tuning candidates are read, ordered, described, formatted and admitted for
 * applying, and how the times of a curve are normalized. Tables of cases cover the status,
 * applying, time and number rules. The remaining tests build small batches in which fields are
 * missing, unusable or out of order.
 */
import { expect, it } from 'vitest'
import { candidateMetric, formatCandidateMetric } from './candidateMetrics'
import { candidateParameterSummary } from './candidateParameters'
import { normalizeResearchTimestamp } from '../format/curveTimestamp'
import {
  canApplyCandidate,
  candidateId,
  candidateIndex,
  candidateRunPhase,
  tuningCandidates,
  tuningRevisions,
} from './tuningCandidates'

// A bare "running" has to stay waiting; execution_phase alone moves it on. The first two rows
// cover capitals and the one-l spelling.
it.each([
  [{ status: 'Completed' }, 'succeeded'],
  [{ status: 'canceled' }, 'cancelled'],
  [{ status: 'running' }, 'waiting'],
  [{ status: 'running', execution_phase: 'authorizing' }, 'authorizing'],
  [{ status: 'running', execution_phase: 'executing' }, 'running'],
])('gives %j the phase %s', (candidate, phase) => {
  expect(candidateRunPhase(candidate)).toBe(phase)
})

it('lets the first present field decide, even an unusable one', () => {
  // The -1 is present, so candidate_index is never tried and the default fallback of 0 results.
  expect([candidateIndex({ index: -1, candidate_index: 3 }), candidateIndex({ index: '07' })]).toEqual([0, 7])
  expect(
    tuningRevisions({ source_revision: -1, snapshot: { source_revision: 4, expected_config_revision: '2' } }),
  ).toEqual({ config_revision: 2 })
  expect(
    candidateMetric({ performance_preview: { return: 'x' }, metrics: { total_return: 1 } }, 'total_return', 'strategy'),
  ).toBeNull()
  // The opposite rule holds for a factor's drawdown: the unusable 'x' is skipped, and the percent
  // text with its trailing space is read as a ratio.
  expect(
    candidateMetric(
      { metrics: { max_drawdown: 'x' }, group_return_summary: { maxDrawdown: '-50% ' } },
      'max_drawdown',
      'factor',
    ),
  ).toBe(-0.5)
})

it('lists the research candidates in the order of their indexes', () => {
  // The first entry is dropped for its phase and the second for being no record. The last has a
  // falsy trial_id, so its id is used, and its index of 0 puts it ahead of 'a', which sorts by
  // position 2.
  const trials = [{ phase: 'validation' }, null, { trial_id: 'a', run_id: 'r' }, { trial_id: 0, id: 'b', index: 0 }]
  const listed = tuningCandidates('factor', { candidates: 'none', trials })
  expect(listed.map(candidate => [candidateId('factor', candidate), candidate._display_index])).toEqual([
    ['b', 3],
    ['a', 2],
  ])
  // Listing must mark copies only, leaving the caller's entries as they were.
  expect(trials[2]).not.toHaveProperty('_display_index')
})

it("tells what sets a factor's candidate apart from the baseline", () => {
  const baseline = {
    baseline: true,
    analysis_parameters: { period_start: 'x', factor_direction: -1 },
    factor_parameters: { window: 5 },
  }
  // Only the window differs, so the shared direction should vanish from the one-line summary and
  // return in the multi-line one.
  const other = { ...baseline, baseline: false, factor_parameters: { window: 10 } }
  const batch = { candidates: [other, baseline] }
  expect(candidateParameterSummary(other, 'factor', batch)).toBe('window=10')
  expect(candidateParameterSummary(other, 'factor', batch, true)).toBe('方向=反向\nwindow=10')
  // The baseline does not differ from itself and so lists everything except the period.
  expect(candidateParameterSummary(baseline, 'factor', batch)).toBe('方向=反向 · window=5')
  // Neither candidate has a field that strategies read, so the baseline flag alone chooses the
  // message.
  expect([{}, baseline].map(candidate => candidateParameterSummary(candidate, 'strategy'))).toEqual([
    '未返回候选参数',
    '默认参数',
  ])
})

/**
 * The objective of 0 is deliberate input: a falsy figure must still count as a result.
 */
const winner = { id: 'c', status: 'succeeded', objective_value: 0 }

// Each pair is spread over a batch that is ready and a candidate that qualifies. The first row
// changes nothing and passes; each of the others breaks one condition.
it.each([
  [{}, {}, true],
  [{ cancel_requested: true }, {}, false],
  [{ state: 'Cancelled' }, {}, false],
  [{ apply: { status: 'pending' } }, {}, false],
  [{ candidates: [winner, { status: 'running' }] }, {}, false],
  [{}, { status: 'failed' }, false],
  [{}, { id: '' }, false],
  [{}, { objective_value: null }, false],
])('decides whether a batch with %j may apply a candidate with %j', (batch, candidate, mayApply) => {
  expect(
    canApplyCandidate(
      'strategy',
      { candidates: [winner, { status: 'failed' }], ...batch },
      { ...winner, ...candidate },
    ),
  ).toBe(mayApply)
})

// A factor curve keeps only the day, and 29 February 2023 is refused because it does not exist.
// For a strategy, 1704067200 is read as seconds and shown eight hours ahead of UTC, extra fraction
// digits are cut rather than rounded, and the last accepted millisecond is the one before 2101
// begins in UTC.
it.each([
  ['factor', 20240105, '2024-01-05'],
  ['factor', '2024/01/05T20:00:00Z', '2024-01-05'],
  ['factor', '2023-02-29', null],
  ['strategy', '2024-01-01', '2024-01-01'],
  ['strategy', '2024-01-01T10:00:00+0800', '2024-01-01 10:00:00.000'],
  ['strategy', '2024-01-01 10:30:15.123956', '2024-01-01 10:30:15.123'],
  ['strategy', '2024-01-01T24:00', null],
  ['strategy', 1704067200, '2024-01-01 08:00:00.000'],
  ['strategy', Date.UTC(2101, 0, 1) - 1, '2101-01-01 07:59:59.999'],
  ['strategy', Date.UTC(2101, 0, 1), null],
] as const)('spells the time of a %s curve %j as %j', (kind, value, text) => {
  expect(normalizeResearchTimestamp(value, kind)).toBe(text)
})

// Fixed decimals keep the sign of a value that rounds to zero, while trimmed ones drop it. The
// 1234.5% row shows that percentages get no thousands separator, unlike the sample count.
it.each([
  ['factor', 'ic_ir', 0.5, '0.5000'],
  ['factor', 'rank_ic_mean', -0.00001, '-0.0000'],
  ['factor', 'total_return', 0.12345, '12.35%'],
  ['factor', 'sharpe', 1.23456789123, '1.23456789'],
  ['factor', 'valid_sample_count', 123400, '123,400'],
  ['strategy', 'total_return', 0.00005, '0.005%'],
  ['strategy', 'total_return', -0.000000003, '0%'],
  ['strategy', 'total_return', 12.345, '1234.5%'],
  ['strategy', 'sharpe', -0.001, '0'],
  ['strategy', 'sharpe', null, '—'],
] as const)("writes a %s's %s of %j as %j", (kind, key, value, text) => {
  expect(formatCandidateMetric(kind, key, value)).toBe(text)
})
