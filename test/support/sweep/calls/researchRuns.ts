/*
 * Builds the sweep rows for backtests and factor analyses, for publishing and sharing their
 * results, and for parameter tuning. Rows are assembled from shared fragments that are spread
 * first, so a field written in the row itself replaces the shared one. Many rows use the same
 * endpoint and are told apart by name, and by where when the query decides which request is meant.
 * Rows that need a run or tuning in progress, or a particular past run, prepare it through the
 * gateway in link.
 */
import type { Gateway } from '@gateway/index'
import { SampleFactors, SampleResearch, SampleStrategies } from '@gateway/research/samples'
import { vi } from 'vitest'
import type { Screen } from '../screen'
import type { SweptCall } from '../sweep'
import { factors, strategies } from './research'
import { ANY_RECEIPT, hasNoMessage, offers, press, shows } from './steps'

const { futures, bound } = SampleStrategies
const RUN = 'strategy-backtests/:run'
const VERSION_NAME = '上线前的版本'

/**
 * The same futures strategy is opened by most backtest rows, and cancelling a run or tuning relies
 * on it being the one that link started.
 */
const section = strategies(futures.id)
const showResults = press('策略回测')
/**
 * Matches the cite button of a backtest as well as that of an analysis, so strategy and factor
 * rows can share it. The anchors keep longer labels from matching.
 */
const hasResults = offers(/^引用(回测|分析)$/)
/**
 * One result endpoint serves several sections, so the field parameter picks the request:
 * asksFor('logs') accepts a URL with field=logs and refuses one with field=trades or with no
 * field.
 */
const asksFor = (field: string) => (url: URL) => url.searchParams.get('field') === field

/** Something done to the open backtest, whose reply is not drawn or is drawn in another row. */
const onResults = { section, reach: showResults, isDamaged: false }

/**
 * The done pattern wants the title followed by a count that starts with 1 to 9. For the trades
 * section "共 12" passes and "共 0" does not, so an empty table is not mistaken for a loaded one.
 */
const resultSection = (field: string, title: string): SweptCall => ({
  call: `GET ${RUN}/result`,
  name: field,
  where: asksFor(field),
  section,
  act: showResults,
  isDone: shows(new RegExp(`${title}\\s*共 [1-9]`)),
  accepts: ['{}'],
})

const symbolDrawer = {
  isCharted: true,
  section,
  reach: showResults,
  // The second argument narrows the press to selectable grid rows, since text matching RB may also
  // occur elsewhere on the screen.
  act: (screen: Screen) => screen.press(/RB/, '.grid__row--selectable'),
}

export const runCalls = (gateway: Gateway): SweptCall[] => [
  {
    ...onResults,
    call: 'GET strategies/:id/backtests',
    again: press('重试读取运行历史'),
    isDone: hasResults,
    accepts: ['{}'],
  },
  { call: `GET ${RUN}`, section, reach: showResults, isDone: hasResults, isCharted: true },
  {
    call: 'GET factor-analyses/:run',
    section: factors(SampleFactors.reversal.id),
    reach: press('因子分析'),
    showsRawValues: true,
    isCharted: true,
    isDone: hasResults,
  },
  {
    call: 'POST strategies/:id/backtests',
    section,
    act: press('运行回测'),
    isDone: offers('取消回测'),
    isDamaged: false,
  },
  {
    ...onResults,
    call: `POST ${RUN}/cancel`,
    // Starts a run first, because the cancel button that act presses is offered for a run in
    // progress.
    link: () => void gateway.research.startRun(futures.id),
    act: press('取消回测'),
    isComputing: true,
    isDone: shows(/取消中|已取消/),
  },
  { call: `GET ${RUN}/chart`, section, act: showResults, isDone: hasNoMessage, isCharted: true },
  resultSection('symbol_performance', '持仓与标的收益'),
  resultSection('trades', '交易时间线'),
  resultSection('logs', '策略日志'),
  {
    call: `GET ${RUN}/result`,
    name: 'dividends',
    where: asksFor('account_summary'),
    // Uses the strategy with a bound factor and takes the first entry of its run history, so the
    // samples must hold at least one run for it.
    link() {
      // They are read apart only for a run that does not list them.
      gateway.research.publishSnapshot(gateway.research.historyOf(bound.id, 'run')[0], { account_summary: {} })
    },
    section: strategies(bound.id),
    act: showResults,
    again: press('参数设置', '策略回测'),
    told: 'nothing',
    isDone: shows('现金分红到账明细'),
  },
  {
    ...symbolDrawer,
    call: `GET ${RUN}/symbol-klines`,
    again: press('重试历史行情'),
    isDone: screen => screen.all('[aria-label=日线行情]').length,
    accepts: ['{}'],
  },
  {
    ...symbolDrawer,
    call: `GET ${RUN}/result`,
    name: "a symbol's trades",
    // Tells this read from the whole-run trades row above, which uses the same endpoint but is
    // matched by its field.
    where: url => url.searchParams.has('symbol'),
    again: press('重试交易时间线'),
    // A length of 0 is falsy, so the drawer's timeline must hold at least one row.
    isDone: screen => screen.all('.timeline [role=row]').length,
    accepts: ['{}'],
  },
  {
    ...onResults,
    call: 'POST strategies/:id/backtests/:run/restore',
    act: press('覆盖当前配置', '确定'),
    isDone: offers('运行回测'),
    accepts: ANY_RECEIPT,
  },
]

export function publishingCalls(gateway: Gateway): SweptCall[] {
  const newVersion = {
    ...onResults,
    // Adds a past run dated now, which gives the strategy a fresh result to save as a version.
    link: () => void gateway.research.addPastRun(futures.id, Date.now()),
    // Opens the results and then the version form before typing; the name field belongs to that
    // form. Saving is left to act.
    async reach(screen: Screen) {
      await press('策略回测', '保存为版本')(screen)
      await screen.type('版本名称', VERSION_NAME)
    },
    act: press('保存版本'),
    keeps: VERSION_NAME,
    isDone: shows('版本已保存'),
  }
  // Takes its reach from onResults, so the results are already open when the export button is
  // pressed.
  const report = { ...onResults, name: 'for the report', act: press('导出 PDF'), isDone: shows('报告已生成') }
  // Replaces the name and the press but inherits the done text, so both kinds of export finish on
  // the same message.
  const records = { ...report, name: 'for a file of records', act: press('下载完整成交记录') }

  return [
    { ...newVersion, call: 'POST strategies/:id/versions', accepts: ANY_RECEIPT },
    { ...newVersion, call: 'GET strategies/:id' },
    { ...report, call: `GET ${RUN}` },
    { ...report, call: `GET ${RUN}/chart` },
    { ...records, call: `GET ${RUN}/result` },
    { ...records, call: 'POST workspace/uploads' },
    {
      call: `POST ${RUN}/share`,
      section,
      reach: showResults,
      act: press('分享策略回测结果'),
      isDone: offers('复制链接'),
    },
    {
      ...onResults,
      call: `DELETE ${RUN}/share`,
      // Revoking needs a link that exists, so the result is shared first.
      async reach(screen) {
        await press('策略回测', '分享策略回测结果')(screen)
        // Nothing loads the poster image by itself here, so its load event is fired by hand.
        // Looking it up throws until it is rendered, and waitFor repeats the attempt for up to 10
        // seconds.
        await vi.waitFor(() => screen.page.get('.poster__image').trigger('load'), 10_000)
      },
      act: press('撤销链接', '撤销'),
      isDone: screen => !screen.has('复制链接'),
      accepts: ANY_RECEIPT,
    },
  ]
}

const tuned = strategies(SampleResearch.strategy_tuning.strategy_id)
const showTunings = press('调优历史')
const hasCandidates = offers('应用此参数')
/**
 * Opening the history is the act here, because that press is what sets off the read; onBatch uses
 * the same press as reach, for calls that come after it.
 */
const latestBatch = {
  act: showTunings,
  again: press('重试'),
  isDone: hasCandidates,
  showsRawValues: true,
  isCharted: true,
}
const onBatch = { section: tuned, reach: showTunings, isDamaged: false }
/**
 * Opens the second group of the batch, whose run is then read through the ordinary backtest
 * endpoints.
 */
const candidate = { ...onBatch, name: 'of a candidate', act: press(/^查看第 2 组/), again: press('重试') }

export const tuningCalls = (gateway: Gateway): SweptCall[] => [
  {
    ...onBatch,
    call: 'GET strategies/:id/tunings',
    again: press('重试读取调优历史'),
    isDone: hasCandidates,
    accepts: ['{}'],
  },
  { ...latestBatch, call: 'GET strategy-tunings/:id', section: tuned },
  { ...latestBatch, call: 'GET factor-tunings/:id', section: factors(SampleResearch.factor_tuning.factor_id) },
  {
    ...onBatch,
    call: 'POST strategy-tunings/:id/apply',
    act: press('应用此参数'),
    isDone: shows('候选已应用'),
    accepts: ANY_RECEIPT,
  },
  { ...onBatch, call: 'POST strategy-tunings/:id/rerun', act: press('重新运行'), isDone: offers('停止') },
  {
    ...onBatch,
    call: 'POST strategy-tunings/:id/cancel',
    // Starts a tuning on the strategy that section opens, so that there is a stop button to press.
    link: () => void gateway.research.startTuning(futures.id),
    section,
    act: press('停止'),
    isComputing: true,
    // Done when the stop button has gone; no particular final wording is expected.
    isDone: screen => !screen.has('停止'),
  },
  { ...candidate, call: `GET ${RUN}`, isDone: offers('引用候选运行') },
  { ...candidate, call: `GET ${RUN}/chart`, isDone: hasNoMessage },
]
