/** The words and the icon on the row of one block. They differ from a group's on purpose: the row shows the file beside them. */
import type { TimelineBlock } from '@/services/api/records/runs'
import { filledText, hasOwn, ownValue, textOf } from '@/utils/values'
import { ActivityLabels, compactionLabel, questionLabel } from '../model/activityLabels'
import { commandOf, detailOf, fetchErrorOf, isCommand, isQuestion, outcomeOf } from '../model/blockFacts'

type Texts = Readonly<Record<string, string>>
/**
 * The plain form follows a prefix or stands alone; the done form is for a completed call.
 */
type Forms = readonly [plain: string, done: string]

const BlockStatusLabels: Texts = {
  running: '进行中',
  queued: '排队中',
  observed: '调用完成',
  completed: '已完成',
  succeeded: '已完成',
  failed: '失败',
  cancelled: '已取消',
  uncertain: '执行结果待确认',
  no_valid_candidates: '无有效候选',
  waiting_user_input: '等待你的选择',
  pending: '等待你的选择',
  answered: '已确认意向',
  resumed: '已确认意向',
  stale: '选择已过期',
  suspended: '已挂起',
  skipped: '无需压缩',
  interrupted: '已中断',
}

/**
 * Keyed by the code that fetchErrorOf reports. A code not listed here gets a general sentence from
 * webFetchErrorText.
 */
const FetchErrorTexts: Texts = {
  fetch_failed: '网页读取失败，请检查网址后重试。',
  empty_content: '网页未提取到可读取的正文。',
  unavailable: '网页读取服务暂不可用，请稍后重试。',
  invalid_input: '网页读取参数无效，请检查网址或字符数。',
  invalid_context: '当前运行上下文不可用，请重新开始一轮。',
  web_fetch_budget_exhausted: '本轮网页读取次数已达上限。',
  web_fetch_budget_pending: '网页读取额度暂由已发出的请求占用，请等待这些结果后再继续。',
}

/**
 * Put in front of the command itself, as in "已运行 ls", so these differ from the status labels used
 * elsewhere.
 */
const CommandVerbs: Texts = {
  suspended: '已挂起',
  uncertain: '执行结果待确认',
  running: '正在运行',
  completed: '已运行',
  failed: '运行失败',
  cancelled: '已取消运行',
}

const FormsByTool: Readonly<Record<string, Forms>> = {
  read: ['读取文件', '读取了文件'],
  write: ['写入文件', '写入了文件'],
  edit: ['编辑文件', '编辑了文件'],
  mirt_web_search: ['联网搜索', '进行了联网搜索'],
  mirt_web_fetch: ['网页读取', '读取了网页'],
}
/**
 * Consulted only when the tool's name has no forms of its own.
 */
const FormsByDetail: Readonly<Record<string, Forms>> = {
  file: ['处理文件', '处理了文件'],
  search: ['搜索', '进行了搜索'],
}
const ToolPrefixes: Texts = { running: '正在', failed: '失败', cancelled: '已取消' }

export function blockStatusLabel(status: unknown): string {
  const text = textOf(status) ?? ''
  // A status without a label is shown as it came, and one that is no text becomes empty. toolLabel
  // relies on that empty text to fall back to the plain form.
  return ownValue(BlockStatusLabels, text) ?? text
}

export function webFetchErrorText(block: TimelineBlock): string | undefined {
  const code = fetchErrorOf(block)
  // Stays undefined when there is no error, so runBlockLabel can go on to the ordinary wording.
  return code && (ownValue(FetchErrorTexts, code) ?? '网页读取失败。')
}

function toolLabel(block: TimelineBlock, status: string): string {
  const name = textOf(block.name) ?? ''
  // The tool's name is tried first, then the kind of its detail, then the bare name in both forms.
  // A completed "read" gives 读取了文件, while an unlisted tool with no known kind shows its own name.
  const [plain, done] =
    ownValue(FormsByTool, name) ??
    ownValue(FormsByDetail, String(detailOf(block).kind)) ??
    (name ? [name, name] : ['调用工具', '调用了工具'])
  if (status === 'completed') return done
  const prefix = ownValue(ToolPrefixes, status)
  // A running "read" becomes 正在读取文件. A status without a prefix replaces the tool's wording: a
  // queued call reads 排队中.
  return prefix ? prefix + plain : blockStatusLabel(status) || plain
}

function commandLabel(block: TimelineBlock, status: string): string {
  // An observed call shows only its status, without the command.
  if (status === 'observed') return blockStatusLabel(status)
  // An unlisted status falls back to 运行, and a block without a command says 命令 in its place.
  return `${ownValue(CommandVerbs, status) ?? '运行'} ${commandOf(block) || '命令'}`
}

export function runBlockLabel(block: TimelineBlock): string {
  const status = outcomeOf(block)
  if (block.kind === 'thinking') return status === 'running' ? '正在思考' : '思考'
  // A status that has no compaction text of its own is worded as interrupted.
  if (block.kind === 'compaction')
    return hasOwn(ActivityLabels.compaction, status) ? compactionLabel(status) : '压缩已中断'
  if (block.kind === 'task') return filledText(block.task?.title) ?? filledText(block.name) ?? '任务'
  if (isQuestion(block)) return questionLabel(status)
  // The fetch error comes first, so a failed fetch gives its reason on the row instead of the
  // tool's wording.
  return webFetchErrorText(block) ?? (isCommand(block) ? commandLabel(block, status) : toolLabel(block, status))
}

export function runBlockIcon(block: TimelineBlock): string {
  const { kind, name } = block
  const detailKind = detailOf(block).kind
  if (kind === 'thinking') return 'brain'
  if (kind === 'task') return 'activity'
  if (kind === 'compaction') return 'layers'
  // Tool names are checked before the detail's kind. Otherwise a "write" whose detail is a file
  // would get the book instead of the pen.
  if (name === 'read' || name === 'mirt_web_fetch') return 'book-open'
  if (name === 'write' || name === 'edit') return 'edit'
  if (isCommand(block)) return 'square-terminal'
  if (name === 'mirt_web_search' || detailKind === 'search') return 'search'
  // Reached by tools without an icon of their own: one that handles a file gets the book, the rest
  // the wrench.
  return detailKind === 'file' ? 'book-open' : 'wrench'
}
