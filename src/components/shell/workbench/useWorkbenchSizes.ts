/*
 * Derives the widths, pane heights and dividers of the workbench from the frame, from the mode
 * that `useWorkbench` reports and from a layout kept per user and conversation. Sizes measured by
 * the file panel come in through `noteFilesLayout`, bound what `useWorkbenchLayout` works with,
 * and flow back out as computed values. Tabbed mode and the split navigator keep separate collapse
 * states, and the stack dividers exist only in the split one.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import type { PanelSize } from '@/features/workbench/contracts'
import { useWorkbenchLayout, type WorkbenchPaneId } from '@/features/workbench/layout/useWorkbenchLayout'
import type { NextStore } from '@/stores/next'
import type { Frame } from '../useFrame'
import { chatWidthBeside, documentWidthBeside, navigatorDividerRange, stackDividerRange } from '../widths'
import type { Workbench } from './useWorkbench'

/**
 * Stands in until the panel has reported a height, since 0 counts as not measured yet.
 */
const UNMEASURED_HEIGHT = 320

interface Needs {
  next: NextStore
  frame: Frame
  workbench: Workbench
}

/** The measures of the workbench, of the chat beside it, and of the panes inside it. */
export function useWorkbenchSizes({ next, frame, workbench }: Needs) {
  const navigatorCollapsed = ref(false)
  const tabbedCollapsed = ref({ files: false, factors: false, strategies: false })
  // Shallow, so only a new object triggers updates; writing `width` or `height` in place would go
  // unnoticed.
  const filesLayoutSize = shallowRef<PanelSize>({ width: 0, height: 0 })

  const workbenchWidth = computed(() => workbench.width)
  const chatWidth = computed(() =>
    workbench.isSplit ? chatWidthBeside(workbenchWidth.value, frame.sectionWidth) : frame.sectionWidth,
  )
  /** What the file panel is given, and what it measured. */
  const panelWidth = computed(() => (workbench.isChat ? workbenchWidth.value : frame.sectionWidth))
  const measuredWidth = computed(() => filesLayoutSize.value.width || workbenchWidth.value)

  // The key is falsy while there is no user, and a conversation without an id shares `new`: user
  // `u1` gets `u1:new`. The smaller width wins because a measurement can lag behind a shrinking
  // panel: 900 measured in a panel of 700 gives 700.
  const layout = useWorkbenchLayout(
    () => next.userId && `${next.userId}:${workbench.sessionId || 'new'}`,
    () => ({
      width: Math.min(measuredWidth.value, panelWidth.value),
      height: filesLayoutSize.value.height || UNMEASURED_HEIGHT,
    }),
  )

  const navigatorWidth = computed(() => (workbench.isTabbed ? workbenchWidth.value : layout.width.value))
  const documentWidth = computed(() => {
    if (!workbench.hasSplitNavigator) return panelWidth.value
    // A collapsed navigator goes in as null, while its width stays in the layout for when it opens
    // again.
    return documentWidthBeside(navigatorCollapsed.value ? null : layout.width.value, workbenchWidth.value)
  })
  const navigatorRange = computed(() => navigatorDividerRange(measuredWidth.value))

  const collapsedPanes = computed(() => (workbench.isTabbed ? tabbedCollapsed.value : layout.collapsed))
  /** In tabbed mode the panes take the height that they need. */
  const paneHeights = computed<Partial<Record<WorkbenchPaneId, number>>>(() =>
    workbench.isTabbed ? {} : layout.heights.value,
  )

  /** The divider above a pane parts it from the nearest open pane above, when there is one. */
  function dividerAbove(lower: WorkbenchPaneId, candidates: WorkbenchPaneId[]) {
    // Candidates come nearest first: with `factors` collapsed, the divider above `strategies`
    // resizes `files` instead.
    const upper = candidates.find(pane => !layout.collapsed[pane])
    if (!workbench.hasSplitNavigator || layout.collapsed[lower] || !upper) return null
    const value = layout.heights.value[upper]
    return { upper, lower, value, ...stackDividerRange(value, layout.heights.value[lower]) }
  }

  const stackDividers = computed(() => ({
    factors: dividerAbove('factors', ['files']),
    strategies: dividerAbove('strategies', ['factors', 'files']),
  }))

  function moveStackDivider(lower: 'factors' | 'strategies', height: number) {
    const divider = stackDividers.value[lower]
    // A drag that outlives its divider, say after a collapse, changes nothing.
    if (divider) layout.resizePair(divider.upper, lower, height)
  }

  function collapsePane(pane: WorkbenchPaneId, isCollapsed: boolean) {
    // Collapsing in tabbed mode must not touch the layout, or the split navigator would come back
    // with the same panes closed.
    if (workbench.isTabbed) tabbedCollapsed.value[pane] = isCollapsed
    else layout.toggle(pane, isCollapsed)
  }

  /** The size feeds back into the panel's own layout: taking an unchanged one would go round in circles. */
  function noteFilesLayout({ width, height }: PanelSize) {
    const known = filesLayoutSize.value
    if (width !== known.width || height !== known.height) filesLayoutSize.value = { width, height }
  }

  return reactive({
    workbenchWidth,
    chatWidth,
    panelWidth,
    documentWidth,
    navigatorWidth,
    navigatorRange,
    navigatorCollapsed,
    collapsedPanes,
    paneHeights,
    stackDividers,
    resizeNavigator: layout.resizeWidth,
    saveLayout: layout.save,
    moveStackDivider,
    collapsePane,
    noteFilesLayout,
  })
}
