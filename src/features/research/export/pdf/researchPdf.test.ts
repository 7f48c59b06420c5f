/*
 * Checks the PDF writer at three depths: the bytes of the file, the drawing operators on a page,
 * and the text another reader gets out of it. Many expected numbers are page coordinates, so a
 * change to margins, line height or plot size moves them.
 */
import { expect, it } from 'vitest'
import { pdfPageTexts } from '@test/support/exportedFiles'
import type { ReportChart } from '../../results/factor/reportCharts'
import { writeChart } from './pdfChart'
import { PdfPages } from './pdfPages'
import { textOperations } from './pdfText'
import { buildResearchPdf } from './researchPdf'

/**
 * With an empty title the first line stands at 732, the chart title takes 17 points, and the
 * plot's bottom edge falls at 520.
 */
function chartOperators(...series: ReportChart['series']): string {
  const pages = new PdfPages('')
  writeChart(pages, { title: '', dates: [], series })
  return pages.streams()[0]
}

it('points its cross-references and stream lengths at the right bytes', () => {
  // Latin-1 maps each byte to one character, so positions in this string are byte offsets.
  const file = Buffer.from(buildResearchPdf('标题', { id: 'r' }, [])).toString('latin1')
  const offsets = [...file.matchAll(/^(\d{10}) 00000 n $/gm)].map(match => Number(match[1]))
  // The first object follows the 9 bytes of the header line. A change to the fixed objects shifts
  // these numbers.
  expect(offsets.slice(0, 8)).toEqual([9, 58, 115, 254, 434, 604, 994, 1091])
  offsets.forEach((offset, index) => expect(file.startsWith(`${index + 1} 0 obj\n`, offset)).toBe(true))
  expect(file.startsWith('xref\n0 10\n', Number(/startxref\n(\d+)\n%%EOF\n$/.exec(file)![1]))).toBe(true)

  const streams = [...file.matchAll(/\/Length (\d+) >>\nstream\n([^]*?)endstream/g)]
  // 340 is the length of the Unicode map; the page's stream is measured against its own content.
  expect(streams.map(match => Number(match[1]))).toEqual([340, streams[1][2].length])
  expect(file).toMatch(/^[\n -~]+$/)
})

it('sets ASCII and other text in their own fonts, and lets no text end its string', () => {
  // The first run is 20.56 points wide at size 10, which puts the next at 62.56. The emoji keeps
  // only its first half, `d83d`, and so takes one code like its neighbours.
  expect(textOperations('a(b)\\😀\t量 ', 10, 42, 790)).toEqual([
    'BT /F2 10 Tf 42.00 790 Td (a\\(b\\)\\\\) Tj ET',
    'BT /F1 10 Tf 62.56 790 Td <d83d000991cf> Tj ET',
    'BT /F2 10 Tf 92.56 790 Td ( ) Tj ET',
  ])
})

it('wraps at 45 characters and turns the page after 40 lines', () => {
  const pages = new PdfPages('t')
  // The x's fill 3 lines and the line ends leave 36 empty ones, so "last" is the 40th, at 732 - 39
  // × 17 = 69. The next would be at 52, under the limit of 55.
  pages.writeLine(`${'x'.repeat(100)}${'\r\n'.repeat(37)}last\nnext`)
  const [first, second] = pages.streams()
  expect(first).toContain(`732 Td (${'x'.repeat(45)})`)
  expect(first).toContain(`698 Td (${'x'.repeat(10)})`)
  expect(first).toContain(' 69 Td (last)')
  expect(second).toMatch(/762 Td \(t\)[^]*732 Td \(next\)/)
})

it('breaks a line at a gap, and raises bars from zero on their own axis', () => {
  const operators = chartOperators(
    { name: 'a', type: 'line', data: [1, 2, null, 3] },
    { name: 'b', type: 'bar', yAxisIndex: 1, data: [5, 10] },
  )
  // On a range of 1 to 3, the value 2 lies halfway up the 175 points, at 607.50. The null ends
  // that path, and 3 starts its own.
  expect(operators).toContain('65.00 520.00 m\n225.00 607.50 l\nS\n545.00 695.00 m\nS\n')
  expect(operators).toContain('0.357 0.816 0.627 rg 59.00 520.00 12.00 87.50 re f')
  expect(operators).toContain('550.00 695 Td (10.000)')
})

it('tells five groups and their long-short portfolio apart', () => {
  // Six series need six different palette colours; the pattern picks the legend strokes, one for
  // each series.
  const series = ['1', '2', '3', '4', '5', '多空组合'].map(name => ({ name, type: 'line', data: [1, 2] }))
  const colors = chartOperators(...series).match(/^.* RG(?= 2 w )/gm)
  expect(new Set(colors).size).toBe(6)
})

it('keeps both histograms in sight, and ends the last date with the axis', () => {
  const pages = new PdfPages('')
  const series = [0.1, 0.2].map(value => ({ name: 'IC', type: 'bar', data: [value] }))
  writeChart(pages, { title: '', dates: ['2024-01-02', '2024-03-05'], series })
  expect(pages.streams()[0]).toMatch(/ re f\n[^]* re S\n/)
  // The date is 40.91 points wide at size 8, so it starts at 504.09 to end at the axis, 545.
  expect(pages.streams()[0]).toContain('504.09 506 Td (2024-03-05)')
})

it('can be read by another reader, Chinese included', async () => {
  // `volatility` occurs both as a metric and as a user parameter, to show that the parameter keeps
  // its own name and unrounded value.
  const run = {
    id: 'r1',
    status: 'failed',
    metrics: { total_return: 0.1234, sharpe: 1, volatility: 0.005, risk_free_rate: 0.02 },
    parameters: { backtest: { slippage: 0.00002, commission_rate: 0.00025 } },
    strategy_parameters: { volatility: 0.2 },
    code: "# 均线\r\n\tx = 'a'",
    error: { message: '数据不足' },
    charged_credits: 0,
  }
  const emptyChart = { title: '净值曲线', dates: ['d'], series: [{ name: 'a', type: 'line', data: [null] }] }
  const text = (await pdfPageTexts(buildResearchPdf('双均线', run, [emptyChart]))).join('')
  const sections = [
    'MIRT\u30fb研究报告双均线运行编号：r1状态：失败开始：—',
    '12.34%',
    '本次回测采用2.00%的年化收益门槛',
    '本次年化波动率为0.50%',
    '回测参数\u30fb滑点：0.00002回测参数\u30fb手续费率：0.00025源码运行参数（冻结值）volatility：0.2',
    "本次运行源码1#均线2x='a'错误：数据不足费用与结算已扣算力：0",
    '净值曲线暂无有效数据',
  ]
  for (const section of sections) expect(text).toContain(section)
})
