import { describe, expect, it } from 'vitest'
import type { ResearchAssetKind } from '@/services/api/records/research'
import { tuningCandidates } from '../../results/tuning/tuningCandidates'
import { batchElapsed, summarize } from './batch/batchSummary'
import { candidateViews, sortedViews } from './batch/candidateViews'
import { compareCurves, curveSources } from './comparison/comparisonCurves'
import { curvePoints } from './comparison/comparisonOption'
import { comparisonTooltip } from './comparison/comparisonTooltip'

it.each<[ResearchAssetKind, string | undefined, string[], boolean, string]>([
  ['factor', 'running', ['failed', 'cancelled'], false, '研究未能完成'],
  ['factor', 'running', ['failed', 'succeeded'], false, '研究已完成'],
  ['factor', 'running', ['authorizing', 'succeeded'], true, '等待计算授权'],
  ['factor', 'cancelling', ['queued'], true, '正在停止调优'],
  ['strategy', undefined, ['processing'], true, '候选等待执行'],
  ['strategy', 'completed', ['running'], false, '调优已完成'],
  ['strategy', 'no_valid_candidates', ['failed'], false, '无有效结果'],
])('sums up a %s batch that is %s with %j', (kind, status, statuses, active, title) => {
  const batch = { status, candidates: statuses.map(status => ({ status })) }
  expect(summarize(kind, batch, tuningCandidates(kind, batch))).toMatchObject({ active, title })
})

it('times a batch to its end, or while it lasts to now', () => {
  const batch = { created_at: '2024-01-02 00:00:00' }
  expect(batchElapsed({ ...batch, finished_at: '2024-01-02T00:00:12.340Z' }, 0)).toBe('12.3 秒')
  expect([Date.UTC(2024, 0, 2, 0, 1, 15), null].map(now => batchElapsed(batch, now))).toEqual(['1 分 15 秒', '—'])
})

describe('the table', () => {
  const candidates = [0.1, 0.9, 0.3, 0.1].map((rank_ic_mean, index) => ({
    trial_id: `t${index}`,
    status: index === 1 ? 'failed' : 'succeeded',
    metrics: { rank_ic_mean, max_drawdown: 0.2 },
  }))
  const viewsOf = (kind: ResearchAssetKind, fields = {}) => {
    const batch = { id: 'b', candidates, source_revision: 1, ...fields }
    return candidateViews(kind, batch, tuningCandidates(kind, batch))
  }

  it.each([
    ['desc', [3, 1, 4, 2]],
    ['asc', [1, 4, 3, 2]],
  ] as const)('sorts %s with unfinished candidates last', (direction, numbers) => {
    expect(sortedViews(viewsOf('factor'), { key: 'rank_ic_mean', direction }).map(view => view.number)).toEqual(numbers)
  })

  it('applies a factor only with both frozen revisions, and colours no figure of a strategy', () => {
    expect([{}, { config_revision: 2 }].map(fields => viewsOf('factor', fields)[0].canApply)).toEqual([false, true])
    expect([viewsOf('factor')[0].cells[3].tone, viewsOf('strategy')[0].cells[2].tone]).toEqual(['negative', 'neutral'])
  })
})

describe('the comparison', () => {
  function compare(...curves: Record<string, number>[]) {
    const candidates = curves.map((equities, index) => ({
      run_id: `r${index}`,
      status: 'succeeded',
      strategy_parameters: { rule: '{<b>' },
      performance_preview: { curve: Object.entries(equities).map(([ts, equity]) => ({ ts, equity })) },
    }))
    return compareCurves('strategy', curveSources('strategy', tuningCandidates('strategy', { candidates }), {}))
  }
  const twoCurves = () =>
    compare({ '2024-01-05': 99, '2024-01-02': 100, '2024-01-03': 110 }, { '2024-01-03': 50, '2024-01-04': 60 })!

  it('lays returns on the union of the dates, under the ids that the table uses', () => {
    const comparison = twoCurves()
    expect(comparison.curves.map(({ id }) => id)).toEqual(['r0', 'r1'])
    expect(curvePoints(comparison).map(points => points.map(({ x, y }) => `${x}:${y}`).join(' '))).toEqual([
      '0:0 1:0 2:0.1 4:-0.01',
      '0:0 2:0 3:0.2',
    ])
  })

  it('leaves out curves of one point or without a base, and shows the time when a day has several', () => {
    expect(compare({ '2024-01-02': 1 }, { '2024-01-02': 0, '2024-01-03': 5 })).toBeNull()
    expect(compare({ '2024-01-05 09:31': 1, '2024-01-05 15:00': 2 })?.labelTexts).toEqual([
      '起点',
      '2024/01/05 09:31',
      '2024/01/05 15:00',
    ])
  })

  it('lists the highest curve first and keeps parameters from breaking the markup', () => {
    const tooltip = comparisonTooltip('strategy', twoCurves())
    expect([0, 9].map(axisValue => tooltip([{ axisValue }]))).toEqual(['', ''])
    expect(tooltip.canvasFormatter([{ axisValue: 2.2 }]).split('\n')).toEqual([
      '{date|2024/01/03}',
      '{swatch0|●} {name|#1}  {value|10%}',
      '  {params|rule=｛<b>}',
      '{swatch1|●} {name|#2}  {value|0%}',
      '  {params|rule=｛<b>}',
    ])
    expect(tooltip([{ name: '2024-01-04' }])).toContain('rule={&lt;b&gt;')
  })
})
