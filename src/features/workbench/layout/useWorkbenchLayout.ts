import { computed, onScopeDispose, reactive, watch, type ComputedRef } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { readStorage, writeStorage } from '@/platform/storage'
import { WORKBENCH_LAYOUT_PREFIX } from '@/stores/userStorage'
import { layoutRecordFrom } from './layoutRecord'
import {
  clampNavigatorWidth,
  distributePaneHeights,
  resizePaneWeights,
  type PerPane,
  type WorkbenchPaneId,
} from './paneSizes'

export type { WorkbenchPaneId }

const SAVE_DELAY_MS = 150

interface WorkbenchLayout {
  /** The navigation column's width within what is available now. */
  width: ComputedRef<number>
  heights: ComputedRef<PerPane<number>>
  collapsed: Readonly<PerPane<boolean>>
  resizeWidth(width: number): void
  /** Moves the boundary between two neighbouring panes so that `first` gets `height`. */
  resizePair(first: WorkbenchPaneId, second: WorkbenchPaneId, height: number): void
  toggle(pane: WorkbenchPaneId, collapsed: boolean): void
  /** Writes the layout now instead of after the usual delay. */
  save(): void
}

/** The workbench's navigation column, remembered for each scope. The empty scope is neither read nor stored. */
export function useWorkbenchLayout(
  scope: () => string,
  size: () => { width: number; height: number },
): WorkbenchLayout {
  const record = reactive(layoutRecordFrom(null))
  let storageKey = ''
  const saving = useDelay(save, SAVE_DELAY_MS)

  const width = computed(() => clampNavigatorWidth(record.width, size().width))
  const heights = computed(() => distributePaneHeights(size().height, record.weights, record.collapsed))

  function save() {
    saving.cancel()
    // Signing out empties the scope and removes the records: a last save would bring one back.
    if (!storageKey || !scope()) return
    writeStorage(storageKey, {
      width: record.width,
      weights: { ...record.weights },
      collapsed: { ...record.collapsed },
    })
  }

  function enterScope(name: string) {
    save()
    storageKey = name && WORKBENCH_LAYOUT_PREFIX + name
    const loaded = layoutRecordFrom(storageKey ? readStorage(storageKey) : null)
    record.width = loaded.width
    record.weights = loaded.weights
    // Callers hold on to this object.
    Object.assign(record.collapsed, loaded.collapsed)
  }

  watch(scope, enterScope, { immediate: true })
  watch(record, saving.restart)
  onScopeDispose(save)

  return {
    width,
    heights,
    collapsed: record.collapsed,
    resizeWidth(wanted) {
      record.width = clampNavigatorWidth(wanted, size().width)
    },
    resizePair(first, second, height) {
      record.weights = resizePaneWeights(record.weights, heights.value, first, second, height)
    },
    toggle(pane, collapsed) {
      record.collapsed[pane] = collapsed
    },
    save,
  }
}
