import type { AssetReference } from '../../src/services/api/records/references'
import type { UserInputQuestion, UserInputRequest } from '../../src/services/api/records/sessions'
import type { ResearchControls } from '../research'
import { nameOf, type FileTree } from '../workspace/fileTree'

/**
 * One event of a run. The agent adds `seq`, `at` and `run_id`, and, where the script names none, the ids of the turn,
 * the current message and the current tool call.
 */
export interface ScriptEvent {
  type: string
  /** How many beats of the pace pass before this event, for work that takes a while. Not sent. */
  beats?: number
  [field: string]: unknown
}

export interface QuestionStep {
  ask: UserInputQuestion[]
  allowSkip: boolean
}

/** Lists may be nested, so that the pieces below can simply be lined up. */
export type ScriptStep = ScriptEvent | QuestionStep | ScriptStep[]

export interface ScriptContext {
  userId: number
  sessionId: string
  runId: string
  /** The message the run answers. */
  text: string
  /** How many turns came before this one. */
  earlierTurns: number
  /** What the message refers to. */
  assetReferences: AssetReference[]
  /** When the run began; long ago in a seeded history. */
  startedAt: number
  /** The day the run began, as YYYY-MM-DD. */
  day: string
  research: ResearchControls
  /** The user's workspace. */
  files: FileTree
  /** The run's latest question; a generator script finds the answers in it once it goes on. */
  lastQuestion(): UserInputRequest | undefined
}

/** For example `[started(), tool('read', { kind: 'file', path: 'a.md' }), ask(), say('好的'), end('completed')]`. */
export type Script = ScriptStep[] | ((context: ScriptContext) => Iterable<ScriptStep>)

const CHARACTERS_PER_DELTA = 12
const TOOL_BEATS = 14
const WORKSPACE_TOOLS = ['write', 'edit', 'bash']

export function started(): ScriptEvent {
  return { type: 'started', pi_reused: true }
}

export function stage(code: string, beats = 0): ScriptEvent {
  return { type: 'stage', stage: { code }, beats }
}

/** Text in the small pieces in which a model streams it. */
export function deltas(kind: 'text' | 'thinking', content: string, contentIndex = 0): ScriptEvent[] {
  const characters = [...content]
  const events: ScriptEvent[] = []
  for (let from = 0; from < characters.length; from += CHARACTERS_PER_DELTA) {
    const delta = characters.slice(from, from + CHARACTERS_PER_DELTA).join('')
    events.push({ type: `${kind}_delta`, content_index: contentIndex, delta })
  }
  return events
}

/** One whole assistant message. With `beforeTool` it is a remark on the way, not an answer. */
export function say(text: string, { thinking = '', beforeTool = false } = {}): ScriptEvent[] {
  return [
    { type: 'assistant_message_start' },
    ...deltas('thinking', thinking),
    ...deltas('text', text, thinking ? 1 : 0),
    { type: 'assistant_message_end', stop_reason: beforeTool ? 'tool_use' : 'stop' },
  ]
}

interface ToolOutcome {
  /** Fields of the detail that are known only at the end, such as `output`. An `error` makes the call fail. */
  result?: Record<string, unknown>
  /** Events between the start and the end of the call. */
  during?: ScriptEvent[]
}

/** One whole tool call; tools that change the workspace also report their operation. */
export function tool(name: string, detail: Record<string, unknown>, outcome: ToolOutcome = {}): ScriptEvent[] {
  const { result = {}, during = [] } = outcome
  const isError = 'error' in result
  const start = { type: 'tool_start', name, detail }
  const finish = { type: 'tool_end', name, detail: { ...detail, ...result }, is_error: isError }
  if (!WORKSPACE_TOOLS.includes(name)) return [start, ...during, { ...finish, beats: TOOL_BEATS }]
  return [
    start,
    { type: 'tool_operation_started', name },
    ...during,
    { type: 'tool_operation_finished', name, success: !isError, is_error: isError, beats: TOOL_BEATS },
    finish,
  ]
}

/** Has the id "market" and the options "hs300", "zz500" and "all". */
export const MarketQuestion: UserInputQuestion = {
  id: 'market',
  header: '股票池',
  question: '这次研究用哪个股票池？',
  multi_select: false,
  options: [
    { id: 'hs300', label: '沪深300', description: '大盘蓝筹，流动性最好' },
    { id: 'zz500', label: '中证500', description: '中盘股，行业分布更均衡' },
    { id: 'all', label: '全A股', description: '剔除ST与上市不足一年的股票' },
  ],
}

/** Asks the user and waits. After the answer come "user_input_delivered" and the end of the asking tool. */
export function ask(questions = [MarketQuestion], { allowSkip = true } = {}): QuestionStep {
  return { ask: questions, allowSkip }
}

/** Announces files, factors, strategies or research runs; they are in the session's resource list from then on. */
export function output(...resources: Record<string, unknown>[]): ScriptEvent {
  return { type: 'resource', resources }
}

/** Writes a file into the workspace with the "write" tool and announces it. For `yield*` in a generator script. */
export function* writeFile({ files }: ScriptContext, path: string, content: string): Generator<ScriptStep, void> {
  yield tool('write', { kind: 'file', path })
  const etag = files.write(path, content)
  yield output({ id: path, kind: 'file', path, title: nameOf(path), content, etag })
}

export function end(
  type: 'completed' | 'failed' | 'cancelled' | 'suspended',
  fields: Record<string, unknown> = {},
): ScriptEvent {
  return { type, ...fields }
}
