/*
 * Splits an area between two halves and a divider, from one chosen left width or, without a
 * choice, from the middle. Moving changes the choice in memory and storing writes it under the
 * user's key, so a move has to come before its store. The shown widths are derived from the choice
 * and the present area.
 */
import { computed, reactive, ref, watch } from 'vue'
import type { ResizeKeyEvent } from '@/components/controls/resizeHandle'
import { readStorage, writeStorage } from '@/platform/storage'
import { splitWidthStorageKey } from '@/stores/userStorage'
import { ownValue } from '@/utils/values'
import { clampFactorSplitWidth, DIVIDER_WIDTH, factorSplitRange, LEFT_MIN_WIDTH } from './splitWidths'

const KEY_STEP = 20

/** The widths of a document's two halves. Each user's choice is stored. */
export function useFactorDetailSplit(options: { areaWidth(): number; userId(): string }) {
  const chosenWidth = ref<number | null>(null)

  const storageKey = computed(() => splitWidthStorageKey(options.userId()))
  const range = computed(() => factorSplitRange(options.areaWidth()))
  // Clamped on reading, so a narrow window leaves the choice itself alone: 900 shows as 506 at
  // 1000 px and as 900 again at 1600.
  const leftWidth = computed(() =>
    clampFactorSplitWidth(chosenWidth.value ?? options.areaWidth() / 2, options.areaWidth()),
  )
  // The left half never goes under 360, so a very small area would give a negative rest.
  const rightWidth = computed(() => Math.max(0, options.areaWidth() - leftWidth.value - DIVIDER_WIDTH))

  function move(width: number) {
    chosenWidth.value = clampFactorSplitWidth(width, options.areaWidth())
  }

  function store() {
    if (storageKey.value && chosenWidth.value !== null) writeStorage(storageKey.value, chosenWidth.value)
  }

  function keydown(event: ResizeKeyEvent) {
    // Named after the keys, so that the shorthand entries below match event.key.
    const { minimum: Home, maximum: End } = range.value
    const targets = { ArrowLeft: leftWidth.value - KEY_STEP, ArrowRight: leftWidth.value + KEY_STEP, Home, End }
    const width = ownValue(targets, event.key)
    // Other keys keep their default action.
    if (width === undefined) return
    event.preventDefault()
    move(width)
    store()
  }

  function reset() {
    move(options.areaWidth() / 2)
    store()
  }

  watch(
    storageKey,
    key => {
      // A missing entry becomes Number(null) = 0, which is under the minimum and so counts as no
      // choice. There is no upper check here because leftWidth clamps.
      const stored = key ? Number(readStorage(key)) : NaN
      chosenWidth.value = Number.isFinite(stored) && stored >= LEFT_MIN_WIDTH ? stored : null
    },
    { immediate: true },
  )

  return reactive({ range, leftWidth, rightWidth, move, store, keydown, reset })
}
