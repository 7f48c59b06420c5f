import { ref, watch } from 'vue'
import { useHandedText } from '@/components/controls/useHandedText'
import { useDelay } from '@/components/timing/useDelay'
import { ignore } from '@/utils/attempt'
import { wordsBefore } from './fieldContract'

/** Longer than between two keys. The mini-program doesn't tell of an input method, so a pause has to do. */
const PAUSE_MS = 1000
/** A field may go on from its old text for so long after it was handed another. */
const WRITE_LAG_MS = 300
/** On a busy phone for longer. Then only words that nobody enters anew so soon are taken for the old ones. */
const BUSY_WRITE_LAG_MS = 1500
const MANY_CHARACTERS = 5

/**
 * `useHandedText` for a field whose text may lose its first words while the user types on, as they have been sent.
 * The field keeps them until the typing pauses: a write would break off an input method and overtake the last keys.
 */
export function useTypedText(
  modelValue: () => string,
  report: (text: string) => void,
  /** Shows the text without the sent words, before it is handed over, which moves the caret to its end. */
  showInPlace: (text: string) => unknown = ignore,
) {
  /** What stands in the field in front of the text. */
  const sentWords = ref('')
  let isComposing = false
  let isTyping = false
  /** Pressed twice, Enter tells the sent words again. Nobody has typed them anew by then. */
  let isConfirming = false
  const pause = useDelay(() => isComposing || showText(), PAUSE_MS)

  const { handedText, heldText, takeInput, takeBlur, takeConfirm } = useHandedText(
    () => sentWords.value + modelValue(),
    takeText,
  )
  /** What may stand in the field: the text that it told last, then those that it was handed since, the latest last. */
  let fieldTexts = [heldText()]
  let handedAt = 0

  function showText(): void {
    isTyping = false
    if (sentWords.value) showInPlace(modelValue())
    sentWords.value = ''
  }

  const isFieldSettled = (lag = WRITE_LAG_MS) => Date.now() - handedAt > lag

  /** The latest text with the keys that were typed before the field took it. Where that is unclear, what it told. */
  function withLatest(told: string): string {
    const latest = fieldTexts[fieldTexts.length - 1]
    if (isFieldSettled(BUSY_WRITE_LAG_MS) || latest.startsWith(told)) return told

    const typedOn = Math.max(...fieldTexts.map(text => (text !== told && told.startsWith(text) ? text.length : -1)))
    if (latest && typedOn === latest.length) return told

    // The field still begins with the words that were taken away.
    const words = latest ? wordsBefore(latest, fieldTexts[0]) : fieldTexts[0]
    const isStale = words && told.startsWith(words) && (latest || told !== words || isConfirming)
    if (isStale && (!isFieldSettled() || words.length >= MANY_CHARACTERS)) return told.slice(words.length)
    if (isFieldSettled()) return told

    // Or it went on from a text between the two.
    const isShortened = fieldTexts.some(text => text.startsWith(told))
    return isShortened || typedOn < 0 ? told : latest + told.slice(typedOn)
  }

  function takeText(told: string): void {
    const text = withLatest(told)
    fieldTexts = text === told ? [told] : [told, ...fieldTexts]
    if (text !== told) {
      // The text is handed over again with this key.
      isTyping = isComposing
      // The field was still on its way to the last one, however long ago it was handed that.
      handedAt = Date.now()
    }
    if (!text.startsWith(sentWords.value)) sentWords.value = ''
    report(text.slice(sentWords.value.length))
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
      sentWords.value = wordsBefore(text, held)
      if (!isTyping) showText()
    },
    { flush: 'sync' },
  )

  // A text that is handed over breaks off a composition, and nothing else tells that.
  watch(handedText, () => (isComposing = false))

  watch(
    handedText,
    text => {
      fieldTexts = [...(isFieldSettled() ? fieldTexts.slice(-1) : fieldTexts), text]
      handedAt = Date.now()
    },
    { flush: 'sync' },
  )

  return {
    handedText,
    typedText: () => heldText().slice(sentWords.value.length),
    takeInput(event: unknown) {
      noteTyping()
      takeInput(event)
    },
    takeBlur,
    takeConfirm(event: unknown) {
      isConfirming = true
      takeConfirm(event)
      isConfirming = false
    },
    takeComposing(composing: boolean) {
      isComposing = composing
      noteTyping()
    },
    showText,
  }
}
