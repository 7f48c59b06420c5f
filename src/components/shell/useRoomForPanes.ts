import { watch } from 'vue'
import { foldSidebarForRoom } from '@/components/layout/useSidebarCollapsed'
import type { NextStore } from '@/stores/next'
import type { PageId } from '@/stores/next/types'
import type { Frame } from './useFrame'
import type { Workbench } from './workbench/useWorkbench'

/** Each shows a list beside a detail. */
const TWO_PANE_PAGES: readonly PageId[] = ['files', 'trading', 'market']

/** On a tablet the sidebar is a rail for as long as two panes stand side by side. The user may still open it. */
export function useRoomForPanes(next: NextStore, frame: Frame, workbench: Workbench): void {
  watch(
    () => frame.isCramped && (workbench.isShownInChat || TWO_PANE_PAGES.includes(next.currentPage)),
    foldSidebarForRoom,
    { immediate: true },
  )
}
