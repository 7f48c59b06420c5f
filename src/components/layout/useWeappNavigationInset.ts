import { computed, onBeforeUnmount, onMounted, ref } from 'vue'
import { isWeixinPlatform } from '@/platform/probes'
import { onWindowResize, platformTopBar, type TopBarSource } from '@/platform/screen/window'
import { attempt } from '@/utils/attempt'
import { onPageShownChange } from './pageShown'

const NAVIGATION_BAR_HEIGHT = 44
const MINIMUM_INSET = 66

function nonNegativeNumber(value: unknown): number {
  const number = Number(value)
  return Number.isFinite(number) && number >= 0 ? number : 0
}

/** How far down the mini-program's own bar and its menu button reach, in px. */
export function topBarInset(source: TopBarSource): number {
  const statusBar = nonNegativeNumber(source.systemInfo?.().statusBarHeight)
  const menuButton = nonNegativeNumber(source.menuButtonRect?.().bottom)
  return Math.max(statusBar + NAVIGATION_BAR_HEIGHT, menuButton)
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
    let stopFollowingResize: (() => void) | null = null

    refresh()
    onPageShownChange(isShown => isShown && refresh())
    onMounted(() => {
      refresh()
      stopFollowingResize = onWindowResize(refresh)
    })
    onBeforeUnmount(() => stopFollowingResize?.())
  }

  return computed(() => (isWeixin ? { '--weapp-navigation-inset': `${inset.value}px` } : undefined))
}
