// @vitest-environment jsdom
import { config, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { SampleResearch } from '@gateway/research/samples'
import { controlsOf, isDisabled, nameOf } from '@test/support/controls'
import { pdfPageTexts } from '@test/support/exportedFiles'
import { lendCredential, useGateway } from '@test/support/gateway'
import { saveDownload } from '@/platform/files/saveFile'
import NextReport from './NextReport.vue'
import NextResearchRunActions from './NextResearchRunActions.vue'

// Replaces saving with a mock, so no test writes a real download and the calls can be counted.
// `vi.mock` is hoisted, so it takes effect before the imports above.
vi.mock('@/platform/files/saveFile')

const gateway = useGateway({ sampleData: false })
const backtest = { id: SampleResearch.strategy_backtest.id, status: 'succeeded' }
const SAVED = '报告已生成，可在工作区 uploads 中再次下载'
const PATIENCE = { timeout: 10_000 }
const uploaded = (name: string) => gateway.workspace.filesOf(1001).read(`uploads/${name}`)!

beforeEach(() => {
  // A fresh store for each test, so that no export state leaks from one to the next. The mock's
  // calls are cleared for the same reason: one test compares the whole list of them.
  config.global.plugins = [createPinia()]
  lendCredential(gateway)
  vi.mocked(saveDownload).mockClear()
})

function open(props: object = {}) {
  const view = mount(NextReport, { props: { title: '标题', kind: 'strategy', run: backtest, ...props } })
  return {
    view,
    ...controlsOf(view),
    // False, rather than an empty text, while no outcome is on the page. The test of a switched
    // run expects exactly that.
    outcome: () => view.find('.report__outcome').exists() && view.get('.report__outcome').text(),
  }
}

describe('an export', { timeout: 30_000 }, () => {
  it('of an analysis holds its tables and charts', async () => {
    const { id } = SampleResearch.factor_analysis
    await open({ kind: 'factor', run: { id } }).view.vm.exportPdf()
    const text = (await pdfPageTexts(uploaded(`MIRT-因子分析-${id}.pdf`))).join('')
    // The order matters too: the tables come from the text lines, which are written before the
    // charts.
    expect(text).toMatch(/核心指标.*分组收益.*最新因子值.*分组累计收益.*IC衰减.*3D分组累计收益/)
    expect(text).not.toMatch(/NaN|undefined/)
  })

  it('is stored once, through a lost reply and a double tap', async () => {
    const { view, outcome } = open()
    // The first export ends in an alert, yet no second copy may result. The retry below builds the
    // same bytes again, and the workspace still ends up with one upload.
    gateway.faults.loseReply('POST workspace/uploads')
    await view.vm.exportPdf()
    expect(view.find('[role=alert]').exists()).toBe(true)

    await Promise.all([view.vm.exportPdf(), view.vm.exportPdf()])
    expect(outcome()).toBe(SAVED)
    expect(gateway.workspace.uploads(1001)).toHaveLength(1)
    // `toMatchObject` also compares array lengths, so this proves a single download over three
    // calls: none for the failed export, one for the double tap.
    expect(vi.mocked(saveDownload).mock.calls).toMatchObject([[{ fileName: `MIRT-策略回测-${backtest.id}.pdf` }]])
  })

  it('of records waits for the end of the run', async () => {
    const { view, control, press, outcome } = open({ run: { ...backtest, status: 'running' } })
    await view.vm.exportRecords('trades')
    expect(outcome()).toBe('请等待回测结束后导出完整记录')
    await view.setProps({ compact: true, recordField: 'trades' })
    expect(isDisabled(control('下载完整成交记录'))).toBe(true)

    await view.setProps({ run: backtest })
    await press('下载完整成交记录')
    // Reading the records goes on after the press has returned, so the outcome is polled.
    await expect.poll(outcome, PATIENCE).toBe(SAVED)
    // The file starts with a byte order mark, ends its header with CRLF and quotes its first cell.
    expect(uploaded(`交易时间线-${backtest.id}.csv`).toString()).toMatch(/^\ufeff时间,标的,.*\r\n"20/)
  })

  it('refuses another attempt, and ends silently when the run is switched', async () => {
    // The id is right and only the attempt differs, so the refusal comes from comparing run keys.
    const { view, outcome } = open({ run: { ...backtest, attempt_id: 'old' } })
    await view.vm.exportPdf()
    expect(outcome()).toBe('报告运行归属或重试批次不匹配，请重试')

    await view.setProps({ run: backtest })
    // Holding the chart request stops the export after its first check of the run. The switch then
    // happens in mid-flight, and the check after the charts has to end it without file, message or
    // busy label.
    const chart = gateway.faults.hold('GET strategy-backtests/:run/chart')
    const exporting = view.vm.exportPdf()
    await chart.arrived
    await view.setProps({ run: { id: 'other' } })
    chart.release()
    await exporting
    expect([outcome(), view.get('.app-button').text(), gateway.workspace.uploads(1001)]).toEqual([
      false,
      '导出 PDF 报告',
      [],
    ])
  })
})

describe('the action row', () => {
  const run = { id: 'r', factor_id: 'f', status: 'succeeded', code: 'x', params: { a: 1 } }

  // Each row gives run fields, props and the expected buttons in order. Parentheses mark a
  // disabled button, and "导出 PDF" is added below because it is enabled in each case.
  it.each<[object, object, string]>([
    [{}, {}, '覆盖当前配置 保存为版本 引用分析 分享因子分析结果'],
    [{ status: 'failed' }, {}, '覆盖当前配置 (保存为版本) 引用分析'],
    [{ tuning_id: 't' }, {}, '(覆盖当前配置) (保存为版本) 引用分析'],
    [{}, { historical: true }, '覆盖当前配置 (保存为版本) 引用分析 分享因子分析结果'],
    [{}, { pending: true }, '(覆盖当前配置) (保存为版本) (引用分析)'],
    [{ status: 'running' }, { frozen: true }, '取消分析 (引用分析)'],
    [{ status: 'running', cancel_requested: true }, { frozen: true, kind: 'strategy' }, '(取消中…) 引用回测'],
    [{ status: 'running' }, { frozen: true, readOnly: true }, '(引用分析)'],
  ])('offers for %j with %j: %s', (fields, props, offered) => {
    const view = mount(NextResearchRunActions, {
      props: { kind: 'factor', title: '', assetId: 'f', run: { ...run, ...fields }, ...props },
    })
    const labels = view.findAll('.app-button').map(one => (isDisabled(one) ? `(${nameOf(one)})` : nameOf(one)))
    expect(labels.join(' ')).toBe(`${offered} 导出 PDF`)
  })
})
