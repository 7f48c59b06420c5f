// @vitest-environment jsdom
import fc from 'fast-check'
import { describe, expect, it } from 'vitest'
import { createRecordingCanvas } from '@test/harness/weixinHost/canvas'
import { echarts } from '../host/echarts'
import { equityAxisRanges, visibleEquityRanges } from './equityAxes'
import { equityChartModel, strategyEquityOption } from './equityOption'

const HOUR_MS = 3_600_000

function optionOf(equities: number[], base: number) {
  const points = equities.map((equity, at) => ({ ts: at * HOUR_MS, equity }))
  return strategyEquityOption({ points }, { parameters: { backtest: { init_balance: base } } }, 390)
}

/**
 * The range of the equity axis for a window from the point numbered `from` to the last one.
 */
function equityRange(equities: number[], from: number) {
  const model = equityChartModel(optionOf(equities, 1_000_000))!
  return visibleEquityRanges(model, [from * HOUR_MS, (equities.length - 1) * HOUR_MS])[0]!
}

// Such amounts are framed like a single one: 1,000,000 gets 1% on either side. In the second row
// the first amount lies outside the window and must not count. Zero has no percentage to go by and
// gets 1 on either side.
it.each([
  ['', [1_000_000, 999_999.9999999999], 0, [990_000, 1_010_000]],
  [' when zoomed to', [1_298_108.05, 799_591.87, 799_591.87], 1, [790_000, 810_000]],
  [' at zero', [0, 5e-17], 0, [-1, 1]],
])('takes amounts that only rounding tells apart for one%s', (_, equities, from, range) => {
  expect(equityRange(equities, from)).toEqual(range)
})

it('frames amounts of every size, however little they differ', () => {
  // Stops well below the largest double, which leaves room for the margin around the amounts.
  const sizes = fc.double({ min: -1e300, max: 1e300, noNaN: true })
  // Multiples of the smallest relative step, up to about 2e-7 of the amount. With three amounts or
  // more, at least two remain when the window skips the first.
  const changes = fc.array(fc.constantFrom(0, 1, 7, 1e3, 1e6, 1e9), { minLength: 3, maxLength: 5 })
  const property = fc.property(sizes, changes, fc.nat(1), (size, hairs, from) => {
    const equities = hairs.map(hair => size * (1 + hair * Number.EPSILON))
    const [low, high] = equityRange(equities, from)
    expect(low).toBeLessThan(Math.min(...equities.slice(from)))
    expect(high).toBeGreaterThan(Math.max(...equities.slice(from)))
  })
  fc.assert(property, { numRuns: 300 })
})

describe('each return stands on the grid line of its equity', () => {
  const canvas = Object.assign(document.createElement('canvas'), createRecordingCanvas([]))
  // The library also asks for canvases of its own, for instance to measure text. It gets this one,
  // and has to be told before the chart is made.
  echarts.setPlatformAPI({ createCanvas: () => canvas })
  const chart = echarts.init(canvas, null, { width: 390, height: 280 })

  type Axis = { getViewLabels(): { formattedLabel: string; tickValue: number }[] }
  function labelsOf(index: number) {
    // The model is not part of the library's public types, hence the cast. Taken off the chart,
    // the method would lose its `this`, so it is called with the chart.
    const { getModel } = chart as unknown as { getModel(): { getComponent(name: string, at: number): { axis: Axis } } }
    return getModel.call(chart).getComponent('yAxis', index).axis.getViewLabels()
  }

  function expectAligned(base: number) {
    const [equities, returns] = [labelsOf(0), labelsOf(1)]
    expect(returns.map(({ tickValue }) => tickValue)).toEqual(equities.map(({ tickValue }) => tickValue))
    returns.forEach(({ formattedLabel, tickValue }) => {
      // `parseFloat` stops at the percent sign but also at a comma, so the commas go first.
      const [shown, real] = [parseFloat(formattedLabel.replace(/,/g, '')), 100 * (tickValue / base - 1)]
      // Half a unit of the second decimal, with a hair more for floating point.
      expect(Math.abs(shown - real)).toBeLessThan(0.005001)
    })
    const steps = equities.slice(1).map(({ tickValue }, index) => tickValue - equities[index].tickValue)
    // An axis end that is no regular tick would make a shorter step. Fewer than two ticks give
    // NaN, which fails too.
    expect(Math.max(...steps) / Math.min(...steps), 'even steps').toBeCloseTo(1)
  }

  const amounts = fc.array(fc.double({ min: 0.4, max: 3, noNaN: true }), { minLength: 2, maxLength: 6 })
  // The base and how far the amounts stray from it: at 0.001 even a share of 3 is only 1.002 times
  // the base.
  const scales = fc.tuple(fc.constantFrom(10_000, 1_000_000, 33_333_333), fc.constantFrom(1, 0.1, 0.001))

  it('also when zoomed', () => {
    function check(base: number, equities: number[]) {
      const option = optionOf(equities, base)
      // One chart serves all runs, so the axes of the previous zoom must not be merged into the
      // new option.
      chart.setOption(option, { notMerge: true })
      expectAligned(base)

      const model = equityChartModel(option)!
      // The first hour holds the first two points. Only the axes are merged, as on a real zoom.
      chart.setOption({ yAxis: equityAxisRanges(model, visibleEquityRanges(model, [0, HOUR_MS])) })
      expectAligned(base)
    }

    check(1_000_000, [1_000_000, 1_039_251, 990_000, 942_057])
    const property = fc.property(scales, amounts, ([base, spread], shares) =>
      check(
        base,
        shares.map(share => Math.round(100 * base * (1 + (share - 1) * spread)) / 100),
      ),
    )
    fc.assert(property, { numRuns: 300 })
  })
})
