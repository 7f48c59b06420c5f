import { attempt } from '@/utils/attempt'

/** In px and as the platform reports them: some leave fields out, and some report insets that cannot be. */
export interface ScreenEdges {
  safeTop?: number
  safeBottom?: number
  statusBarHeight?: number
  screenHeight?: number
}

export function currentScreenEdges(): ScreenEdges {
  const system = attempt(() => uni.getSystemInfoSync())
  return {
    safeTop: system?.safeAreaInsets?.top,
    safeBottom: system?.safeAreaInsets?.bottom,
    statusBarHeight: system?.statusBarHeight,
    screenHeight: system?.screenHeight,
  }
}
