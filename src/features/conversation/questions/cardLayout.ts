/** A scroll view needs its height beforehand, so it is estimated from the texts. The styles keep to these figures. */
import type { UserInputQuestion } from '@/services/api/records/sessions'

export interface CardRoom {
  windowHeight: number
  width: number
  height?: number
}

const NARROW_MAX_WIDTH = 600
const MIN_TEXT_WIDTH = 80
const EMPTY_LIST_HEIGHT = 48
const MIN_LIST_HEIGHT = 40
const ERROR_HEIGHT = 40
export const MAX_FIELD_HEIGHT = 120

/** `chrome` is the height of all but the question and the options. */
const Narrow = { padding: 24, besideOption: 77, besideQuestion: 0, optionHeight: 48, chrome: 142 }
const Wide = { padding: 32, besideOption: 81, besideQuestion: 168, optionHeight: 52, chrome: 100 }

export function isNarrow(room: CardRoom): boolean {
  return room.width <= NARROW_MAX_WIDTH
}

export function maxQuestionHeight(room: CardRoom): number {
  return 0.2 * room.windowHeight
}

function lineCount(text: string, characterWidth: number, width: number): number {
  return Math.max(1, Math.ceil((Array.from(text).length * characterWidth) / Math.max(MIN_TEXT_WIDTH, width)))
}

export function optionListHeight({ question, options }: UserInputQuestion, room: CardRoom, hasError: boolean): number {
  const form = isNarrow(room) ? Narrow : Wide
  const cardHeight = Math.max(80, Math.min(0.7 * room.windowHeight, room.height ?? room.windowHeight - 32))
  const innerWidth = Math.max(MIN_TEXT_WIDTH, room.width - form.padding)
  const optionWidth = innerWidth - form.besideOption
  const questionLines = lineCount(question, 15, innerWidth - form.besideQuestion)
  const questionHeight = Math.min(maxQuestionHeight(room), 22 * questionLines)

  const optionsHeight = options.reduce((sum, { label, description }) => {
    const descriptionHeight = description ? 17 * lineCount(description, 12, optionWidth) + 3 : 0
    return sum + Math.max(form.optionHeight, 18 * lineCount(label, 13, optionWidth) + descriptionHeight + 16) + 4
  }, 0)
  const freeHeight = cardHeight - questionHeight - form.chrome - (hasError ? ERROR_HEIGHT : 0)
  return Math.max(MIN_LIST_HEIGHT, Math.min(optionsHeight || EMPTY_LIST_HEIGHT, freeHeight))
}

export function customFieldHeight(text: string): number {
  return Math.min(MAX_FIELD_HEIGHT, 24 + 20 * (text.split('\n').length - 1))
}
