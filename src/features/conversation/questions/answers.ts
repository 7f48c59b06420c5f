import type { UserInputAnswer, UserInputQuestion } from '@/services/api/records/sessions'
import { cutText } from '@/utils/text'

export const MAX_CUSTOM_TEXT = 8000
const RECOMMENDED_ENDING = /(?:\((?:推荐|recommended)\)|（推[荐薦]）)$/i

/** What the user has given for one question so far. */
export interface WorkingAnswer {
  /** In the order chosen. */
  optionIds: string[]
  customText: string
  skipped: boolean
}

export const NoAnswer: WorkingAnswer = { optionIds: [], customText: '', skipped: false }
export const SkippedAnswer: WorkingAnswer = { ...NoAnswer, skipped: true }

export function isSettled({ optionIds, customText, skipped }: WorkingAnswer): boolean {
  return skipped || optionIds.length > 0 || customText.trim() !== ''
}

export function withOption(question: UserInputQuestion, answer: WorkingAnswer, optionId: string): WorkingAnswer {
  if (!question.multi_select) return { ...NoAnswer, optionIds: [optionId] }
  const others = answer.optionIds.filter(id => id !== optionId)
  const optionIds = others.length < answer.optionIds.length ? others : [...others, optionId]
  return { ...answer, optionIds, skipped: false }
}

export function withCustomText(question: UserInputQuestion, answer: WorkingAnswer, text: string): WorkingAnswer {
  const optionIds = question.multi_select ? answer.optionIds : []
  return { optionIds, customText: cutText(text, MAX_CUSTOM_TEXT), skipped: false }
}

export function answerToSend({ optionIds, customText, skipped }: WorkingAnswer): UserInputAnswer {
  if (skipped) return { selected_option_ids: [], custom_text: null, skipped: true }
  return { selected_option_ids: [...optionIds], custom_text: customText.trim() || null }
}

export function parseRecommendedLabel(label: string): { text: string; isRecommended: boolean } {
  const isRecommended = RECOMMENDED_ENDING.test(label)
  return { text: isRecommended ? label.replace(RECOMMENDED_ENDING, '').trimEnd() : label, isRecommended }
}

/** A saved answer in one line. */
export function answerSummary(question: UserInputQuestion, answer: UserInputAnswer | undefined): string {
  const chosen = (answer?.selected_option_ids ?? []).flatMap(id => question.options.filter(option => option.id === id))
  const parts = chosen.map(option => parseRecommendedLabel(option.label).text)
  if (answer?.custom_text) parts.push(`其他：${answer.custom_text}`)
  if (answer?.skipped) parts.push('已跳过')
  return `${question.header} · ${parts.join('、') || '未选择'}`
}
