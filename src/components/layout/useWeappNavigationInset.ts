import { onShow } from '@dcloudio/uni-app'
import { computed, getCurrentInstance, onBeforeUnmount, onMounted, ref, type ComponentInternalInstance } from 'vue'
import { isWeixinPlatform } from '@/platform/probes'
import { onWindowResize, platformTopBar, type TopBarSource } from '@/platform/window'
import { attempt } from '@/utils/attempt'

const NAVIGATION_BAR_HEIGHT = 44
const MINIMUM_INSET = 66

/** A page hook cannot be removed, so each page gets one, which serves whichever components are still there. */
const refreshersByPage = new WeakMap<ComponentInternalInstance, Set<() => void>>()

export function nonNegativeNumber(value: unknown): number {
  const number = Number(value)
  return Number.isFinite(number) && number >= 0 ? number : 0
}

/** How far down the mini-program's own bar and its menu button reach, in px. */
export function topBarInset(source: TopBarSource): number {
  const statusBar = nonNegativeNumber(source.systemInfo?.().statusBarHeight)
  const menuButton = nonNegativeNumber(source.menuButtonRect?.().bottom)
  return Math.max(statusBar + NAVIGATION_BAR_HEIGHT, menuButton)
}

function refreshersOf(page: ComponentInternalInstance): Set<() => void> {
  const known = refreshersByPage.get(page)
  if (known) return known

  const refreshers = new Set<() => void>()
  refreshersByPage.set(page, refreshers)
  onShow(() => refreshers.forEach(refresh => refresh()), page)
  return refreshers
}

/**
 * The style that keeps a screen clear of the mini-program's menu button; nothing on other platforms.
 * Put it on the element that carries `data-theme`: `--safe-top` then includes it.
 */
export function useWeappNavigationInset() {
  const isWeixin = isWeixinPlatform()
  const inset = ref(MINIMUM_INSET)

  function refresh() {
    const measured = attempt(() => topBarInset(platformTopBar))
    if (measured !== undefined) inset.value = Math.max(MINIMUM_INSET, Math.ceil(measured))
  }

  if (isWeixin) {
    const page = getCurrentInstance()?.root
    const refreshers = page && refreshersOf(page)
    let stopFollowingResize: (() => void) | null = null

    refresh()
    refreshers?.add(refresh)
    onMounted(() => {
      refresh()
      stopFollowingResize = onWindowResize(refresh)
    })
    onBeforeUnmount(() => {
      refreshers?.delete(refresh)
      stopFollowingResize?.()
    })
  }

  return computed(() => (isWeixin ? { '--weapp-navigation-inset': `${inset.value}px` } : undefined))
}
