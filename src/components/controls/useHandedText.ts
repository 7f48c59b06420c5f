import { nextTick, ref, watch } from 'vue'

/** The native app holds input events back for up to 100 ms. */
export const INPUT_LAG_MS = 120

/**
 * Keeps a field of the mini-program or the native app and its owner's value in step. While `isHeldBack`, the owner's
 * value is not shown: the next `showModelValue` brings it.
 */
export function useHandedText(modelValue: () => string, report: (text: string) => void, isHeldBack = () => false) {
  /** What the platform's field holds, as far as it has told us. */
  let heldText = modelValue()
  /**
   * What we last handed to it. Keystrokes are not echoed: the echo arrives late, and would undo what was typed since
   * or break off an input method.
   */
  const handedText = ref(heldText)
  let lastConfirmed: { text: string; at: number } | null = null

  function handOver() {
    handedText.value = heldText
  }

  async function showModelValue() {
    if (isHeldBack() || modelValue() === heldText) return
    if (modelValue() === handedText.value) {
      // Handing over the same text again would not count as a change.
      handOver()
      await nextTick()
    }
    heldText = modelValue()
    handOver()
  }

  function textOf(event: unknown): string {
    return (event as { detail?: { value?: string } }).detail?.value ?? heldText
  }

  /** Input events lag on the native app, so blur and confirm pass their text through here as well. */
  function takeText(event: unknown) {
    const text = textOf(event)
    if (text === heldText) return
    heldText = text
    report(text)
    void nextTick(showModelValue)
  }

  function takeInput(event: unknown) {
    // The last keystroke may be told after the confirm, and would refill a field that its owner has just emptied.
    const isLate = lastConfirmed?.text === textOf(event) && Date.now() - lastConfirmed.at < INPUT_LAG_MS
    if (!isLate) takeText(event)
  }

  function takeBlur(event: unknown) {
    // After a write-back that has not reached the field yet, its text is the stale one.
    if (handedText.value !== heldText) takeText(event)
  }

  /** Answers the confirmed text. */
  function takeConfirm(event: unknown): string {
    takeText(event)
    lastConfirmed = { text: heldText, at: Date.now() }
    return heldText
  }

  watch(modelValue, showModelValue)

  return { handedText, heldText: () => heldText, handOver, showModelValue, takeInput, takeBlur, takeConfirm }
}
