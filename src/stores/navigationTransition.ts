/*
 * Tracks the one page change that is running and ends it on request or by timeout. The exported
 * functions let code outside components report a change, and the getters all derive from a single
 * ref, so target and start time change together.
 */
import { defineStore, getActivePinia } from 'pinia'
import { computed, shallowRef } from 'vue'
import { hideLoading } from '@/platform/feedback'

/** A platform call that never reports back must not leave the app in a page change for good. */
const AUTO_COMPLETE_MS = 1200

export const useNavigationTransitionStore = defineStore('navigationTransition', () => {
  const running = shallowRef<{ target: string; startedAt: number } | null>(null)
  let autoComplete: ReturnType<typeof setTimeout> | undefined

  const active = computed(() => running.value !== null)
  const target = computed(() => running.value?.target ?? null)
  const startedAt = computed(() => running.value?.startedAt ?? 0)

  function begin(url: string) {
    // Without this the earlier timer would cut the new change short: begun at 0 and again at 1000
    // ms, it would end at 1200 instead of 2200.
    clearTimeout(autoComplete)
    running.value = { target: url, startedAt: Date.now() }
    autoComplete = setTimeout(complete, AUTO_COMPLETE_MS)
  }

  function complete() {
    clearTimeout(autoComplete)
    running.value = null
    hideLoading()
  }

  function isPending(url?: string): boolean {
    // Without a `url`, any running change counts.
    return active.value && (url === undefined || url === target.value)
  }

  return { active, target, startedAt, begin, complete, isPending }
})

export function beginNavigationTransition(target: string): void {
  // Using a store with no active Pinia would throw, so such a call does nothing.
  if (getActivePinia()) useNavigationTransitionStore().begin(target)
}

export function completeNavigationTransition(): void {
  if (getActivePinia()) useNavigationTransitionStore().complete()
}
