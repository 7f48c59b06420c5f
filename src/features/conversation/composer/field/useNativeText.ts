import { nextTick, ref, watch } from 'vue'
import { changeNativeText } from '@/platform/input/caret'
import { withChange, type FieldText, type TextChange } from '@/platform/input/textChange'
import { ignore } from '@/utils/attempt'

/**
 * Keeps the native app's field and its owner's text in step. The field's view (fieldChanges.ts) makes our changes between
 * two keys, and tells with each text which was the last. Those that are still on their way to it are made here.
 */
export function useNativeText(modelValue: () => string, report: (text: string) => void, fieldId: string) {
  let heldText = modelValue()
  /** The text until the user enters the field. Before that, the view may not have the field yet. */
  const handedText = ref(heldText)
  let isEntered = false
  let lastId = 0
  let openChanges: TextChange[] = []

  function showModelValue(): void {
    const [before, after] = [heldText, modelValue()]
    if (before === after) return
    heldText = after
    if (!isEntered) return void (handedText.value = after)
    openChanges.push({ id: ++lastId, before, after })
    changeNativeText(fieldId, openChanges)
  }

  watch(modelValue, showModelValue, { flush: 'sync' })

  return {
    handedText,
    lastWrite: undefined,
    typedText: () => heldText,
    takeFocus: () => void (isEntered = true),
    takeInput(event: unknown) {
      const { value, lastChange } = (event as { detail: FieldText }).detail
      isEntered = true
      openChanges = openChanges.filter(({ id }) => id > lastChange)
      heldText = openChanges.reduce(withChange, value)
      if (heldText === modelValue()) return
      report(heldText)
      // The owner may keep another text.
      void nextTick(showModelValue)
    },
    // The view has told of every key before.
    takeBlur: ignore,
    takeConfirm: ignore,
    showText: ignore,
  }
}
