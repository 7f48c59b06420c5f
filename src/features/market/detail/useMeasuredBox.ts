import { useBoxChange } from '@/components/layout/useBoxChange'
import { useMeasuredPanel } from '@/components/layout/useMeasuredPanel'
import { useMarketScreen } from '../useMarketScreen'

/** The size of the element that gets the returned `id`. It keeps its last size while hidden, so nothing jumps on return. */
export function useMeasuredBox(layout: () => unknown[] = () => []) {
  const { isActive } = useMarketScreen()
  const box = useMeasuredPanel({ active: () => true, layout: () => [isActive.value, ...layout()] })
  useBoxChange(box.id, box.measure)
  return box
}
