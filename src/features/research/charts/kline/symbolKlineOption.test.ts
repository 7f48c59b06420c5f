/*
 * Checks the K-line chart from payload to readout: volume formatting, moving averages, the
 * readout's line breaks, the right margin and the placing of trades. Most cases build an option
 * and fetch its model from `volumeReadoutModels`, as a reader of the chart would.
 */
import { expect, it } from 'vitest'
import { klineBars, tradePoints } from './klineBars'
import { symbolKlineOption, volumeReadoutModels } from './symbolKlineOption'
import { formatVolume, volumeReadout } from './volumeReadout'

/**
 * Each bar stands at midnight in Beijing, so the first one is 2024-01-02. The closes run 9, 10, 11
 * against an open of 10: falling, flat, rising.
 */
const payloadOf = (volumes: unknown[]) => ({
  bars: volumes.map((volume, at) => ({
    timestamp: Date.UTC(2024, 0, 1 + at, 16),
    ...{ open: 10, close: String(9 + at), low: 8, high: 16, volume },
  })),
})

const modelOf = (volumes: unknown[], width?: number) =>
  volumeReadoutModels.get(symbolKlineOption(payloadOf(volumes), [], { width }))!

it.each([
  [1_500_000, '1.5M'],
  ['1234', '1.234K'],
  [-2500, '-2.5K'],
  [999.5, '999.5'],
  [1e9, '1B'],
  ['  ', '—'],
])('writes the volume %j as %s', (volume, text) => expect(formatVolume(volume)).toBe(text))

it('averages only windows in which every volume is known', () => {
  expect(modelOf([100, 200, 300, 400, 500, 600]).averages[0]).toEqual([null, null, null, null, 300, 400])
  // The gap at index 1 leaves the window of five only at index 6, where 300 to 700 average 500.
  expect(modelOf([100, null, 300, 400, 500, 600, 700]).averages[0].slice(4)).toEqual([null, null, 500])
  expect(modelOf([1, 1, 1]).volumeColors).toEqual(['#36bf92', '#8a8a8f', '#ef6b87'])
})

it('reads out a bar in two lines, or in three when narrow', () => {
  // The average is 6001 / 5 = 1200.2, rounded to 1200 before it is written as 1.2K.
  expect(volumeReadout(modelOf([100, 200, 300, 400, 5001], 360), 4)).toBe(
    '{heading|VOL(5,10,20)} {ma5|MA5: 1.2K} {ma10|MA10: —}\n{ma20|MA20: —} {volume|VOLUME: 5.001K}',
  )
  expect(volumeReadout(modelOf([], 300), -1)).toBe(
    '{heading|VOL(5,10,20)} {ma5|MA5: —}\n{ma10|MA10: —} {ma20|MA20: —}\n{volume|VOLUME: —}',
  )
})

it('has room for the volumes of the largest ETFs at any font size', () => {
  const [{ right }] = symbolKlineOption(payloadOf([1_600_000_000]), []).grid
  // "200000万" in a narrow font.
  expect(right).toBeGreaterThan(8 + 12.25 * (6 * 0.55 + 1))
})

it('stacks the trades of a day away from its candle and drops those without one', () => {
  const day = '2024-01-02'
  const markers = [
    { day, side: 'buy', offset: 'open', count: 2 },
    { day, side: 'sell', count: 1 },
    { day, side: 'buy', offset: 'close', count: 1 },
    { day: '2024-01-01', side: 'buy', count: 1 },
  ]
  expect(tradePoints(klineBars(payloadOf([1])), markers)).toMatchObject([
    { name: '买入开仓 2 笔', coord: [day, 8], symbolOffset: [0, 7] },
    { name: '卖出 1 笔', coord: [day, 16], symbolOffset: [0, -7] },
    { name: '买入平仓 1 笔', coord: [day, 8], symbolOffset: [0, 19] },
  ])
})
