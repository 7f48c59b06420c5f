import { reactive, watch } from 'vue'
import type { NextStore } from '@/stores/next'
import type { PageId } from '@/stores/next/types'

export type MountedSections = ReturnType<typeof useMountedSections>

/** A section is created when it is first needed. From then on it is only hidden, and is found as it was left. */
export function useMountedSections(next: NextStore) {
  const mounted = reactive(new Set<PageId>())

  function add(section: PageId) {
    mounted.add(section)
  }

  function reset() {
    mounted.clear()
    mounted.add('chat').add(next.currentPage)
  }

  reset()
  watch(() => next.currentPage, add)

  return { has: (section: PageId) => mounted.has(section), add, reset }
}
