// The stretches of work that the agent's runs are made of.
import type { UserInputQuestion } from '../../../src/services/api/records/sessions'
import { SampleFactors, SampleStrategies } from '../../research/samples'
import { MarketQuestion, ask, output, say, tool, type ScriptContext, type ScriptStep } from '../script'
import { ChartImage } from './chartImage'
import { MomentumCode, ScreenOutput } from './texts'

export type Scene<Result = void> = Generator<ScriptStep, Result>

const FocusQuestion: UserInputQuestion = {
  id: 'focus',
  header: '关注点',
  question: '你更看重哪些方面？',
  multi_select: true,
  options: [
    { id: 'return', label: '收益弹性', description: '接受较大的波动' },
    { id: 'drawdown', label: '回撤控制', description: '最大回撤不超过 15%' },
    { id: 'turnover', label: '低换手', description: '每月最多调仓一次' },
  ],
}

const NetValues = [1, 1.032, 1.018, 1.094, 1.141, 1.186]

export function* searchTheWeb(): Scene {
  yield say('我先查一下最新的公开信息。', {
    thinking: '这个问题依赖近期数据，不能凭印象回答。先检索，再核对原始来源。',
    beforeTool: true,
  })
  const query = 'A股 行业资金流向 本月'
  yield tool('mirt_web_search', { kind: 'search', query }, { result: { output: '找到 8 条相关结果' } })
  const page = { title: '月度市场统计概览', content_chars: 5820 }
  yield tool('mirt_web_fetch', { kind: 'fetch', host: 'data.example.com' }, { result: page })
  yield tool('mirt_web_fetch', { kind: 'fetch', host: 'news.example.com' }, { result: { error: 'fetch_failed' } })
}

/** Returns what the user chose, in words. */
export function* askForScope(context: ScriptContext): Scene<string> {
  yield say('开始之前，有两点需要你确认。', {
    thinking: '股票池和风险偏好会直接改变结论，先问清楚。',
    beforeTool: true,
  })
  const questions = [MarketQuestion, FocusQuestion]
  yield ask(questions)

  const answers = context.lastQuestion()?.answers ?? {}
  const choices = questions.flatMap(({ id, options }) => {
    const chosen = options.filter(option => answers[id]?.selected_option_ids.includes(option.id))
    return [...chosen.map(option => option.label), answers[id]?.custom_text]
  })
  return choices.filter(Boolean).join('、') || '默认设置'
}

/** Returns the path of the file written. */
export function* writeAndRunCode({ day }: ScriptContext): Scene<string> {
  const path = `artifacts/${day}/行业轮动/momentum.py`
  yield say('我写一段脚本来计算行业动量。', {
    thinking: '先确认数据的列名和区间。信号要滞后一天，否则会用到未来数据。',
    beforeTool: true,
  })
  const columns = 'date,industry,close,amount'
  yield tool('read', { kind: 'file', path: 'data/industry_daily.csv' }, { result: { output: columns } })
  yield tool('write', { kind: 'file', path })
  yield output({ id: path, kind: 'file', path, title: 'momentum.py', content: MomentumCode, etag: 'v1' })
  yield tool('bash', { kind: 'command', command: `python ${path}` }, { result: { output: ScreenOutput, exitCode: 0 } })
  return path
}

export function* drawChart(): Scene {
  yield say('我把净值走势画出来。', { beforeTool: true })
  yield tool('plot', { kind: 'generic' }, { during: [{ type: 'tool_images', images: [ChartImage], beats: 12 }] })
}

export function* compact({ runId }: ScriptContext): Scene {
  const compaction_id = `${runId}-compaction`
  const summary = '已保留研究目标、股票池、主要结论和生成的文件。'
  yield { type: 'compaction_start', compaction_id }
  yield { type: 'compaction_update', compaction_id, message: '正在整理较早的对话', beats: 15 }
  yield { type: 'compaction_end', compaction_id, status: 'completed', summary, beats: 25 }
}

/** Returns the id of the analysis. */
export function* analyseFactor(context: ScriptContext): Scene<string> {
  const { id, title } = SampleFactors.reversal
  yield say('我先保存因子，再做一次分组检验。', {
    thinking: '反转因子容易暴露在小市值上，需要做市值和行业中性化。',
    beforeTool: true,
  })
  yield output({ id, kind: 'factor', title, code_type: 'python', source_revision: 1, config_revision: 1 })
  const metrics = { rank_ic_mean: 0.052, ic_ir: 0.61 }
  return yield* runTask(context, 'factor_analysis', { factor_id: id, title: `${title} · 因子分析` }, metrics)
}

/** Returns the id of the backtest. */
export function* backtestStrategy(context: ScriptContext): Scene<string> {
  const { id, title } = SampleStrategies.rotation
  yield say('策略已经写好，现在开始回测。', {
    thinking: '按月调仓，以次日开盘价成交，并计入佣金和滑点。',
    beforeTool: true,
  })
  yield output({ id, kind: 'strategy', title, code_type: 'python', source_revision: 1, config_revision: 1 })
  const metrics = { total_return: 0.186, sharpe: 1.12, max_drawdown: 0.094 }
  return yield* runTask(context, 'strategy_backtest', { strategy_id: id, title: `${title} · 回测` }, metrics)
}

/** A research run that reports its progress both as a task of the run and on its own stream. */
function* runTask(
  { research, userId, sessionId }: ScriptContext,
  kind: 'factor_analysis' | 'strategy_backtest',
  subject: { title: string; factor_id?: string; strategy_id?: string },
  metrics: Record<string, number>,
): Scene<string> {
  const id = research.create(userId, kind, { ...subject, status: 'running', progress: { percent: 0 }, equity: [] })
  const task = {
    task_protocol_version: 2,
    artifact_reuse_version: 1,
    session_id: sessionId,
    run_id: id,
    task_run_id: id,
    title: subject.title,
    resource: { kind, id, title: subject.title },
    files: [],
    assets: [{ ...subject, kind, id }],
  }
  for (const [index, netValue] of NetValues.entries()) {
    const percent = Math.round((index / NetValues.length) * 100)
    research.publishPatch(id, [
      { op: 'set', path: ['progress', 'percent'], value: percent },
      { op: 'append', path: ['equity'], offset: index, items: [[Date.UTC(2024, index * 2, 1), netValue]] },
    ])
    yield { type: 'task_update', task: { ...task, status: 'running', progress: { percent } }, beats: 10 }
  }
  research.publishSnapshot(id, { status: 'succeeded', progress: { percent: 100 }, metrics }, { terminal: true })
  yield { type: 'task_update', task: { ...task, status: 'completed', progress: { percent: 100 } } }
  return id
}
