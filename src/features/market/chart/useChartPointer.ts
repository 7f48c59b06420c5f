import { onScopeDispose, ref, watch, type Ref } from 'vue'
import type { Chart } from '@/features/research/charts/chartOption'
import { isRecord, recordsIn } from '@/utils/values'
import type { MarketChart } from './buildMarketChart'

/** The bar under the crosshair; null while there is none. It starts over whenever one of `scope` changes. */
export function useChartPointer(model: Readonly<Ref<MarketChart>>, scope: Readonly<Ref<unknown>>[]) {
  const pointerIndex = ref<number | null>(null)
  let attached: Chart | null = null

  function leave() {
    pointerIndex.value = null
  }

  // The event's own `dataIndex` counts only the bars in sight.
  function follow(event: unknown) {
    const axes = recordsIn(isRecord(event) ? event.axesInfo : undefined)
    if (axes.length === 0) return leave()
    const time = axes.find(axis => axis.axisDim === 'x' && axis.axisIndex === 0)
    pointerIndex.value = model.value.indexForAxisValue(time?.value) ?? pointerIndex.value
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
