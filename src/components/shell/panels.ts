import { shallowRef, watch, type Ref } from 'vue'
import type { NextResearchHandle } from '@/features/research/contracts'
import type {
  NextFilesHandle,
  NextWorkbenchNavigatorHandle,
  NextWorkbenchSandboxHandle,
  NextWorkbenchTabsHandle,
} from '@/features/workbench/contracts'

export type Panels = ReturnType<typeof createPanels>

/** The components that the screen's rules call. The templates that render them fill these in. */
export function createPanels() {
  return {
    files: shallowRef<NextFilesHandle | null>(null),
    sandbox: shallowRef<NextWorkbenchSandboxHandle | null>(null),
    tabStrip: shallowRef<NextWorkbenchTabsHandle | null>(null),
    navigators: {
      factor: shallowRef<NextWorkbenchNavigatorHandle | null>(null),
      strategy: shallowRef<NextWorkbenchNavigatorHandle | null>(null),
    },
    documents: {
      factor: shallowRef<NextResearchHandle | null>(null),
      strategy: shallowRef<NextResearchHandle | null>(null),
    },
  }
}

/** On the web a panel's code comes with its first use, and its ref stays empty until then. */
export function whenLoaded<Handle>(panel: Ref<Handle | null>, use: (handle: Handle) => void): void {
  if (panel.value) use(panel.value)
  else watch(panel, handle => handle && use(handle), { once: true })
}
