import { expect, it } from 'vitest'
import type { RunRecord } from '@/services/api/records/runs'
import type { ModelEntry } from '@/services/api/records/settings'
import { contextFillOf, savedThreshold } from './contextUsage'
import { modelsInListOrder, shortLevelLabel } from './modelChoices'
import { describeModel } from './modelDetails'

const aModel = (fields: Partial<ModelEntry> = {}): ModelEntry => ({ id: 'm', name: '模型', ...fields })

it('lists known vendors first and the rest as the catalogue has them', () => {
  const models = ['Grok', '自有', 'GLM', 'Claude'].map(name => aModel({ name }))
  expect(modelsInListOrder(models).map(({ name }) => name)).toEqual(['Claude', 'GLM', 'Grok', '自有'])
})

it("falls back to the model's own level when the chosen one is not allowed", () => {
  const model = aModel({ thinking: { levels: ['off', 'low'], default: 'low' } })
  expect([shortLevelLabel(model, 'off'), shortLevelLabel(model, 'high'), shortLevelLabel(aModel(), 'high')]).toEqual([
    '关',
    '低',
    '',
  ])
})

it.each([
  [0.000015, 7.2, '0.000108'],
  [1.2e-7, 1, '0.00000012'],
  [25, '4', '100'],
  [null, 7.2, '0'],
  ['免费', 7.2, '—'],
  [undefined, 7.2, '—'],
  [3, undefined, '—'],
])('shows the price %s at the factor %s as %s', (input, factor, shown) => {
  const { prices } = describeModel(aModel({ display_pricing: { input }, display_price_to_compute: factor }))
  expect(prices[0]).toEqual({ label: '输入', amount: shown })
})

it('spells out peak times and long-context prices', () => {
  const display_pricing = {
    input: 1,
    output: 4,
    cache_write_billing: 'included',
    cache_write_ttl: '5m',
    time_of_use: {
      timezone: 'Asia/Shanghai',
      peak_weekdays: [1, 7],
      peak_windows: [{ start: '09:00', end: '12:00' }],
      peak: { input: 2, output: 8, cache_read: 0.1 },
    },
    long_context: { input_threshold: 200_000, threshold_inclusive: true, input_multiplier: 2, output_multiplier: 1.5 },
  }
  const { prices, notes } = describeModel(aModel({ display_pricing, display_price_to_compute: 3 }))
  expect(prices[3].amount).toBe('不单独计费')
  expect(notes).toEqual([
    '高峰 北京时间 周一、周日 09:00–12:00；其余时段为低峰',
    '高峰：输入 6 · 输出 24 · 缓存读 0.3',
    '低峰：输入 — · 输出 — · 缓存读 —',
    '长上下文阈值：≥ 20 万 tokens',
    '长上下文：输入 6 · 输出 18 · 缓存读 —',
    '缓存写有效期：5m',
  ])
})

it.each([
  [false, 97, 95],
  [false, null, 80],
  [true, 60, 75],
])('reads the threshold (default: %s, own: %s) as %i', (uses_default, threshold_percent, shown) => {
  expect(savedThreshold({ uses_default, threshold_percent, default_threshold_percent: 75 })).toBe(shown)
})

it('takes the context use from the newest run that this model has measured', () => {
  const aRun = (model_id: string, percent: number, source = 'pi_rpc'): RunRecord => ({
    model_id,
    context: { tokens: percent * 10, percent, source },
  })
  const turns = [
    [aRun('m', 1)],
    [aRun('m', 2), aRun('m', 3)],
    [aRun('other', 4), aRun('m', 5, 'last_model_usage')],
  ].map((runs, ordinal) => ({ id: `t${ordinal}`, ordinal, messages: [], runs }))

  expect(contextFillOf(turns, aModel({ context_window: 1000 }), true)).toEqual({ tokens: 30, limit: 1000, percent: 3 })
  expect(contextFillOf(turns, aModel({ id: 'unused' }), true)).toEqual({ tokens: null, limit: null, percent: null })
  expect(contextFillOf([], aModel(), false)).toMatchObject({ tokens: 0, percent: 0 })
})
