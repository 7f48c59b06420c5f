import { onBeforeUnmount, toRaw, watch } from 'vue'
import { onNextFrame } from '@/platform/screen/frame'
import type { ChartOption } from '../chartOption'
import { useFontScale } from '../theme/useFontScale'
import { adaptOption } from './adaptOption'
import { optionChanges } from './optionChanges'
import type { TooltipOverlay } from './tooltipOverlay'

/**
 * Collects the changes of a host's option and calls `onChange` at most once a frame. Only an option that is taken
 * gets adapted, so those that were overtaken, or came while the chart was hidden, cost nothing.
 */
export function useOptionFeed(
  props: { option: ChartOption; resetKey?: unknown; changesOnly?: boolean },
  overlay: TooltipOverlay,
  onChange: () => void,
) {
  const fontScale = useFontScale()
  let taken: { option: ChartOption; fontScale: number } | null = null
  let cancelFrame: (() => void) | undefined

  /** What the chart has not been given yet. */
  function take(): { option: ChartOption; replaces: boolean } | null {
    const option = toRaw(props.option)
    if (taken?.option === option && taken.fontScale === fontScale.value) return null
    const replaces = !taken || props.resetKey == null
    const held = props.changesOnly && !replaces && taken?.fontScale === fontScale.value ? taken.option : null
    taken = { option, fontScale: fontScale.value }
    return { option: adaptOption(held ? optionChanges(held, option) : option, fontScale.value, overlay), replaces }
  }

  /** The next option replaces whatever the chart holds. */
  function startOver() {
    taken = null
  }

  watch([() => props.option, () => props.resetKey, fontScale], ([, key], [, previousKey]) => {
    if (key !== previousKey) startOver()
    cancelFrame ??= onNextFrame(() => {
      cancelFrame = undefined
      onChange()
    })
  })
  onBeforeUnmount(() => cancelFrame?.())

  return { take, startOver }
}
