import { defineAsyncComponent, defineComponent, h, ref, type Component, type VNode } from 'vue'
import { ignore } from '@/utils/attempt'
import { importLate } from './importLate.h5'
import LateSection from './LateSection.h5.vue'

/** Code that comes faster than this shows no loading line, which would only flash. */
const QUIET_MS = 150

interface StandInOptions {
  /** One line instead of a whole pane. */
  compact?: boolean
  /** Wraps the stand-in of a component that is no part of the page's flow. It is handed the component's properties. */
  frame?: (standIn: VNode, attrs: Record<string, unknown>) => VNode
}

/**
 * A component whose code loads when it is first rendered, with a retry when that fails. For the `.h5.vue` twin of a
 * section. A template ref to it stays null until the code has come.
 */
export function lazySection<Section extends Component>(
  load: () => Promise<{ default: Section }>,
  { compact = false, frame = standIn => standIn }: StandInOptions = {},
): Section {
  const status = ref<'loading' | 'failed' | 'failedAgain'>('loading')
  let retry = ignore

  async function loadUntilDone(): Promise<Section> {
    for (let failures = 0; ; failures++) {
      status.value = 'loading'
      try {
        return (await importLate(load)).default
      } catch {
        status.value = failures === 0 ? 'failed' : 'failedAgain'
        await new Promise<void>(resolve => (retry = resolve))
      }
    }
  }

  const loadingComponent = defineComponent({
    // It is handed the section's properties and must ignore them.
    inheritAttrs: false,
    setup(_, { attrs }) {
      return () => frame(h(LateSection, { status: status.value, compact, onRetry: () => retry() }), attrs)
    },
  })
  return defineAsyncComponent({ loader: loadUntilDone, loadingComponent, delay: QUIET_MS })
}
