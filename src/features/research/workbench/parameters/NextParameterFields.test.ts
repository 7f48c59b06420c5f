// @vitest-environment jsdom
import { config, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { controlsOf } from '@test/support/controls'
import { lendCredential, useGateway } from '@test/support/gateway'
import AppTextField from '@/components/controls/AppTextField.vue'
import type { UnknownRecord } from '@/utils/values'
import { arrangeFields, fieldCaption } from './fieldList'
import { steppedValue } from './fieldValues'
import NextParameterFields from './NextParameterFields.vue'
import { periodBounds } from './periodBounds'

const gateway = useGateway({ sampleData: false })
const SEARCH = 'GET market/instruments'

beforeEach(() => {
  config.global.plugins = [createPinia()]
  lendCredential(gateway)
})

/**
 * Mounts the fields with a parent that writes each update back into the prop, as v-model does.
 * Without that the second of several typed texts would start from the old value.
 */
function open(modelValue: UnknownRecord, props: object = {}) {
  const store = (value: UnknownRecord): unknown => view.setProps({ modelValue: value })
  const view = mount(NextParameterFields, { props: { modelValue, ...props, 'onUpdate:modelValue': store } })
  // Reads the first text field only, so the typing tests put the field in question first.
  const shownText = () => view.getComponent(AppTextField).props('modelValue')
  return { view, ...controlsOf(view), shownText, stored: () => view.props('modelValue') }
}

describe('the fields', () => {
  const backtest = { margin_rate: 1, standard_symbol: 'csi300', commission_rate: 1, frequency: '1d', market_type: '' }
  // Parsed from text because JSON.parse makes "__proto__" an own key, while an object literal
  // would set the prototype. Its x must not appear among the captions.
  const parameters = JSON.parse(`{"source":{"slippage":1},"__proto__":{"x":1},"backtest":${JSON.stringify(backtest)}}`)

  it.each([
    ['stock', ['频率', '手续费率', '基准指数', '滑点 · source']],
    ['future', ['保证金倍率', '手续费倍率', '频率', '滑点 · source', '合约类型']],
  ])('are chosen and ordered for the market %s', (market, captions) => {
    // The market decides the choice of fields as well as their captions: commission_rate is a rate
    // for stocks and a multiple for futures, and the margin appears for futures alone.
    expect(arrangeFields(parameters, market).others.map(field => fieldCaption(field, market))).toEqual(captions)
  })

  // Without backtest parameters the period spans up to five years and excludes the other date
  // itself. With them that date is allowed, and the span is ten years, or one for the frequency
  // '1M'. 2023-02-29 does not exist and gives no bounds.
  it.each([
    [{}, '2024-02-29', ['2019-03-01', '2024-02-28'], ['2024-03-01', '2029-02-28']],
    [{ backtest: { frequency: '1M' } }, '2024-01-15', ['2023-01-15', '2024-01-15'], ['2024-01-15', '2025-01-15']],
    [{ backtest: {} }, '2024-01-15', ['2014-01-15', '2024-01-15'], ['2024-01-15', '2034-01-15']],
    [{}, '2023-02-29', [undefined, undefined], [undefined, undefined]],
  ])('bound the period of %j by the other date, %s', (own, date, starts, ends) => {
    // The same date serves as start and end, so one call yields both directions.
    const { period_start, period_end } = periodBounds(own, date, date)
    expect([period_start, period_end].map(({ min, max }) => [min, max])).toEqual([starts, ends])
  })

  it('show each issue under the field that it names', () => {
    // A field can be named by its full path or by its bare name: 'slippage' finds the one inside
    // backtest. 'other' matches nothing and adds no alert.
    const issues = ['parameters_draft.backtest.period_end', 'slippage', 'other'].map(field => ({
      field,
      message: field,
    }))
    const { view } = open({ backtest: { period_end: '', slippage: 0 } }, { issues })
    expect(view.findAll('[role=alert]').map(alert => alert.text())).toEqual([issues[0].field, 'slippage'])
    expect(view.findAll('.app-field--invalid')).toHaveLength(2)
  })
})

describe('typing', () => {
  // Text that is no number is stored as typed, like '12a', and a parameter that was a string stays
  // one, like '007'. The key 'a.b' contains a dot and must not be taken for a path; its list is
  // stored as strings.
  it.each<[string, UnknownRecord, string[], UnknownRecord]>([
    ['初始资金', { init_balance: 1, z: 1 }, ['12a'], { init_balance: '12a', z: 1 }],
    ['初始资金', { init_balance: 1 }, [' ', '1e3'], { init_balance: 1000 }],
    ['滑点', { slippage: 0.0003 }, ['0.000', '0.00'], { slippage: 0 }],
    ['w · own', { own: { w: 20 } }, ['', '-', '-5'], { own: { w: -5 } }],
    ['name', { name: 'a' }, ['007'], { name: '007' }],
    ['a.b', { 'a.b': [1, 2] }, ['1, 3'], { 'a.b': ['1', '3'] }],
  ])('into %s of %j the texts %j keeps the text and stores %j', async (label, before, texts, after) => {
    // A write into the given object would throw, so the update has to be a new one. The freeze
    // covers the outer level only.
    const { type, shownText, stored } = open(Object.freeze(before))
    for (const text of texts) {
      await type(label, text)
      // The text must survive the round trip through the stored value: '0.00' is stored as 0 but
      // may not turn into '0' under the cursor.
      expect(shownText()).toBe(text)
    }
    // Compared as text to check the order of the keys too, which toEqual ignores.
    expect(JSON.stringify(stored())).toBe(JSON.stringify(after))
  })

  it('gives way to a value from outside, and to the stored form when the field is left', async () => {
    const { view, control, type, shownText } = open({ slippage: 1 })
    await type('滑点', '0.10')
    await control('滑点').trigger('blur')
    // 0.10 is stored as 0.1 at once, but the field shows that form only after it is left.
    expect(shownText()).toBe('0.1')
    await type('滑点', '0.20')
    // The stored value is now 0.2 and the text '0.20'. A different value from the parent has to
    // replace the unfinished text.
    await view.setProps({ modelValue: { slippage: 3 } })
    expect(shownText()).toBe('3')
  })

  it('steps exactly and not below the minimum; choices and switches keep their types', async () => {
    const { view, control, press, stored } = open({
      init_balance: 50000,
      slippage: 0.2,
      factor_direction: '1',
      neutral: true,
    })
    for (const label of ['减少初始资金', '增加滑点', 'neutral']) await press(label)
    // The string '1' matches no choice, so the placeholder is shown.
    expect(control('因子方向').text()).toBe('请选择')
    view.getComponent({ name: 'AppSelect' }).vm.$emit('update:modelValue', -1)
    // One step down from 50000 stops at the minimum, 1. Plain addition would make 0.2 + 0.1 into
    // 0.30000000000000004.
    await expect.poll(stored).toEqual({ init_balance: 1, slippage: 0.3, factor_direction: -1, neutral: false })
  })
})

// The step depends on the value and the direction: at a stock rate of 0.01 it is 0.0001 down but
// 0.1 up. A slippage of 0 does not go lower, and its step up is 0.0001 for ETFs and 1 for futures.
it.each([
  ['stock', { commission_rate: 0.0003 }, 0.0002, 0.0004],
  ['stock', { commission_rate: 0.0099 }, 0.0098, 0.01],
  ['stock', { commission_rate: 0.01 }, 0.0099, 0.11],
  ['stock', { commission_rate: 0.3 }, 0.2, 0.4],
  ['etf', { slippage: 0 }, 0, 0.0001],
  ['future', { slippage: 0 }, 0, 1],
  ['future', { commission_rate: 1 }, 0.9, 1.1],
])('for the market %s one press leads from %j down to %d and up to %d', (market, parameters, lower, higher) => {
  // One parameter goes in, so the first field is the one under test.
  const [field] = arrangeFields(parameters, market).others
  expect([steppedValue(field, -1, market), steppedValue(field, 1, market)]).toEqual([lower, higher])
})

describe('the ETF list', () => {
  it('completes codes, checks them and replaces the stock pool', async () => {
    const { view, type, stored } = open({ stock_pool: '沪深300' }, { market: 'etf' })
    expect(view.text()).toContain('请至少填写一个 ETF 代码')
    await type('ETF 标的池', '510050 159915，510050')
    // Spaces and the full-width comma both separate codes, the repeated 510050 is dropped, and
    // stock_pool disappears from the stored value.
    expect(stored()).toEqual({ symbols: ['510050.SH', '159915.SZ'] })
    expect(view.find('[role=alert]').exists()).toBe(false)
    await type('ETF 标的池', '510050.sz')
    expect(view.text()).toContain('代码格式应为 510050.SH 或 159915.SZ')
  })

  it('adds from the directory, after a failed search and one that was overtaken', async () => {
    const { view, type, press, stored } = open({ symbols: ['159915.SZ'] }, { market: 'etf' })
    const search = async (query: string) => {
      await type('搜索 ETF 名录', query)
      await press('搜索')
    }
    // The status is 200, but the body has no results, which has to count as a failure and not as
    // an empty directory.
    gateway.faults.answer(SEARCH, 200, {})
    await search('5')
    await vi.waitFor(() => expect(view.text()).toContain('ETF 名录查询失败，请重试'), 10_000)

    const overtaken = gateway.faults.hold(SEARCH)
    await search('159')
    // The second search may start only when the first has reached the gateway, or nothing would be
    // overtaken.
    await overtaken.arrived
    await search('510300')
    overtaken.release()
    // The anchors and the single separator allow exactly one result, so anything added by the late
    // reply for '159' would fail here.
    await vi.waitFor(() => expect(view.get('.directory__results').text()).toMatch(/^[^·]+ · 510300\.SH$/), 10_000)
    await view.get('.directory__result').trigger('tap')
    // The chosen code is appended to the list that was there.
    expect(stored()).toEqual({ symbols: ['159915.SZ', '510300.SH'] })
  })
})
