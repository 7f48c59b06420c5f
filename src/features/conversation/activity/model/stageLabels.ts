/*
 * Turns a run's stage code, and for a starting session the seconds spent in it, into the text
 * shown to the user.
 */
import { clamp, ownValue } from '@/utils/values'

const GENERAL_LABEL = '正在处理会话'
const TOOL_PREFIX = 'tool:'

/** The start of a session reports no progress, so its text moves on by itself, once a second. */
const StartingLabels = ['正在启动会话', '正在准备本轮消息', '正在加载用户记忆', GENERAL_LABEL]

const StageLabels: Readonly<Record<string, string>> = {
  queued: '排队中',
  preparing_sandbox: '准备环境',
  creating_sandbox: '创建运行环境',
  starting_runtime: '初始化环境',
  waiting_model: '等待模型',
  thinking: '正在思考',
  compacting: '正在压缩上下文…',
  tool_running: '正在调用',
  answering: '正在回答',
  finalizing: '正在保存结果',
  summarizing: '正在整理最终答复',
  waiting_user_input: '等待你的选择',
  user_input_resuming: '正在恢复执行…',
}

export function runStageLabel(code: string, secondsInStage = 0): string {
  // Second 5.7 floors to 5 and is clamped to 3, so the last label stays however long the start
  // takes.
  if (code === 'starting_pi') return StartingLabels[clamp(Math.floor(secondsInStage), 0, StartingLabels.length - 1)]
  // The tool's name is part of the code: 'tool:bash' gives '正在调用 bash'.
  if (code.startsWith(TOOL_PREFIX)) return `正在调用 ${code.slice(TOOL_PREFIX.length)}`
  return ownValue(StageLabels, code) ?? GENERAL_LABEL
}
