// @vitest-environment jsdom
import fc from 'fast-check'
import { describe, expect, it } from 'vitest'
import { createRecordingCanvas } from '@test/harness/weixinHost/canvas'
import { echarts } from '../host/echarts'
import { equityAxisRanges, visibleEquityRanges } from './equityAxes'
import { equityChartModel, strategyEquityOption } from './equityOption'

describe('each return stands on the grid line of its equity', () => {
  const HOUR_MS = 3_600_000
  const canvas = Object.assign(document.createElement('canvas'), createRecordingCanvas([]))
  echarts.setPlatformAPI({ createCanvas: () => canvas })
  const chart = echarts.init(canvas, null, { width: 390, height: 280 })

  type Axis = { getViewLabels(): { formattedLabel: string; tickValue: number }[] }
  function labelsOf(index: number) {
    const { getModel } = chart as unknown as { getModel(): { getComponent(name: string, at: number): { axis: Axis } } }
    return getModel.call(chart).getComponent('yAxis', index).axis.getViewLabels()
  }

  function expectAligned(base: number) {
    const [equities, returns] = [labelsOf(0), labelsOf(1)]
    expect(returns.map(({ tickValue }) => tickValue)).toEqual(equities.map(({ tickValue }) => tickValue))
    returns.forEach(({ formattedLabel, tickValue }) => {
      const [shown, real] = [parseFloat(formattedLabel.replace(/,/g, '')), 100 * (tickValue / base - 1)]
      expect(Math.abs(shown - real)).toBeLessThan(0.005001)
    })
    const steps = equities.slice(1).map(({ tickValue }, index) => tickValue - equities[index].tickValue)
    expect(Math.max(...steps) / Math.min(...steps), 'even steps').toBeCloseTo(1)
  }

  const amounts = fc.array(fc.double({ min: 0.4, max: 3, noNaN: true }), { minLength: 2, maxLength: 6 })
  const scales = fc.tuple(fc.constantFrom(10_000, 1_000_000, 33_333_333), fc.constantFrom(1, 0.1, 0.001))

  it('also when zoomed', () => {
    function check(base: number, equities: number[]) {
      const run = { parameters: { backtest: { init_balance: base } } }
      const option = strategyEquityOption(
        { points: equities.map((equity, at) => ({ ts: at * HOUR_MS, equity })) },
        run,
        390,
      )
      chart.setOption(option, { notMerge: true })
      expectAligned(base)

      const model = equityChartModel(option)!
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
