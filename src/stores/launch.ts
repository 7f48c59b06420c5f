import { defineStore } from 'pinia'
import { ref } from 'vue'
import { prefersReducedMotion } from '@/platform/screen/appearance'
import { isWeixinPlatform } from '@/platform/probes'

type LaunchState = 'idle' | 'showing' | 'leaving' | 'handoff' | 'complete'

const REDUCED_MOTION_SPLASH_MS = 360

/** How long the wordmark's animation takes on this platform. */
export function splashDurationMs(): number {
  return isWeixinPlatform() ? 3100 : 2600
}

/** Times the splash, and tells when the first real page may take over from it (the hand-off). */
export const useLaunchStore = defineStore('launch', () => {
  const state = ref<LaunchState>('idle')
  const startedAt = ref(0)
  let reducedMotion = false
  let readyScheduled = false
  let splashMounts = 0
  const waiters: Array<() => void> = []

  function start(options: { reducedMotion?: boolean } = {}) {
    if (state.value !== 'idle') return
    reducedMotion = options.reducedMotion ?? prefersReducedMotion()
    startedAt.value = Date.now()
    state.value = 'showing'
  }

  /** The splash is on screen. Its timer outlives it: the home page usually leaves long before the hand-off. */
  function markReady() {
    if (state.value !== 'showing' || readyScheduled) return
    readyScheduled = true
    setTimeout(enterHandoff, reducedMotion ? REDUCED_MOTION_SPLASH_MS : splashDurationMs())
  }

  function beginLeaving() {
    if (state.value === 'showing') state.value = 'leaving'
  }

  function enterHandoff() {
    if (state.value !== 'showing' && state.value !== 'leaving') return
    state.value = 'handoff'
    waiters.splice(0).forEach(release => release())
  }

  function pageReady() {
    if (state.value === 'handoff') state.value = 'complete'
  }

  function waitForHandoff(): Promise<void> {
    const isHandedOff = state.value === 'handoff' || state.value === 'complete'
    return isHandedOff ? Promise.resolve() : new Promise(resolve => waiters.push(resolve))
  }

  /** True for the very first splash; a later one continues the animation where that one was. */
  function registerSplashMount(): boolean {
    splashMounts += 1
    return splashMounts === 1
  }

  return {
    state,
    startedAt,
    start,
    markReady,
    beginLeaving,
    enterHandoff,
    pageReady,
    complete: pageReady,
    waitForHandoff,
    registerSplashMount,
  }
})
