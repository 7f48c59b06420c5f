/*
 * Tracks caret, focus and composition for one field and reports a new state object when a value
 * differs. Events and changes of the model text all go through `update`, which drops changes that
 * bring nothing new. Blur is reported late, so a focus that returns in time cancels it.
 */
import { onBeforeUnmount, watch } from 'vue'
import { readInputCaret } from '../references/inputCaret'
import { restingFieldState, type FieldState } from './fieldContract'

const BLUR_DELAY_MS = 160

/** Caret, focus and composition of a message field. `report` hears each change once. */
export function useFieldState(modelValue: () => string, report: (state: FieldState) => void) {
  let state = restingFieldState(modelValue())
  let blurTimer: ReturnType<typeof setTimeout> | undefined

  function update(change: Partial<FieldState>) {
    const keys = Object.keys(change) as (keyof FieldState)[]
    if (keys.every(key => change[key] === state[key])) return
    // Replaced rather than mutated, so a shallow ref that receives it notices the change.
    state = { ...state, ...change }
    report(state)
  }

  function readCaret(event: unknown, text: string) {
    update(readInputCaret(event, text, state.caret))
  }

  function markFocused() {
    clearTimeout(blurTimer)
    update({ focused: true })
  }

  // Takes effect at once and ends composition too, as a field without focus gets no more
  // composition events.
  function markResting() {
    clearTimeout(blurTimer)
    update({ focused: false, composing: false })
  }

  function markBlurred() {
    clearTimeout(blurTimer)
    blurTimer = setTimeout(markResting, BLUR_DELAY_MS)
  }

  // A focused caret stays put but within the text: at 8 in a text cut to 5 it becomes 5. Without
  // focus it moves to the end.
  watch(modelValue, text => update({ caret: state.focused ? Math.min(state.caret, text.length) : text.length }))
  onBeforeUnmount(() => clearTimeout(blurTimer))

  return { isComposing: () => state.composing, update, readCaret, markFocused, markBlurred, markResting }
}
