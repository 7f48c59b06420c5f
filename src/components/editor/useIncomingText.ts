import { computed, ref, watch } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import type { CodeEditorProps } from './editorProps'
import { asShown } from './text/shownText'
import type { EditorText } from './useEditorText'

const PACES = { live: { characters: 2, periodMs: 90 }, replay: { characters: 12, periodMs: 60 } }
/** Each step shows this share of what is waiting, so that a long backlog is no slower than a short one. */
const BACKLOG_STEPS = 20
const FOLLOW_PERIOD_MS = 300
const REVEAL_FOLLOW_GAP_MS = 180

interface View {
  /** Back to the beginning of the text. */
  startOver(): void
  /** This text is about to replace the one on screen. */
  keepPlace(text: string): void
  followEnd(): void
}

/** Runs `step` at intervals for as long as `periodMs` gives one. */
function repeat(step: () => void, periodMs: () => number | false): void {
  watch(periodMs, (period, _, onCleanup) => {
    if (!period) return
    const timer = setInterval(step, period)
    onCleanup(() => clearInterval(timer))
  })
}

/** Puts the parent's text on screen: at once, or step by step while it streams in. */
export function useIncomingText(props: CodeEditorProps, { text, isEcho, load }: EditorText, view: View): void {
  const isVisible = usePageVisible()
  const target = ref(asShown(props.modelValue))
  let lastFollowMs = 0

  const pace = computed(() => (props.replay ? PACES.replay : PACES.live))
  const isStreaming = computed(() => Boolean(props.streaming) && isVisible.value)
  const hasBacklog = computed(() => isStreaming.value && text.value !== target.value)

  function revealStep(): void {
    const isExtension = target.value.startsWith(text.value)
    const waiting = target.value.length - text.value.length
    const end = text.value.length + Math.max(pace.value.characters, Math.ceil(waiting / BACKLOG_STEPS))
    const splitsCharacter = /[\uDC00-\uDFFF]/.test(target.value.charAt(end))
    load(isExtension ? target.value.slice(0, splitsCharacter ? end + 1 : end) : target.value)

    if (hasBacklog.value && Date.now() - lastFollowMs < REVEAL_FOLLOW_GAP_MS) return
    lastFollowMs = Date.now()
    view.followEnd()
  }

  function showTarget(): void {
    load(target.value)
    view.startOver()
  }

  function replaceText(): void {
    view.keepPlace(target.value)
    load(target.value)
  }

  function takeValue(value: string): void {
    if (isEcho(value)) target.value = text.value
    else if (!props.streaming || value !== '' || text.value === '') {
      target.value = asShown(value)
      if (!props.streaming) replaceText()
      else if (isStreaming.value) revealStep()
    }
  }

  watch([() => props.modelValue, () => props.streaming], ([value, streaming], [earlierValue, wasStreaming]) => {
    if (value !== earlierValue) takeValue(value)
    else if (wasStreaming && !streaming) showTarget()
  })

  watch(isStreaming, streams => streams && revealStep())

  repeat(revealStep, () => hasBacklog.value && pace.value.periodMs)
  repeat(view.followEnd, () => isStreaming.value && Boolean(props.followLatestLine) && FOLLOW_PERIOD_MS)
}
