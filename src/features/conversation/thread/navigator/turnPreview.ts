/** A turn in a few lines of plain text. */
import type { RunRecord } from '@/services/api/records/runs'
import { recordsIn } from '@/utils/values'
import { markdownToPlainText } from '../../markdown/converter/markdownToHtml'
import { isWaitingForUser } from '../../activity/model/blockFacts'
import { isSummaryAnswer } from '../../turns/views/answers'
import { lastRunOf, type TurnView } from '../../turns/views/turnView'

interface TurnPreview {
  question: string
  answerLabel: string
  answer: string
  /** `answer` only says why there is none. */
  isFallback: boolean
}

/**
 * Cuts the source before the patterns and the conversion run, which bounds their work on a long
 * text; the preview limit applies to the finished text.
 */
const MAX_SOURCE_LENGTH = 8192
const MAX_PREVIEW_LENGTH = 1024

/** Raw HTML of the agent. "PE<20 且 ROE>15%" is none. */
const HtmlTag = /<\/?[a-z][\w-]*(?:\s+[a-z][\w:-]*\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'<>]+))*\s*\/?>/gi

export function plainPreviewText(text: string): string {
  // The order matters. Scripts go first, with their content, as removing tags alone would leave
  // the code as text. Images go before links, or the link pattern would leave their "!" behind.
  // Brackets are unescaped last because the link pattern needs the backslashes: "[a\]b](u)"
  // becomes "a\]b", then "a]b".
  const markdown = text
    .slice(0, MAX_SOURCE_LENGTH)
    .replace(/<script\b[^>]*>[\s\S]*?<\/script\s*>/gi, '')
    .replace(/!\[([^\]]*)\]\([^()]*(?:\([^()]*\)[^()]*)*\)/g, '$1')
    .replace(/\[((?:\\.|[^\\[\]])*)\]\([^()]*(?:\([^()]*\)[^()]*)*\)/g, '$1')
    .replace(HtmlTag, '')
    .replace(/\\([\\[\]])/g, '$1')
  return markdownToPlainText(markdown).replace(/\s+/g, ' ').trim().slice(0, MAX_PREVIEW_LENGTH)
}

function missingAnswerText(run: RunRecord | undefined): string {
  const blocks = recordsIn(run?.timeline)
  const pictures = blocks.filter(
    ({ kind, name, image }) => kind === 'image' && name !== 'read' && typeof image?.image_id === 'string',
  )

  // The first match wins. A suspended run that waits for a choice asks for that choice, and a
  // completed run with two pictures reports the pictures, not the missing text.
  if (run?.inherited_partial) return '只读继承上下文，暂无完整答复'
  if (run?.status === 'failed') return '本轮已停止，暂无最终答复'
  if (run?.status === 'cancelled') return '本轮已取消，暂无最终答复'
  if (blocks.some(isWaitingForUser)) return '等待你的选择，尚无最终答复'
  if (run?.status === 'suspended') return '本轮已挂起，尚无最终答复'
  if (pictures.length > 0) return `图片预览 · ${pictures.length} 张`
  if (run?.status === 'completed') return '本轮已完成，未提供最终正文'
  // Any status not handled above counts as still running.
  return !run || run.status === 'unknown' ? '暂无历史回复' : '正在执行，尚无最终答复'
}

function answerLabelOf(turn: TurnView, run: RunRecord | undefined): string {
  if (run?.inherited_partial) return '继承上下文'
  // A summary text on the run is not enough: one of the turn's messages must also be the summary
  // answer.
  if (
    run?.final_summary?.text &&
    turn.entries.some(entry => entry.kind === 'message' && isSummaryAnswer(entry.message))
  ) {
    return run.final_summary.source === 'model' ? '最终答复（模型整理）' : '最终答复（系统整理）'
  }
  return run?.message_boundaries ? '最终回答' : '历史回复'
}

export function turnPreview(turn: TurnView): TurnPreview {
  const run = lastRunOf(turn)
  const asked = turn.messages.filter(message => message.role === 'user').map(message => message.content)
  // Partial text of an inherited run is withheld, so the card states the reason instead. The
  // fallback depends on the cleaned text, so an answer made only of markup counts as missing too.
  const answer = run?.inherited_partial ? '' : plainPreviewText(turn.answerContent)
  return {
    question: plainPreviewText(asked.join('\n')) || '暂无问题正文',
    answerLabel: answerLabelOf(turn, run),
    answer: answer || missingAnswerText(run),
    isFallback: !answer,
  }
}
