// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { createRecordingCanvas } from '@test/harness/weixinHost/canvas'
import { echarts } from '@/features/research/charts/host/echarts'
import { minuteEquityChartOption } from './minuteChartOption'
import type { MinuteSeries } from './minuteSeries'

/** Of the stand-in canvas. */
const CHARACTER_WIDTH = 7

interface Internals {
  getModel(): {
    getComponent(
      name: string,
      index?: number,
    ): { axis: { getViewLabels(): { formattedLabel: string }[] }; coordinateSystem: { getRect(): { x: number } } }
  }
}

it('shows whole amounts, and returns that differ, when ten million move by a few yuan', () => {
  const canvas = Object.assign(document.createElement('canvas'), createRecordingCanvas([]))
  echarts.setPlatformAPI({ createCanvas: () => canvas })
  const chart = echarts.init(canvas, null, { width: 350, height: 240 })
  const equities = [10_000_000, 10_000_090, 10_000_040]
  const series: MinuteSeries = equities.map((equity, minute) => [`2025-03-06T09:3${minute}:00`, equity])
  chart.setOption(minuteEquityChartOption(series, 10_000_000, 'light'))

  const model = (chart as unknown as Internals).getModel()
  const labelsOf = (axis: number) =>
    model
      .getComponent('yAxis', axis)
      .axis.getViewLabels()
      .map(label => label.formattedLabel)
  const longest = Math.max(...labelsOf(0).map(label => label.length))
  expect(model.getComponent('grid').coordinateSystem.getRect().x).toBeGreaterThan(longest * CHARACTER_WIDTH)
  expect(new Set(labelsOf(1)).size).toBe(labelsOf(1).length)
  chart.dispose()
})
