import { onScopeDispose, ref, watch, type WatchSource } from 'vue'
import { isRecord, recordsIn, type UnknownRecord } from '@/utils/values'
import type { Chart } from '../chartOption'

interface PointedBars {
  /** The index of the bar that the axes under the crosshair name. When they name none, the one before stays. */
  barAt(axes: UnknownRecord[]): number | null | undefined
  /** The pointer starts over whenever one of these changes. */
  scope: WatchSource[]
}

/** The bar under the crosshair; null while there is none. */
export function useChartPointer({ barAt, scope }: PointedBars) {
  const pointerIndex = ref<number | null>(null)
  let attached: Chart | null = null

  function leave() {
    pointerIndex.value = null
  }

  // The event's own `dataIndex` counts only the bars in sight.
  function follow(event: unknown) {
    const axes = recordsIn(isRecord(event) ? event.axesInfo : undefined)
    if (axes.length === 0) return leave()
    pointerIndex.value = barAt(axes) ?? pointerIndex.value
  }

  function detachChartPointer() {
    if (attached && !attached.isDisposed()) {
      attached.off('updateAxisPointer', follow)
      attached.off('globalout', leave)
    }
    attached = null
    leave()
  }

  function attachChartPointer(chart: Chart | null) {
    detachChartPointer()
    attached = chart
    chart?.on('updateAxisPointer', follow)
    chart?.on('globalout', leave)
  }

  watch(scope, leave)
  onScopeDispose(detachChartPointer)

  return { pointerIndex, attachChartPointer }
}
