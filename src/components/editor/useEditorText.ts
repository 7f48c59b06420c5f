import { computed, ref, shallowRef } from 'vue'
import type { CodeEditorProps } from './editorProps'
import { lastLineOf, placeBlocks, splitIntoBlocks, type Block } from './text/blocks'
import { EMPTY_HISTORY, recordEdit, stepThrough } from './text/history'
import { asShown, withEdits } from './text/shownText'

/** The text on screen, the user's changes to it, and their history. */
export function useEditorText(props: CodeEditorProps, report: (text: string) => void) {
  const text = ref(props.streaming ? '' : asShown(props.modelValue))
  const history = shallowRef(EMPTY_HISTORY)
  let lastReported: string | null = null
  let lastBlocks: Block[] = []

  const blocks = computed(() => placeBlocks((lastBlocks = splitIntoBlocks(text.value, lastBlocks))))
  const lineCount = computed(() => lastLineOf(blocks.value[blocks.value.length - 1]))
  const isEditable = computed(() => !props.readonly && !props.disabled)
  const canUndo = computed(() => history.value.undo.length > 0)
  const canRedo = computed(() => history.value.redo.length > 0)

  /** What the parent holds, or will hold once it has taken the last edit. */
  const currentValue = () => lastReported ?? props.modelValue

  function write(value: string, shown: string): void {
    text.value = shown
    lastReported = value
    report(value)
  }

  function edit(newText: string, isOwnStep: boolean): void {
    if (newText === text.value) return
    const value = currentValue()
    if (props.searchable) history.value = recordEdit(history.value, value, Date.now(), isOwnStep)
    write(withEdits(value, newText), newText)
  }

  /** Also taken while disabled: a phone tells of the last keystrokes late, and they must not be lost. */
  function takeTyped(typed: string): void {
    if (!props.readonly) edit(asShown(typed), false)
  }

  function replaceText(newText: string): void {
    if (isEditable.value) edit(newText, true)
  }

  function travel(direction: 'undo' | 'redo'): void {
    const step = isEditable.value && stepThrough(history.value, direction, currentValue())
    if (!step) return
    history.value = step.history
    write(step.text, asShown(step.text))
  }

  function isEcho(value: string): boolean {
    return value === lastReported
  }

  /** Shows a text that did not come from the user. No undo leads from it back to the one before. */
  function load(newText: string): void {
    text.value = newText
    history.value = EMPTY_HISTORY
    lastReported = null
  }

  return { text, blocks, lineCount, isEditable, canUndo, canRedo, takeTyped, replaceText, travel, isEcho, load }
}

export type EditorText = ReturnType<typeof useEditorText>
