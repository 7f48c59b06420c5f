import { useBoxChange } from '@/components/layout/useBoxChange'
import { useMeasuredPanel } from '@/components/layout/useMeasuredPanel'
import { useSidebarCollapsed } from '@/components/layout/useSidebarCollapsed'
import { useViewport } from '@/components/layout/useViewport'
import { useMarketScreen } from '../useMarketScreen'

/** The size of the element that gets the returned `id`. It keeps its last size while hidden, so nothing jumps on return. */
export function useMeasuredBox(layout: () => unknown[] = () => []) {
  const { isActive } = useMarketScreen()
  const { width, height } = useViewport()
  const isSidebarCollapsed = useSidebarCollapsed()
  const box = useMeasuredPanel({
    active: () => true,
    layout: () => [isActive.value, width.value, height.value, isSidebarCollapsed.value, ...layout()],
  })
  useBoxChange(box.id, box.measure)
  return box
}
