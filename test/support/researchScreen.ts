/** A research screen's modules over the real stores and the local gateway, without anything drawn. */
import { reactive, ref } from 'vue'
import type { NextResearchProps } from '@/features/research/contracts'
import { researchApiOf } from '@/features/research/kinds'
import { createResearchScreen } from '@/features/research/workbench/researchScreen'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import { useNextStore, type NextStore } from '@/stores/next'
import { until } from './nextStore'
import { useSectionRig } from './section'

/** Call it once at the top of a test file. */
export function useResearchRig() {
  const rig = useSectionRig()

  /** A narrow view, once it has read what it starts with. `prepare` runs before the view exists. */
  async function open(given: NextResearchProps, prepare?: (next: NextStore) => void) {
    const props = reactive<NextResearchProps>({ active: true, ...given })
    const events: unknown[][] = []
    const user = { agrees: true }
    const isPageVisible = ref(true)
    const { screen: view, next } = await rig.open(given.kind === 'factor' ? 'factors' : 'strategies', () => {
      prepare?.(useNextStore())
      return createResearchScreen({
        props,
        emit: (...event: unknown[]) => void events.push(event),
        api: researchApiOf(given.kind),
        next: useNextStore(),
        confirm: async () => user.agrees,
        now: () => new Date(2025, 0, 9).getTime(),
        onRealtimeState: listener => realtimeClient.onState(listener),
        isPageVisible: () => isPageVisible.value,
        width: () => 390,
      })
    })

    async function idle() {
      await new Promise(resolve => setTimeout(resolve))
      await until(() => {
        const { screen } = view.opening
        const isReading = screen === 'opening' || (screen === 'library' && view.library.isLoading)
        return !isReading && !view.actions.isBusy && !view.saving.isSaving
      })
    }

    await realtimeClient.connect()
    await idle()
    return { ...view, props, next, events, user, isPageVisible, idle }
  }

  return { gateway: rig.gateway, open }
}
