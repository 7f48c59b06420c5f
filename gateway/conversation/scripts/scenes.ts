// The stretches of work that the agent's runs are made of.
import type { UserInputQuestion } from '../../../src/services/api/records/sessions'
import { MarketQuestion, ask, say, tool, writeFile, type ScriptContext, type ScriptStep } from '../script'
import { ChartImage } from './chartImage'
import { MomentumCode, ScreenOutput } from './texts'

/**
 * A scene yields steps to whoever plays the run and hands its Result to the calling scene through
 * yield*. Calling a scene without yield* runs none of it.
 */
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

export function* searchTheWeb(): Scene {
  yield say('我先查一下最新的公开信息。', {
    thinking: '这个问题依赖近期数据，不能凭印象回答。先检索，再核对原始来源。',
    beforeTool: true,
  })
  const query = 'A股 行业资金流向 本月'
  yield tool('mirt_web_search', { kind: 'search', query }, { result: { output: '找到 8 条相关结果' } })
  const page = { title: '月度市场统计概览', content_chars: 5820 }
  yield tool('mirt_web_fetch', { kind: 'fetch', host: 'data.example' }, { result: page })
  // This fetch fails on purpose: the thinking of the report script in index.ts mentions one source
  // that did not open.
  yield tool('mirt_web_fetch', { kind: 'fetch', host: 'news.example' }, { result: { error: 'fetch_failed' } })
}

/** Returns what the user chose, in words. */
export function* askForScope(context: ScriptContext): Scene<string> {
  yield say('开始之前，有两点需要你确认。', {
    thinking: '股票池和风险偏好会直接改变结论，先问清楚。',
    beforeTool: true,
  })
  const questions = [MarketQuestion, FocusQuestion]
  yield ask(questions)

  // The answer does not come back from the yield; it is read from the context once the generator
  // resumes, so this must stay after the ask. Without an answer the empty object lets every lookup
  // below give undefined.
  const answers = context.lastQuestion()?.answers ?? {}
  // Labels keep the order of the options, not that of the clicks, and custom text follows them.
  // With turnover and drawdown selected and nothing else, the result is 回撤控制、低换手. The filter drops
  // missing or empty custom text, and if nothing remains the fallback 默认设置 is returned.
  const choices = questions.flatMap(({ id, options }) => {
    const chosen = options.filter(option => answers[id]?.selected_option_ids.includes(option.id))
    return [...chosen.map(option => option.label), answers[id]?.custom_text]
  })
  return choices.filter(Boolean).join('、') || '默认设置'
}

/** Returns the path of the file written. */
export function* writeAndRunCode(context: ScriptContext): Scene<string> {
  const path = `artifacts/${context.day}/行业轮动/momentum.py`
  yield say('我写一段脚本来计算行业动量。', {
    thinking: '先确认数据的列名和区间。信号要滞后一天，否则会用到未来数据。',
    beforeTool: true,
  })
  const columns = 'date,industry,close,amount'
  yield tool('read', { kind: 'file', path: 'data/industry_daily.csv' }, { result: { output: columns } })
  // The file is written before bash names it, and the same path is returned so that callers can
  // link to it or run it again.
  yield* writeFile(context, path, MomentumCode)
  yield tool('bash', { kind: 'command', command: `python ${path}` }, { result: { output: ScreenOutput, exitCode: 0 } })
  return path
}

export function* drawChart(): Scene {
  yield say('我把净值走势画出来。', { beforeTool: true })
  // The picture travels as an event during the tool call, not in the tool's result.
  yield tool('plot', { kind: 'generic' }, { during: [{ type: 'tool_images', images: [ChartImage], beats: 12 }] })
}

export function* compact({ runId }: ScriptContext): Scene {
  // Start, update and end must carry one id to belong together. It derives from the run alone, so
  // a second compaction in the same run would repeat it.
  const compaction_id = `${runId}-compaction`
  const summary = '已保留研究目标、股票池、主要结论和生成的文件。'
  yield { type: 'compaction_start', compaction_id }
  yield { type: 'compaction_update', compaction_id, message: '正在整理较早的对话', beats: 15 }
  yield { type: 'compaction_end', compaction_id, status: 'completed', summary, beats: 25 }
}
