/*
 * Builds the sweep rows for the strategy and factor library and for a single open document. The
 * exported section factories close over an optional id: without one NextResearch shows the
 * library, with one it opens that document, and the run tables reuse them. In a row, reach and act
 * drive the screen by its visible labels, keeps names the text the user typed, and isDone reads
 * the screen for the result. Where a call needs a changed document first, link edits it through
 * the gateway.
 */
import type { Gateway } from '@gateway/index'
import { SampleFactors, SampleStrategies } from '@gateway/research/samples'
import { h } from 'vue'
import NextResearch from '@/features/research/workbench/NextResearch.vue'
import type { Screen } from '../screen'
import type { SweptCall } from '../sweep'
import { ANY_RECEIPT, lacks, offers, press, shows } from './steps'

const { blank, bound, futures } = SampleStrategies
const NAME = '我的新策略'
const SOURCE = 'def init(context):\n    pass\n'

/** The library, or with an id that document. */
export const strategies = (initialId?: string) => () => h(NextResearch, { kind: 'strategy', active: true, initialId })
export const factors = (initialId?: string) => () => h(NextResearch, { kind: 'factor', active: true, initialId })

/**
 * The back button stands for an open document, so one check serves for creating, loading and
 * restoring.
 */
const isOpen = offers('返回列表')
/**
 * While the save button is absent the optional chain gives undefined, which is not equal to the
 * saved label, so the check is false rather than throwing.
 */
const isSaved = (screen: Screen) => screen.all('[aria-label=保存参数]')[0]?.text() === '已保存'

const newStrategy = {
  section: strategies(),
  // Fills the form but leaves it unsent, because act is the press that creates the strategy. Both
  // rows that spread this object therefore start from the same typed name.
  async reach(screen: Screen) {
    await screen.press('新建策略')
    await screen.type('策略名称', NAME)
  },
  act: press('创建策略'),
  keeps: NAME,
  isDone: isOpen,
  isDamaged: false,
}

export const libraryCalls = (): SweptCall[] => [
  { call: 'GET strategies', section: strategies(), isDone: offers(`打开策略 ${blank.title}`), accepts: ['{}'] },
  {
    call: 'GET factors',
    name: 'a further page',
    section: factors(),
    act: press('继续加载'),
    again: press('继续加载'),
    // Exactly 30 cards: a library that stays at its first page, or one that appends the same page
    // twice, does not match.
    isDone: screen => screen.all('.library .card').length === 30,
    accepts: ['{}'],
    isDamaged: false,
  },
  {
    call: 'DELETE strategies/:id',
    section: strategies(),
    act: press(`删除策略 ${blank.title}`, '确定'),
    isDone: lacks(blank.title),
    accepts: ANY_RECEIPT,
    isDamaged: false,
  },
  {
    call: 'GET capabilities',
    section: strategies(),
    act: press('新建策略'),
    again: press('重试读取市场'),
    isDone: screen => screen.all('[aria-label=策略市场]').length,
  },
  { ...newStrategy, call: 'POST strategies' },
  { ...newStrategy, call: 'GET strategies/:id/source', name: 'of a new strategy' },
]

export const documentCalls = (gateway: Gateway): SweptCall[] => [
  {
    call: 'GET strategies/:id/source',
    section: strategies(blank.id),
    again: press(`打开策略 ${blank.title}`),
    isDone: isOpen,
  },
  {
    call: 'PUT strategies/:id/source',
    section: strategies(blank.id),
    // The edit is emitted from the editor component as a model update instead of being typed into
    // a field. It must come before the press, so that there is a changed source to save.
    async act(screen) {
      screen.page.getComponent({ name: 'CodeEditorLite' }).vm.$emit('update:modelValue', SOURCE)
      await screen.press('保存参数')
    },
    again: press('重试保存'),
    keeps: SOURCE,
    isDone: isSaved,
  },
  {
    call: 'PATCH strategies/:id',
    section: strategies(blank.id),
    reach: press('编辑策略名称'),
    // The name field is opened by reach, so typing can start here at once; the save button then
    // sends the change.
    async act(screen) {
      await screen.type('策略名称', NAME)
      await screen.press('保存参数')
    },
    again: press('重试保存'),
    keeps: NAME,
    isDone: isSaved,
  },
  {
    call: 'GET market/instruments',
    section: factors(SampleFactors.etf.id),
    reach: screen => screen.type('搜索 ETF 名录', '300'),
    act: press('搜索'),
    told: /ETF 名录查询失败/,
    keeps: '300',
    isDone: shows('· 510300.SH'),
  },
  {
    call: 'GET factor-versions',
    section: strategies(bound.id),
    act: press('加载可绑定版本'),
    isDone: lacks('当前绑定的版本'),
    accepts: ['{}'],
  },
  {
    call: 'GET factor-versions/:id',
    section: strategies(bound.id),
    act: press('查看绑定版本'),
    isDone: shows('绑定因子版本 · '),
    isDamaged: false,
  },
  {
    call: 'GET strategies/:id/versions',
    section: strategies(futures.id),
    reach: press('版本历史'),
    again: press('重试读取版本历史'),
    isDone: offers('恢复版本'),
    accepts: ['{}'],
  },
  {
    call: 'GET factors/:id/analysis-snapshots',
    section: factors(SampleFactors.momentum.id),
    reach: press('版本历史'),
    again: press('重试读取分析快照'),
    isDone: offers('查看快照结果'),
    accepts: ['{}'],
    isDamaged: false,
  },
  {
    call: 'GET strategy-versions/:id',
    section: strategies(futures.id),
    reach: press('版本历史'),
    act: press(/^查看 V1/),
    again: press('重试读取版本'),
    isDone: shows('版本冻结快照 · '),
  },
  {
    call: 'POST strategies/:id/versions/:version/restore',
    // Puts SOURCE into the strategy before it is opened, so that restoring a version has something
    // to replace. The void drops the result, and link returns nothing.
    link: () => void gateway.research.edit(futures.id, { code: SOURCE }),
    section: strategies(futures.id),
    reach: press('版本历史'),
    act: press('恢复版本', '确定'),
    keeps: SOURCE,
    // The document is already open before the restore, so the back button alone proves nothing.
    // SOURCE must also have gone from the typed fields.
    isDone: screen => isOpen(screen) && !screen.typed().includes(SOURCE),
    accepts: ANY_RECEIPT,
    isDamaged: false,
  },
]
