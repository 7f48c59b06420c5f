import { isCount, objectOrEmpty, type UnknownRecord } from '@/utils/values'

interface InputCaret {
  caret: number
  selectionEmpty: boolean
}

function selectionIn({ selectionStart, selectionEnd }: UnknownRecord): InputCaret | undefined {
  if (!isCount(selectionStart) || !isCount(selectionEnd)) return undefined
  return { caret: selectionStart, selectionEmpty: selectionStart === selectionEnd }
}

function caretAt(position: unknown): InputCaret | undefined {
  return isCount(position) ? { caret: position, selectionEmpty: true } : undefined
}

/** Where the caret is after an event of a text input. Each platform tells it in another way, and some events not at all. */
export function readInputCaret(event: unknown, text: string, lastCaret?: number): InputCaret {
  const { detail, target } = objectOrEmpty(event)
  const reported = objectOrEmpty(detail)
  const found =
    selectionIn(reported) ?? caretAt(reported.cursor) ?? selectionIn(objectOrEmpty(target)) ?? caretAt(lastCaret)
  return { caret: Math.min(found?.caret ?? 0, text.length), selectionEmpty: found?.selectionEmpty ?? true }
}
