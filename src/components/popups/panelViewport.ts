import { topBarInset } from '@/components/layout/useWeappNavigationInset'
import { isWeixinPlatform } from '@/platform/probes'
import { currentWindowGeometry, platformTopBar, type WindowGeometry } from '@/platform/screen/window'
import { attempt } from '@/utils/attempt'

/** The window as a floating panel may use it: in the mini-program not under the menu button. */
export function panelViewport(): WindowGeometry {
  const geometry = currentWindowGeometry()
  const topBar = isWeixinPlatform() ? (attempt(() => topBarInset(platformTopBar)) ?? 0) : 0
  return { ...geometry, safeTop: Math.max(geometry.safeTop, topBar) }
}
