// One run with every kind of block, and an answer that links to what it made.
import { AgentAssets } from '../../research/seed/agentAssets'
import { say, tool, writeFile, type ScriptContext } from '../script'
import { ChartImage, chartBytes } from './chartImage'
import { analyseFactor, backtestStrategy } from './researchScenes'
import * as scenes from './scenes'
import type { Scene } from './scenes'
import { IndustryReport, SkillText, reportWithResults } from './texts'

function* readSkill(): Scene {
  const path = '/opt/mirt/skills/industry-rotation/SKILL.md'
  yield tool('read', { kind: 'file', path }, { result: { output: SkillText } })
}

/**
 * The same command runs before and after the edit, first with exit code 1 and then with 0, so the
 * transcript shows a failure and its repair.
 */
function* mendCode(path: string): Scene {
  const command = `python ${path} --window 60`
  const failure = { output: "KeyError: 'amount'", error: '命令以非零状态退出', exitCode: 1 }
  yield say('换成 60 日窗口再验证一次。', { beforeTool: true })
  yield tool('bash', { kind: 'command', command }, { result: failure })
  yield tool('edit', { kind: 'file', path }, { result: { output: '已替换 1 处' } })
  yield tool('bash', { kind: 'command', command }, { result: { output: '前三名与 20 日窗口一致', exitCode: 0 } })
}

function* lookAtPicture(path: string): Scene {
  yield tool('read', { kind: 'file', path }, { during: [{ type: 'tool_images', images: [ChartImage], beats: 6 }] })
}

/**
 * Later steps need what earlier ones return or write, so the order matters. The folder is the one
 * that writeAndRunCode uses, which keeps script, picture and report together.
 */
export function* tour(context: ScriptContext): Scene {
  const folder = `artifacts/${context.day}/行业轮动`
  const picturePath = `${folder}/净值曲线.png`
  const reportPath = `${folder}/月度复盘.md`

  yield* scenes.searchTheWeb()
  const choices = yield* scenes.askForScope(context)
  yield say(`好的，按「${choices}」继续。`, { beforeTool: true })
  yield* readSkill()
  // The inner scene finishes first: it writes and runs the script, then its returned path tells
  // mendCode which file to run again.
  yield* mendCode(yield* scenes.writeAndRunCode(context))
  const analysis = yield* analyseFactor(context)
  yield* scenes.compact(context)
  // reportWithResults labels the strategy link with a fixed ETF title, so another seed here would
  // no longer fit its label.
  const backtest = yield* backtestStrategy(context, AgentAssets.etfStrategy)
  yield* scenes.drawChart()
  // Drawing only shows the picture; this stores its bytes under the path that the next step reads
  // and the final answer links to.
  context.files.write(picturePath, chartBytes)
  yield* lookAtPicture(picturePath)
  // The file gets the plain report. The section with the links appears only in the answer below.
  yield* writeFile(context, reportPath, IndustryReport)

  const ids = { factorId: analysis.assetId, strategyId: backtest.assetId, backtestId: backtest.runId }
  yield say(reportWithResults({ ...ids, picturePath, reportPath }), {
    thinking: '数据已经齐了，按表现、观察、方法、配置的顺序整理。',
  })
}
