import { attempt } from '@/utils/attempt'

/** The window and the edges of it that the system covers, in logical pixels. */
export interface WindowGeometry {
  width: number
  height: number
  safeTop: number
  safeBottom: number
  safeLeft: number
  safeRight: number
}

/** A common phone, for a platform that tells nothing. */
const ASSUMED_WIDTH = 390
const ASSUMED_HEIGHT = 700

export function currentWindowGeometry(): WindowGeometry {
  const info = attempt(() => uni.getWindowInfo()) ?? attempt(() => uni.getSystemInfoSync())
  return {
    width: info?.windowWidth || ASSUMED_WIDTH,
    height: info?.windowHeight || ASSUMED_HEIGHT,
    safeTop: info?.safeArea?.top || info?.statusBarHeight || 0,
    safeBottom: info?.safeAreaInsets?.bottom ?? 0,
    safeLeft: info?.safeAreaInsets?.left ?? 0,
    safeRight: info?.safeAreaInsets?.right ?? 0,
  }
}
