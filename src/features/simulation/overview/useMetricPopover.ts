import { reactive, shallowRef, type ComponentPublicInstance } from 'vue'
import { measureAnchor, type MetricInfo } from '../metrics/metricInfo'
import type { AccountScope } from '../state/accountScope'

/** The one explanation that the screen shows at a time. */
export function useMetricPopover(scope: AccountScope) {
  const guard = scope.createGuard()
  const info = shallowRef<MetricInfo | null>(null)

  function show(shown: MetricInfo | null) {
    guard.cancel()
    info.value = shown
  }

  /** Beside the label with this id, which stands in the template of `owner`. */
  async function openMetricPopover(asked: MetricInfo, owner: ComponentPublicInstance | null | undefined, id: string) {
    const isWanted = guard.begin()
    const anchor = await measureAnchor(owner, id)
    if (isWanted()) show({ ...asked, anchor })
  }

  const close = () => show(null)
  scope.onInterrupt(close)

  return reactive({ info, show, openMetricPopover, close })
}
