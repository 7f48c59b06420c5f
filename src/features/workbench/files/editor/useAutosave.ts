/*
 * Binds one autosave controller to the store's tabs and to the API calls that read and write
 * files. Saving pauses while the page is hidden, no user is set or a hold is active. Each reported
 * change of state bumps a counter, which makes `currentState` ask the controller again.
 */
import { computed, onScopeDispose, ref, watch } from 'vue'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { PanelContext } from '../panel/context'
import { createAutosaveController, type AutosaveController } from './autosave'
import { SaveStates, type AutosaveState } from './saveStates'

export type Autosave = ReturnType<typeof useAutosave>

/** The autosave controller, tied to the store's tabs and to the life of the panel. */
export function useAutosave({ next, view, actions }: PanelContext) {
  const stateVersion = ref(0)
  // A count and not a flag, since holds may overlap: saving resumes when the last one ends.
  const holdCount = ref(0)
  const controller: AutosaveController = createAutosaveController({
    document: id => next.tabs.find(tab => tab.id === id),
    update: next.updateTab,
    generation: () => next.generation,
    save: GatewayApi.workspace.save,
    read: GatewayApi.workspace.read,
    changed: () => (stateVersion.value += 1),
  })

  const currentState = computed((): AutosaveState => {
    void stateVersion.value
    return view.currentTab ? controller.state(view.currentTab.id) : SaveStates.idle
  })

  /** No save starts during `work`, so none writes into a path that is being moved or deleted. */
  async function holdDuring(work: () => Promise<void>): Promise<void> {
    const isSameAccount = actions.captureAccount()
    holdCount.value += 1
    try {
      await work()
    } finally {
      // Lowered first: the synchronous watcher below then resumes the controller before the dirty
      // tabs are scheduled again.
      holdCount.value -= 1
      if (isSameAccount()) next.tabs.filter(tab => tab.kind === 'file').forEach(tab => controller.schedule(tab.id))
    }
  }

  watch(
    () => view.isPageVisible && Boolean(next.userId) && holdCount.value === 0,
    maySave => (maySave ? controller.resume() : controller.pause()),
    { immediate: true, flush: 'sync' },
  )
  // Runs synchronously, so a tab that is closed and reopened under the same id in one tick is
  // still seen to go, and its old state is dropped.
  watch(
    () => next.tabs.map(tab => tab.id),
    (ids, earlierIds) => earlierIds.filter(id => !ids.includes(id)).forEach(controller.cancel),
    { flush: 'sync' },
  )
  actions.onAccountChange(controller.clear)
  onScopeDispose(controller.dispose)

  return { ...controller, currentState, holdDuring }
}
