import { onBeforeUnmount, ref, watch } from 'vue'
import { prefersReducedMotion } from '@/platform/appearance'
import { startsWithText } from './streamParser'

interface RevealedText {
  content: string
  revealInterval: number
  animateAppend: boolean
}

const MS_PER_CHARACTER = 6
const MIN_STEP = 2

/** Follows the content: text that was appended step by step, any other change at once. */
export function useRevealedText(text: RevealedText) {
  const shown = ref(text.content)
  let timer: ReturnType<typeof setTimeout> | undefined

  function step() {
    const length = shown.value.length + Math.max(MIN_STEP, Math.round(text.revealInterval / MS_PER_CHARACTER))
    const wouldCutEmoji = (text.content.codePointAt(length - 1) ?? 0) > 0xffff
    shown.value = text.content.slice(0, wouldCutEmoji ? length + 1 : length)
    if (shown.value.length < text.content.length) timer = setTimeout(step, text.revealInterval)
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
