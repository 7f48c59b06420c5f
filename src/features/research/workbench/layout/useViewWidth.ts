import { ref, watch } from 'vue'
import { useBoxChange } from '@/components/layout/useBoxChange'
import { useMeasuredPanel } from '@/components/layout/useMeasuredPanel'
import type { NextResearchProps } from '../../contracts'

/** Of the element that is given `id`. A hidden view keeps its last width, so that it comes back as it was left. */
export function useViewWidth(props: Readonly<NextResearchProps>) {
  const panel = useMeasuredPanel({
    active: () => props.active !== false,
    layout: () => [props.availableWidth, props.activeId, props.embedded],
  })
  const width = ref(0)

  useBoxChange(panel.id, panel.measure)
  watch(panel.width, measured => (width.value = measured || width.value))

  return { id: panel.id, width }
}
