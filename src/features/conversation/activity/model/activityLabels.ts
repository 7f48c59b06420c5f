/** The words for what the agent does, as the summaries of its action groups use them. */
import { lastPathPart } from '@/platform/files/fileNames'
import type { TimelineBlock } from '@/services/api/records/runs'
import { ownValue, textOf } from '@/utils/values'
import { activityCategory, commandOf, detailOf, type ActivityCategory } from './blockFacts'

/**
 * The order matters: the forms are passed to Translate by position.
 */
type Wording = readonly [simplified: string, traditional: string, english: string]
export type Translate = (...forms: Wording) => string
type Wordings = Readonly<Record<string, Wording>>

/**
 * Without a translate function the simplified form is used.
 */
export function pickTranslation(translate: Translate | undefined, wording: Wording): string {
  return translate ? translate(...wording) : wording[0]
}

/**
 * Wording for finished actions. Some entries also serve as step verbs and as the completed
 * compaction label, so a change here shows up there too.
 */
const Done: Record<ActivityCategory, Wording> = {
  read: ['读取了文件', '讀取了檔案', 'Read file'],
  write: ['写入了文件', '寫入了檔案', 'Wrote file'],
  edit: ['编辑了文件', '編輯了檔案', 'Edited file'],
  command: ['运行了命令', '執行了指令', 'Ran command'],
  web_search: ['进行了联网搜索', '進行了網路搜尋', 'Searched the web'],
  web_fetch: ['读取了网页', '讀取了網頁', 'Fetched page'],
  search: ['进行了搜索', '進行了搜尋', 'Searched'],
  file: ['处理了文件', '處理了檔案', 'Processed file'],
  other: ['调用了工具', '呼叫了工具', 'Called tool'],
  compaction: ['上下文已压缩', '上下文已壓縮', 'Context compacted'],
}

/**
 * Names the action without saying how it went. It is the fallback for a status that has no step of
 * its own: a failed read is labelled 文件读取.
 */
const Plain: Record<ActivityCategory, Wording> = {
  read: ['文件读取', '檔案讀取', 'File read'],
  write: ['文件写入', '檔案寫入', 'File write'],
  edit: ['文件编辑', '檔案編輯', 'File edit'],
  command: ['命令操作', '指令操作', 'Command'],
  web_search: ['联网搜索', '網路搜尋', 'Web search'],
  web_fetch: ['网页读取', '網頁讀取', 'Page fetch'],
  search: ['搜索', '搜尋', 'Search'],
  file: ['文件操作', '檔案操作', 'File operation'],
  other: ['工具调用', '工具呼叫', 'Tool call'],
  compaction: ['上下文压缩', '上下文壓縮', 'Context compaction'],
}

const Notes: Wordings = {
  cancelled: ['已取消', '已取消', 'Cancelled'],
  uncertain: ['执行结果待确认', '執行結果待確認', 'Result pending confirmation'],
  interrupted: ['已中断', '已中斷', 'Interrupted'],
}

/**
 * A status that is not listed, such as "interrupted", falls back to the plain compaction wording.
 */
const Compaction: Wordings = {
  running: ['正在压缩上下文…', '正在壓縮上下文…', 'Compacting context…'],
  completed: Done.compaction,
  skipped: ['无需压缩', '無需壓縮', 'No compaction needed'],
  failed: ['上下文压缩失败', '上下文壓縮失敗', 'Context compaction failed'],
  cancelled: ['上下文压缩已取消', '上下文壓縮已取消', 'Context compaction cancelled'],
}

export const ActivityLabels = { done: Done, plain: Plain, notes: Notes, compaction: Compaction }

export function compactionLabel(status: string, translate?: Translate): string {
  return pickTranslation(translate, ownValue(Compaction, status) ?? Plain.compaction)
}

/**
 * Any status but these two, a failure included, gets the neutral wording.
 */
export function thinkingLabel(status: string, translate?: Translate): string {
  if (status === 'running') return pickTranslation(translate, ['正在思考', '正在思考', 'Thinking'])
  if (status === 'completed') return pickTranslation(translate, ['已思考', '已思考', 'Thought'])
  return pickTranslation(translate, ['思考过程', '思考過程', 'Thought process'])
}

/**
 * A status that is not recognised reads as still waiting for the user. activityBlockLabel does not
 * come here: it labels a question like any other tool call, so a caller that wants this wording
 * has to ask for it.
 */
export function questionLabel(status: string, translate?: Translate): string {
  if (['answered', 'resumed', 'completed'].includes(status)) {
    return pickTranslation(translate, ['已确认意向', '已確認選擇', 'Choice confirmed'])
  }
  if (status === 'cancelled') return pickTranslation(translate, ['选择已取消', '選擇已取消', 'Choice cancelled'])
  if (status === 'stale') return pickTranslation(translate, ['选择已过期', '選擇已過期', 'Choice expired'])
  return pickTranslation(translate, ['等待你的选择', '等待你的選擇', 'Waiting for your input'])
}

/** A verb goes before the call's file or command; `otherwise` follows it when the call names none. */
interface Step {
  /**
   * Without `otherwise` the label is the verb alone, even if the call names a file or command.
   */
  verb: Wording
  otherwise?: Wording
}

/**
 * Appended to the verb without a space, so the English form brings its own: "Reading" becomes
 * "Reading file". The Chinese forms are empty because the verb stands well alone.
 */
const NO_FILE: Wording = ['', '', ' file']
const A_FILE: Wording = ['文件', '檔案', ' file']
const A_COMMAND: Wording = ['命令', '指令', ' command']
const Searching: Step = { verb: ['正在搜索', '正在搜尋', 'Searching'] }
const Searched: Step = { verb: ['已搜索', '已搜尋', 'Searched'] }

/**
 * Partial on purpose of lookup: running and completed cover the tool categories, the other
 * statuses only commands. A gap is no error, as activityBlockLabel then takes the plain wording.
 */
const StepsByStatus: Readonly<Record<string, Partial<Record<ActivityCategory, Step>>>> = {
  running: {
    read: { verb: ['正在读取', '正在讀取', 'Reading'], otherwise: NO_FILE },
    write: { verb: ['正在写入', '正在寫入', 'Writing'], otherwise: NO_FILE },
    edit: { verb: ['正在编辑', '正在編輯', 'Editing'], otherwise: NO_FILE },
    command: { verb: ['正在运行', '正在執行', 'Running'], otherwise: A_COMMAND },
    search: Searching,
    web_search: Searching,
    web_fetch: { verb: ['正在读取网页', '正在讀取網頁', 'Reading web page'] },
    file: { verb: ['正在处理', '正在處理', 'Processing'], otherwise: A_FILE },
    other: { verb: ['正在调用工具', '正在呼叫工具', 'Calling tool'] },
  },
  completed: {
    read: { verb: ['已读取', '已讀取', 'Read'], otherwise: NO_FILE },
    write: { verb: ['已写入', '已寫入', 'Wrote'], otherwise: NO_FILE },
    edit: { verb: ['已编辑', '已編輯', 'Edited'], otherwise: NO_FILE },
    command: { verb: ['已运行', '已執行', 'Ran'], otherwise: A_COMMAND },
    search: Searched,
    web_search: Searched,
    web_fetch: { verb: Done.web_fetch },
    file: { verb: Done.file },
    other: { verb: Done.other },
  },
  failed: { command: { verb: ['运行失败', '執行失敗', 'Failed to run'], otherwise: A_COMMAND } },
  cancelled: { command: { verb: ['已取消运行', '已取消執行', 'Cancelled'], otherwise: A_COMMAND } },
  uncertain: {
    command: { verb: ['执行结果待确认', '執行結果待確認', 'Result pending confirmation:'], otherwise: A_COMMAND },
  },
  interrupted: { command: { verb: Notes.interrupted, otherwise: A_COMMAND } },
}

/** What a block in this status is doing or has done: "正在运行 ls", "已读取 a.md". */
export function activityBlockLabel(block: TimelineBlock, status: string, translate?: Translate): string {
  // Compaction and thinking have status wordings of their own and must leave before the tool
  // lookup; thinking has no category and would otherwise be labelled as an unknown tool.
  if (block.kind === 'compaction') return compactionLabel(status, translate)
  if (block.kind === 'thinking') return thinkingLabel(status, translate)
  // Comes before the table, so an observed call reads the same whatever its tool.
  if (status === 'observed') return pickTranslation(translate, ['调用完成', '呼叫完成', 'Call complete'])

  const category = activityCategory(block) ?? 'other'
  const step = ownValue(StepsByStatus, status)?.[category]
  if (!step) return pickTranslation(translate, Plain[category])

  const verb = pickTranslation(translate, step.verb)
  if (!step.otherwise) return verb
  // Commands are named in full, files by their last path part. A completed bash call with "ls"
  // gives 已运行 ls, and without a command 已运行命令; a completed read of "docs/a.md" gives 已读取 a.md.
  const subject = category === 'command' ? commandOf(block) : lastPathPart(textOf(detailOf(block).path) ?? '')
  return subject ? `${verb} ${subject}` : verb + pickTranslation(translate, step.otherwise)
}
