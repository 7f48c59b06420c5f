import { onBeforeUnmount, ref, watch } from 'vue'
import { prefersReducedMotion } from '@/platform/screen/appearance'
import { startsWithText } from './streamParser'

interface RevealedText {
  content: string
  animateAppend: boolean
}

const STEP_MS = 80
const STEP_CHARACTERS = 13

/** Follows the content: text that was appended step by step, any other change at once. */
export function useRevealedText(text: RevealedText) {
  const shown = ref(text.content)
  let timer: ReturnType<typeof setTimeout> | undefined

  function step() {
    const length = shown.value.length + STEP_CHARACTERS
    const wouldCutEmoji = (text.content.codePointAt(length - 1) ?? 0) > 0xffff
    shown.value = text.content.slice(0, wouldCutEmoji ? length + 1 : length)
    if (shown.value.length < text.content.length) timer = setTimeout(step, STEP_MS)
  }

  watch(
    () => text.content,
    content => {
      clearTimeout(timer)
      const isGradual = text.animateAppend && shown.value !== '' && startsWithText(content, shown.value)
      if (isGradual && !prefersReducedMotion()) step()
      else shown.value = content
    },
  )
  onBeforeUnmount(() => clearTimeout(timer))

  return shown
}
