import { nextTick, ref, watch } from 'vue'
import { isAppPlatform } from '@/platform/probes'

/** The native app holds input events back for up to 100 ms. */
export const INPUT_LAG_MS = 120

/** When the user did it, on the clock of the platform's events. */
const timeOf = (event: unknown) => (event as { timeStamp?: number }).timeStamp ?? NaN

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
  /** By a confirm or a blur, which are told at once. */
  let lastTold: { text: string; at: number; madeAt: number } | null = null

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

  function noteTold(event: unknown) {
    lastTold = { text: textOf(event), at: Date.now(), madeAt: timeOf(event) }
  }

  /** The last keystroke may be told after the confirm, and would refill a field that its owner has just emptied. */
  function isLate(event: unknown): boolean {
    if (lastTold?.text !== textOf(event)) return false
    // A busy phone tells of it later still.
    return Date.now() - lastTold.at < INPUT_LAG_MS || (isAppPlatform() && timeOf(event) < lastTold.madeAt)
  }

  function takeInput(event: unknown) {
    if (!isLate(event)) return takeText(event)
    // With its last key the field has dropped what it was handed a moment ago.
    heldText = textOf(event)
    void nextTick(showModelValue)
  }

  function takeBlur(event: unknown) {
    // After a write-back that has not reached the field yet, its text is the stale one.
    if (handedText.value === heldText) return
    noteTold(event)
    takeText(event)
  }

  /** Answers the confirmed text. */
  function takeConfirm(event: unknown): string {
    takeText(event)
    noteTold(event)
    return heldText
  }

  watch(modelValue, showModelValue)

  return { handedText, handOver, showModelValue, takeInput, takeBlur, takeConfirm }
}
