import { ref, watch } from 'vue'
import { useHandedText } from '@/components/controls/useHandedText'
import { useDelay } from '@/components/timing/useDelay'
import { wordsBefore } from './fieldContract'

/** Longer than between two keys. The mini-program doesn't tell of an input method, so a pause has to do. */
const PAUSE_MS = 1000
/** A field may go on from its old text for so long after it was handed another. */
const WRITE_LAG_MS = 300

/**
 * `useHandedText` for a field whose text may lose its first words while the user types on, as they have been sent.
 * The field keeps them until the typing pauses: a write would break off an input method and overtake the last keys.
 */
export function useTypedText(modelValue: () => string, report: (text: string) => void) {
  /** What stands in the field in front of the text. */
  const sentWords = ref('')
  let removed = { words: '', at: 0 }
  let isComposing = false
  let isTyping = false
  const pause = useDelay(() => isComposing || showText(), PAUSE_MS)

  const { handedText, heldText, takeInput, takeBlur, takeConfirm } = useHandedText(
    () => sentWords.value + modelValue(),
    takeText,
  )

  function remove(words: string): void {
    removed = { words, at: Date.now() }
    sentWords.value = ''
  }

  function showText(): void {
    isTyping = false
    if (sentWords.value) remove(sentWords.value)
  }

  function takeText(held: string): void {
    const { words, at } = removed
    if (!sentWords.value && Date.now() - at < WRITE_LAG_MS && held.length > words.length && held.startsWith(words)) {
      // Typed before the field took the shorter text, which is handed over again with this key.
      removed.at = Date.now()
      isTyping = isComposing
      return report(held.slice(words.length))
    }
    // The field has taken the shorter text: what begins with the same letters now is new.
    removed.at = 0
    if (!held.startsWith(sentWords.value)) sentWords.value = ''
    report(held.slice(sentWords.value.length))
  }

  function noteTyping(): void {
    isTyping = true
    pause.restart()
  }

  watch(
    modelValue,
    text => {
      const held = heldText()
      if (held === sentWords.value + text) return
      const words = text ? wordsBefore(text, held) : held
      if (text && isTyping) sentWords.value = words
      else remove(words)
    },
    { flush: 'sync' },
  )

  // A text that is handed over breaks off a composition, and nothing else tells that.
  watch(handedText, () => (isComposing = false))

  return {
    handedText,
    typedText: () => heldText().slice(sentWords.value.length),
    takeInput(event: unknown) {
      noteTyping()
      takeInput(event)
    },
    takeBlur,
    takeConfirm,
    takeComposing(composing: boolean) {
      isComposing = composing
      noteTyping()
    },
    showText,
  }
}
