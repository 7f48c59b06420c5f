// The agent's work on factors and strategies. What it makes and reports is real in the research area.
import type { AssetSeed } from '../../research/assets/assets'
import { raisingLine } from '../../research/engine/source'
import { KindWords } from '../../research/kinds'
import { AgentAssets } from '../../research/seed/agentAssets'
import { output, say, type ScriptContext } from '../script'
import type { Scene } from './scenes'
import { backtestAnswer, factorAnswer } from './texts'

const TASK_STEPS = 6
/** A turn that began earlier than this is seeded history, and so is the run that it makes. */
const HISTORY_AGE_MS = 60_000

interface Outcome {
  assetId: string
  runId: string
}

/** Uses the asset of an earlier turn again, and writes it anew when it no longer runs. */
function ownAsset({ research, userId }: ScriptContext, seed: AssetSeed): string {
  const known = research.assetsOf(userId).find(asset => asset.kind === seed.kind && asset.title === seed.title)
  if (!known) return research.addAsset(userId, seed)
  if (research.obstacleOf(known.id) || raisingLine(research.asset(known.id).code)) {
    research.edit(known.id, { code: seed.code, parameters: research.asset(known.id).parameters })
  }
  return known.id
}

/** Reports the run as a task of the turn, and keeps it from falling behind the report. Returns its id. */
function* runTask({ research, sessionId, startedAt }: ScriptContext, assetId: string): Scene<string> {
  const isHistory = startedAt < Date.now() - HISTORY_AGE_MS
  const id = isHistory ? research.addPastRun(assetId, startedAt) : research.startRun(assetId)
  const asset = research.resourceOf(assetId)
  const { run: kind, ownerField, runNoun } = KindWords[asset.kind]
  const title = `${asset.title} · ${runNoun}`
  const task = {
    task_protocol_version: 2,
    artifact_reuse_version: 1,
    session_id: sessionId,
    run_id: id,
    task_run_id: id,
    title,
    resource: { kind, id, title },
    files: [],
    assets: [{ [ownerField]: assetId, title, kind, id }],
  }
  for (let step = 0; step < TASK_STEPS; step += 1) {
    const percent = Math.round((step / TASK_STEPS) * 100)
    research.playUntil(id, run => (run.progress as { percent: number }).percent >= percent)
    yield { type: 'task_update', task: { ...task, status: 'running', progress: { percent } }, beats: 10 }
  }
  research.playUntil(id)
  yield { type: 'task_update', task: { ...task, status: 'completed', progress: { percent: 100 } } }
  return id
}

function* writeAndRun(context: ScriptContext, seed: AssetSeed): Scene<Outcome> {
  const assetId = ownAsset(context, seed)
  yield output(context.research.resourceOf(assetId))
  return { assetId, runId: yield* runTask(context, assetId) }
}

export function* analyseFactor(context: ScriptContext): Scene<Outcome> {
  yield say('我先保存因子，再做一次分组检验。', {
    thinking: '反转因子容易暴露在小市值上，需要做市值和行业中性化。',
    beforeTool: true,
  })
  return yield* writeAndRun(context, AgentAssets.factor)
}

export function* backtestStrategy(context: ScriptContext, seed: AssetSeed): Scene<Outcome> {
  yield say('策略已经写好，现在开始回测。', {
    thinking: '按月调仓，以次日开盘价成交，并计入佣金和滑点。',
    beforeTool: true,
  })
  return yield* writeAndRun(context, seed)
}

/** The user may have stopped the run meanwhile. */
function* report(context: ScriptContext, { assetId, runId }: Outcome, answer: typeof factorAnswer): Scene {
  const metrics = context.research.metricsOf(runId)
  yield say(metrics ? answer(assetId, runId, metrics) : '这次运行没有完成，需要时可以让我再运行一次。')
}

export function* factorAnalysis(context: ScriptContext): Scene {
  yield* report(context, yield* analyseFactor(context), factorAnswer)
}

/** Stocks unless the message names another market: an ETF strategy cannot go on to paper trading. */
function strategyAskedFor(text: string): AssetSeed {
  if (/ETF/i.test(text)) return AgentAssets.etfStrategy
  return /期货|螺纹钢/.test(text) ? AgentAssets.futuresStrategy : AgentAssets.stockStrategy
}

export function* backtest(context: ScriptContext): Scene {
  const seed = strategyAskedFor(context.text)
  yield* report(context, yield* backtestStrategy(context, seed), (...result) => backtestAnswer(seed.title, ...result))
}

/** The factor or strategy that the message refers to, itself or through one of its records. */
function referredAsset({ research, userId, assetReferences }: ScriptContext): string | undefined {
  const own = research.assetsOf(userId)
  const referred = own.find(({ id }) => assetReferences.some(reference => reference.id === id))
  if (!referred || referred.kind === 'factor' || referred.kind === 'strategy') return referred?.id
  const record = research.valueOf(referred.id)
  return String(record.factor_id ?? record.strategy_id)
}

export function* tune(context: ScriptContext): Scene {
  const { research } = context
  const assetId = referredAsset(context)
  if (!assetId) return yield say('请先引用需要调优的因子或策略。')

  yield say('我先看一下可调参数和研究区间。', { thinking: '以当前参数为基线，窗口向两侧各取几档。', beforeTool: true })
  const obstacle = research.obstacleOf(assetId)
  if (obstacle) return yield say(`暂时无法调优：${obstacle}。`)

  const asset = research.resourceOf(assetId)
  const { tuning: kind, ownerField } = KindWords[asset.kind]
  const id = research.startTuning(assetId)
  yield output({ kind, id, [ownerField]: assetId, title: `${asset.title} · 参数调优` })
  const link = `[参数调优](mirt://${asset.kind}-tuning/${id})`
  yield say(`已发起${link}：以当前参数为基线，另有 5 组候选。全部结束后可以比较曲线，再选一组应用。`)
}

export function* repair(context: ScriptContext): Scene {
  const { research } = context
  const assetId = referredAsset(context)
  if (!assetId) return yield say('请先引用失败的分析或回测。')

  yield say('我先看一下报错的位置。', { thinking: '从错误里的行号找起。', beforeTool: true })
  const { code } = research.asset(assetId)
  const line = raisingLine(code)
  if (line === 0) return yield say('当前源码里已经没有会报错的语句，可以直接重新运行。')

  const mended = code.split('\n').filter(text => raisingLine(text) === 0)
  yield output(research.edit(assetId, { code: mended.join('\n') }))
  const cause = `失败的原因是第 ${line} 行主动抛出了异常，我已删除这一行，其余源码和参数没有改动。`
  const obstacle = research.obstacleOf(assetId)
  if (obstacle) return yield say(`${cause}还不能重新运行：${obstacle}。`)

  const runId = yield* runTask(context, assetId)
  yield say(cause + (research.metricsOf(runId) ? '重新运行已经成功。' : '重新运行没有完成。'))
}
