/*
 * Tests the poster from the raw result to the calls on the pen. The model tests compare the texts,
 * tones and positions read from a result; the drawing tests run the whole poster against a
 * recording pen and look at the arguments it received. As that pen returns nothing, text widths
 * come from the estimate, which makes line breaks and cuts predictable.
 */
import { describe, expect, it } from 'vitest'
import type { Pen } from '@/platform/pictures/pen'
import { drawSharePoster } from './drawPoster'
import { sharePosterModel, type SharePosterModel } from './posterModel'

/**
 * The points are out of order and one count is a string, so the model has to sort and convert. The
 * given fields replace whole top-level members: a new chart drops the old one entirely.
 */
const aBacktest = (fields: object = {}) => ({
  market: 'etf',
  period_start: '2020-01-01',
  period_end: '2020-01-05',
  frequency: '1d',
  initial_balance: 1_000_000,
  chart: {
    points: [
      { ts: '2020-01-03', equity: 1_100_000, break_before: true },
      { ts: '2020-01-01', equity: 1_000_000 },
    ],
    benchmark: { standard_symbol: 'csi300', points: [{ ts: '2020-01-01', equity: 1_000_000 }] },
    trade_days: [{ day: '2020-01-02', equity: 1_050_000, buy_count: 1, sell_count: '2' }],
    extent: { to: '2020-01-05' },
  },
  ...fields,
})
const strategyModel = (fields?: object) => sharePosterModel('strategy', aBacktest(fields), '文档', 'light')

/** Draws with a pen that cannot measure, and gives the arguments of each call by its name. */
function draw(fields: Partial<SharePosterModel> = {}, url = 'https://a.example/share') {
  const calls: [name: string, ...args: unknown[]][] = []
  const record = (name: string, ...args: unknown[]) => void calls.push([name, ...args])
  // Reading a property gives a recorder bound to its name, so the pen needs no list of methods.
  const pen = new Proxy({} as Pen, { get: (_, name: string) => record.bind(null, name) })
  drawSharePoster(pen, { ...strategyModel(), ...fields }, url, 'light')
  const callsOf = (name: string) => calls.filter(call => call[0] === name).map(call => call.slice(1))
  return { callsOf, texts: callsOf('fillText').map(([text]) => text) }
}

describe('the model', () => {
  it('of a backtest places its lines and trades by time', () => {
    // The times are the 1st, 2nd, 3rd and 5th, so the trade on the 2nd lies at 1/4, and the break
    // puts a null and its point both at 2/4.
    expect(strategyModel()).toMatchObject({
      title: '文档',
      context: 'ETF · 2020-01-01 至 2020-01-05 · 日线',
      initialValue: 100,
      markers: [{ position: 0.25, value: 105, side: 'both' }],
      series: [{ values: [100, null, 110], positions: [0, 0.5, 0.5] }, { label: '沪深 300' }],
    })
  })

  it('leaves out a benchmark that does not apply', () => {
    expect(strategyModel({ market: 'future' }).series).toHaveLength(1)
    expect(strategyModel({ market: 'us' }).secondary).toHaveLength(4)
    expect(strategyModel({ market: 'us', benchmark: 'spx' }).secondary).toHaveLength(6)
  })

  it('of an analysis keeps each group in its colour and on its dates', () => {
    // The first group has no number and is dropped, yet the second keeps its own label and colour.
    // Its missing second value becomes null.
    const y = [{ data: [null] }, { name: 'group_2', data: ['0.1'] }]
    const result = {
      market: 'stock',
      params: { stock_pool: 'all', period_start: '2020-01-01' },
      metrics: { t_stat: -2.1 },
      return_chart: { x: [{ data: ['2020-01-01', '2020-01-02'] }], y },
    }
    const model = sharePosterModel('factor', result, '', 'light')
    expect(model.context).toBe('股票 · 全市场 · 2020-01-01')
    expect(model.series).toEqual([{ label: '第 2 组', color: '#5BD0A0', values: [0.1, null] }])
    expect(model.secondary.find(tile => tile.note === 'IC 均值显著性')?.tone).toBe('negative')
  })
})

describe('the drawing', () => {
  it('labels values and returns, and writes only numbers that exist', () => {
    // The curve runs from 100 to 110, and a margin of 6% makes the top 110.6, a return of 10.6%
    // written as 11%.
    expect(draw().texts).toEqual(expect.arrayContaining(['110.6万', '11%', '105万', '01-05', '扫码查看完整回测']))
    expect(draw(strategyModel({ chart: 'broken' })).texts.join()).not.toMatch(/NaN|undefined/)
  })

  it('tells small returns apart', () => {
    // The grid steps by about 0.34%, so whole percents would repeat among the five rows.
    const series = [{ label: '', color: 'red', values: [100, 101.2] }]
    const besidePlot = draw({ series, markers: [] })
      .callsOf('fillText')
      .filter(([, x]) => x === 742)
    expect(new Set(besidePlot.map(([text]) => text)).size).toBe(5)
  })

  it('cuts a long title to two lines and moves the context down', () => {
    const lines = draw({ title: '长'.repeat(80), context: '说明' }).callsOf('fillText')
    // The first four texts belong to the brand row. At size 27 a line of 748 pixels holds 27
    // characters, and the ellipsis takes the place of one.
    expect(lines.slice(4, 7)).toEqual([
      ['长'.repeat(27), 44, 82],
      [`${'长'.repeat(26)}…`, 44, 113],
      ['说明', 44, 144],
    ])
  })

  it('thins a long line, and still breaks it at a gap that was skipped', () => {
    const drawLine = (values: (number | null)[]) => draw({ series: [{ label: '', color: 'red', values }] }).callsOf
    const values = Array.from({ length: 1000 }, (_, index) => index)
    const whole = drawLine(values)
    const broken = drawLine(values.map(value => (value === 501 ? null : value)))
    // Subtracting a drawing without values removes the lines of the grid and boxes; 240 sampled
    // points leave 239.
    expect(whole('lineTo').length - drawLine([])('lineTo').length).toBe(239)
    // Index 501 lies between the samples 497 and 502.
    expect(broken('moveTo').length).toBe(whole('moveTo').length + 1)
  })

  it.each([1500, 4000])('does without the code for a link of %i characters', length => {
    const { texts, callsOf } = draw({}, 'x'.repeat(length))
    // 1500 characters need 129 modules a side, too many for a whole pixel each; 4000 exceed what a
    // QR code can hold.
    expect(texts).toContain('分享链接暂不可生成，请稍后重试。')
    // The single rectangle is the poster's ground; a code would add its white square and its
    // modules.
    expect(callsOf('fillRect')).toHaveLength(1)
  })
})
