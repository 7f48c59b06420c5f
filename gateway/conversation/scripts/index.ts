/**
 * The agent's own scripts. The first row with a word that occurs in the message decides:
 *
 *   /compact (at the start)   only a compaction
 *   演示                      every kind of block in one run, and an answer with buttons, a picture and a link
 *   调优                      starts a tuning of the factor or strategy that the message refers to
 *   失败的研究任务            takes the `raise` out of the source that it refers to, and runs it again
 *   失败                      breaks off in mid-answer ("model_rate_limited"); a retry succeeds
 *   余额                      fails at once ("insufficient_balance"); a retry succeeds
 *   选股, 问我                two questions, then an answer that repeats the choices
 *   回测, 策略                a strategy (for stocks, or with ETF or 期货 for those) and its backtest
 *   因子                      a factor and an analysis task with its research stream
 *   画, 图                    a picture
 *   文件, 脚本                read, write and bash, and a file output
 *   压缩                      a compaction, then an answer
 *   报告, 复盘                web search and fetch, then a long answer with a table and code
 *   anything else             thinking and a short answer
 */
import { deltas, end, say, stage, started, type Script, type ScriptContext, type ScriptEvent } from '../script'
import { backtest, factorAnalysis, repair, tune } from './researchScenes'
import * as scenes from './scenes'
import type { Scene } from './scenes'
import { IndustryReport, ShortAnswers } from './texts'
import { tour } from './tour'

type Work = (context: ScriptContext) => Scene

const CONTEXT_WINDOW = 200_000
const TurnUsage = { input: 1000, output: 1000, cacheRead: 3000, cacheWrite: 500, totalTokens: 5500 }

/** The session's totals after so many turns. */
function statistics(phase: 'baseline' | 'final', sessionId: string, turns: number): ScriptEvent {
  const total = TurnUsage.totalTokens * turns
  const contextTokens = Math.min(total, CONTEXT_WINDOW * 0.8)
  const stats = {
    sessionId,
    userMessages: turns,
    assistantMessages: turns,
    toolCalls: 0,
    toolResults: 0,
    totalMessages: turns * 2,
    tokens: {
      input: TurnUsage.input * turns,
      output: TurnUsage.output * turns,
      cacheRead: TurnUsage.cacheRead * turns,
      cacheWrite: TurnUsage.cacheWrite * turns,
      total,
    },
    cost: 0.02 * turns,
    contextUsage: {
      tokens: contextTokens,
      contextWindow: CONTEXT_WINDOW,
      percent: (contextTokens * 100) / CONTEXT_WINDOW,
    },
  }
  return { type: 'session_stats', phase, stats }
}

/** Puts the start and the bookkeeping of a run around its work. */
function asRun(work: Work): Script {
  return function* (context) {
    const { sessionId, earlierTurns } = context
    if (earlierTurns === 0) yield stage('preparing_sandbox', 4)
    yield { ...started(), beats: 8 }
    yield statistics('baseline', sessionId, earlierTurns)
    yield* work(context)
    yield { type: 'usage', usage: TurnUsage }
    yield statistics('final', sessionId, earlierTurns + 1)
  }
}

function* shortAnswer({ earlierTurns, text }: ScriptContext): Scene {
  const answer = ShortAnswers[(earlierTurns + text.length) % ShortAnswers.length]
  yield say(answer, { thinking: '先给结论，再列出支撑它的数据，最后说明结论在什么情况下不成立。' })
}

function* brokenAnswer(): Scene {
  yield { type: 'assistant_message_start' }
  yield deltas('text', '从已经取得的数据看，本月成交额较上月回落约 12%，其中')
  yield end('failed', { error_code: 'model_rate_limited', error: 'rate limited', beats: 20 })
}

function* noBalance(): Scene {
  yield end('failed', { error_code: 'insufficient_balance', error: 'insufficient balance' })
}

function* stockPicking(context: ScriptContext): Scene {
  const choices = yield* scenes.askForScope(context)
  yield say(`已按「${choices}」筛选：连续三年 ROE 高于 12%、估值低于行业中位数的股票共 **23** 只，集中在家电和医药。`)
}

function* picture(): Scene {
  yield* scenes.drawChart()
  yield say('净值整体向上，期间有两次明显回撤，都在两个月内修复。')
}

function* codeFile(context: ScriptContext): Scene {
  const path = yield* scenes.writeAndRunCode(context)
  yield say(`脚本已保存到 \`${path}\`。动量最强的三个行业是**电子、通信和有色金属**。`)
}

function* compactedAnswer(context: ScriptContext): Scene {
  yield* scenes.compact(context)
  yield* shortAnswer(context)
}

function* report(): Scene {
  yield* scenes.searchTheWeb()
  yield say(IndustryReport, { thinking: '有一个来源没有打开，只采用已经核对过的数据。' })
}

const Repertoire: { words: string[]; work: Work; fails?: true }[] = [
  { words: ['演示'], work: tour },
  { words: ['调优'], work: tune },
  { words: ['失败的研究任务'], work: repair },
  { words: ['失败'], work: brokenAnswer, fails: true },
  { words: ['余额'], work: noBalance, fails: true },
  { words: ['选股', '问我'], work: stockPicking },
  { words: ['回测', '策略'], work: backtest },
  { words: ['因子'], work: factorAnalysis },
  { words: ['画', '图'], work: picture },
  { words: ['文件', '脚本'], work: codeFile },
  { words: ['压缩'], work: compactedAnswer },
  { words: ['报告', '复盘'], work: report },
]

export function isCompactCommand(text: string): boolean {
  return /^\/compact(\s|$)/.test(text.trim())
}

export function chooseScript(text: string, isRetry: boolean): Script {
  if (isCompactCommand(text)) return asRun(scenes.compact)
  const match = Repertoire.find(({ words, fails }) => !(fails && isRetry) && words.some(word => text.includes(word)))
  return asRun(match?.work ?? shortAnswer)
}
