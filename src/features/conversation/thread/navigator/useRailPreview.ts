import { readonly, ref } from 'vue'
import { useDelay } from '@/components/timing/useDelay'

/** Long enough for the pointer to cross from the rail to the card. */
const CLOSE_DELAY_MS = 150
const LONG_PRESS_GUARD_MS = 700

/** Which turn the navigator previews. */
export function useRailPreview() {
  const previewedId = ref<string>()
  const { restart: closeSoon, cancel: keepOpen } = useDelay(close, CLOSE_DELAY_MS)
  let longPress: { turnId: string; until: number } | undefined

  function open(turnId: string): void {
    keepOpen()
    previewedId.value = turnId
  }

  function close(): void {
    keepOpen()
    previewedId.value = undefined
    longPress = undefined
  }

  function openByLongPress(turnId: string): void {
    open(turnId)
    longPress = { turnId, until: Date.now() + LONG_PRESS_GUARD_MS }
  }

  /** Lifting the finger from a long press counts as a tap on some platforms; that one only keeps the preview. */
  function endsLongPress(turnId: string): boolean {
    const isEnd = longPress?.turnId === turnId && Date.now() <= longPress.until
    longPress = undefined
    return isEnd
  }

  return { previewedId: readonly(previewedId), open, close, closeSoon, keepOpen, openByLongPress, endsLongPress }
}
