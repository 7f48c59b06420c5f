import { watch } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { readInputCaret } from '../../references/inputCaret'
import { restingFieldState, type FieldState } from './fieldContract'

const BLUR_DELAY_MS = 160

/** Caret, focus and composition of a message field. `report` hears each change once. */
export function useFieldState(modelValue: () => string, report: (state: FieldState) => void) {
  let state = restingFieldState(modelValue())
  const blurring = useDelay(markResting, BLUR_DELAY_MS)

  function update(change: Partial<FieldState>) {
    const keys = Object.keys(change) as (keyof FieldState)[]
    if (keys.every(key => change[key] === state[key])) return
    state = { ...state, ...change }
    report(state)
  }

  function readCaret(event: unknown, text: string) {
    update(readInputCaret(event, text, state.caret))
  }

  function markFocused() {
    blurring.cancel()
    update({ focused: true })
  }

  function markResting() {
    blurring.cancel()
    update({ focused: false, composing: false })
  }

  watch(modelValue, text => update({ caret: state.focused ? Math.min(state.caret, text.length) : text.length }))

  return {
    isComposing: () => state.composing,
    update,
    readCaret,
    markFocused,
    markBlurred: blurring.restart,
    markResting,
  }
}
