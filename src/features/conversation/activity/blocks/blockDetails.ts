/** What an opened block shows. A field that is missing or malformed leaves its part out. */
import { lastPathPart } from '@/platform/files/fileNames'
import type { WorkspaceReference } from '@/services/api/records/references'
import type { TimelineBlock } from '@/services/api/records/runs'
import {
  clamp,
  filledText,
  isCount,
  isRecord,
  listOrEmpty,
  ownValue,
  recordsIn,
  textOf,
  type UnknownRecord,
} from '@/utils/values'
import { imageSourcePath } from '../images/imagePaths'
import { detailOf, fetchErrorOf, isCommand, isQuestion, outcomeOf } from '../model/blockFacts'
import { blockStatusLabel, webFetchErrorText } from './blockLabels'

interface DetailLine {
  text: string
  style: 'plain' | 'code' | 'error'
}

interface BlockFile {
  /** As the tool reported it. */
  path: string
  /**
   * The last part of the path, or the whole path when it has no such part.
   */
  name: string
  /** Only for a file inside the workspace. */
  reference?: WorkspaceReference
}

/**
 * Figures for estimating the height of a command's panel before it is laid out. Sixteen rows take
 * 19 × 16 + 28 = 332 px; a seventeenth would make 351, which is cut to 340.
 */
const Shell = { columns: 65, linePx: 19, paddingPx: 28, minPx: 64, maxPx: 340 }

/**
 * Number.isFinite does not convert, so the text "5" is refused, as are NaN and negative numbers.
 * Zero passes.
 */
const isAmount = (value: unknown): value is number => Number.isFinite(value) && Number(value) >= 0

export function hasDetails(block: TimelineBlock): boolean {
  if (block.kind === 'thinking' || block.kind === 'task' || isCommand(block) || block.content) return true
  // A kind alone gives nothing to show. Only the presence of another field counts here, whatever
  // its value.
  return Object.keys(detailOf(block)).some(field => field !== 'kind')
}

export function fileOf(block: TimelineBlock): BlockFile | undefined {
  const detail = detailOf(block)
  const path = filledText(detail.path)
  // A path reported by a fetch or a command is not offered as a file.
  if (!path || detail.kind === 'fetch' || isCommand(block)) return undefined
  const name = lastPathPart(path) || path
  const workspacePath = imageSourcePath(path)
  // The reported path is kept for display, while the reference carries the workspace path. Without
  // one the file still has a name but no reference.
  return { path, name, reference: workspacePath ? { kind: 'file', path: workspacePath, name } : undefined }
}

export function durationOf({ duration_ms }: TimelineBlock): string {
  // 1500 becomes "1.50 秒" and 0 becomes "0.00 秒"; a missing or malformed duration gives an empty
  // text, which statusNote drops.
  return isAmount(duration_ms) ? `${(duration_ms / 1000).toFixed(2)} 秒` : ''
}

/** "已完成 · 1.50 秒 · 退出码 0" */
export function statusNote(block: TimelineBlock): string {
  const { exitCode } = detailOf(block)
  // A fetch error outranks every recorded status, and a task's own status outranks the block's
  // outcome.
  const status = fetchErrorOf(block) ? 'failed' : (filledText(block.task?.status) ?? outcomeOf(block))
  // Exit code 0 is kept, since the finished text is what gets filtered and not the number. A
  // missing code gives false and drops out.
  const exit = Number.isFinite(exitCode) && `退出码 ${exitCode}`
  return [blockStatusLabel(status), durationOf(block), exit].filter(Boolean).join(' · ')
}

export function shellOf(block: TimelineBlock) {
  const detail = detailOf(block)
  const isRunning = block.status === 'running'
  const command = filledText(detail.command) ?? (isRunning ? '等待命令' : '未保存命令详情')
  const output = textOf(detail.output) ?? block.content ?? ''
  // Counts rows after wrapping: an empty line still takes one, 130 characters take two and 131
  // take three. The result sets the panel's height.
  const lines = `${command}\n${output}`
    .split('\n')
    .reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / Shell.columns)), 0)
  return {
    command,
    output,
    emptyNote: isRunning ? '等待输出' : '无文本输出',
    error: filledText(detail.error),
    heightPx: clamp(Shell.linePx * lines + Shell.paddingPx, Shell.minPx, Shell.maxPx),
    footer: statusNote(block) + (detail.truncated ? ' · 详情已截断' : ''),
  }
}

function answerText(question: UnknownRecord, answer: unknown): string {
  if (!isRecord(answer)) return ''
  const chosen = listOrEmpty(answer.selected_option_ids)
  // An id that matches no option gives undefined, which the filter below removes. Labels follow
  // the order of the choices.
  const labels = chosen.map(id => recordsIn(question.options).find(option => option.id === id)?.label)
  return [...labels, answer.custom_text, answer.skipped === true && '已跳过'].filter(filledText).join('、')
}

export function answerRowsOf(block: TimelineBlock): { id: string; question: string; answer: string }[] {
  if (!isQuestion(block)) return []
  const { questions, answers } = detailOf(block)
  return recordsIn(questions).map((question, position) => {
    // Answers are looked up by this id. A question without one goes by its position, so the second
    // uses "1".
    const id = String(question.id ?? position)
    return {
      id,
      question: [question.header, question.question].filter(filledText).join(' · '),
      answer: answerText(question, isRecord(answers) ? ownValue(answers, id) : undefined),
    }
  })
}

function line(value: unknown, style: DetailLine['style'], label = ''): DetailLine[] {
  // Anything but filled text gives an empty list, so callers can spread the result without
  // checking the value first.
  return filledText(value) ? [{ text: label + value, style }] : []
}

function fetchLines(block: TimelineBlock): DetailLine[] {
  // A failed fetch shows its error alone, without host, title or size.
  if (fetchErrorOf(block)) return line(webFetchErrorText(block), 'error')
  const { host, title, content_chars: size } = detailOf(block)
  return [
    ...line(host, 'plain', '来源主机：'),
    ...line(title, 'plain', '标题：'),
    ...line(isCount(size) && String(size), 'plain', '正文字符数：'),
  ]
}

export function detailLinesOf(block: TimelineBlock): DetailLine[] {
  const detail = detailOf(block)
  // Questions are shown through answerRowsOf, so nothing is listed for them here.
  if (isQuestion(block)) return []
  if (detail.kind === 'fetch') return fetchLines(block)
  // The content comes last and only when it differs from the output; otherwise the same text would
  // appear twice.
  return [
    ...line(detail.command, 'code'),
    ...line(detail.query, 'plain', '查询：'),
    ...line(detail.title, 'plain', '标题：'),
    ...line(detail.output, 'code'),
    ...line(detail.error, 'error'),
    ...line(block.content !== detail.output && block.content, 'code'),
  ]
}
