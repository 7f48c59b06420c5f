/*
 * Decides from the available width whether a document shows two panes side by side or one, and
 * which. Each half remembers its own last pane, while a separate active pane serves the narrow
 * layout. Showing a pane updates both records, so a change of width in either direction finds a
 * fitting pane.
 */
import { computed, reactive, ref } from 'vue'
import type { Context } from '../core/context'
import { SPLIT_MIN_WIDTH } from './splitWidths'

/** On each side of a view inside the chat's workbench. */
const EMBEDDED_INSET = 6

export type Pane = 'code' | 'versions' | 'results' | 'tuning'
export type Panes = ReturnType<typeof usePanes>

const isLeft = (pane: Pane) => pane === 'code' || pane === 'versions'

/** Which of a document's four panes are on screen: one of each half side by side, or a single one. */
export function usePanes({ props, width, isShown }: Context) {
  const activePane = ref<Pane>('code')
  const leftPane = ref<Pane>('code')
  const rightPane = ref<Pane>('results')

  // An embedded view loses 12 px: 971 px leaves 959, one short of a split.
  const areaWidth = computed(() => Math.max(0, width() - (props.embedded ? 2 * EMBEDDED_INSET : 0)))
  const isSplit = computed(() => areaWidth.value >= SPLIT_MIN_WIDTH)
  const isLeftShown = computed(() => isSplit.value || isLeft(activePane.value))
  const isRightShown = computed(() => isSplit.value || !isLeft(activePane.value))

  function visibilityOf(pane: Pane) {
    // When split, a pane competes only with the other pane of its half; otherwise with all four.
    // After showing 'tuning', 'code' stays visible in a split but not in a single pane.
    const half = isLeft(pane) ? leftPane : rightPane
    return computed(() => isShown() && (isSplit.value ? half : activePane).value === pane)
  }

  function show(pane: Pane) {
    activePane.value = pane
    if (isLeft(pane)) leftPane.value = pane
    else rightPane.value = pane
  }

  function reset() {
    // The order matters: the first call sets the right half, the second the left half and the
    // active pane. Reversed, a narrow view would start on the results.
    show('results')
    show('code')
  }

  return reactive({
    activePane,
    leftPane,
    rightPane,
    areaWidth,
    isSplit,
    isLeftShown,
    isRightShown,
    isCodeVisible: visibilityOf('code'),
    areVersionsVisible: visibilityOf('versions'),
    areResultsVisible: visibilityOf('results'),
    isTuningVisible: visibilityOf('tuning'),
    show,
    reset,
  })
}
