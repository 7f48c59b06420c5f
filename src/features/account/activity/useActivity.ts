/*
 * Loads activity for one metric at a time and keeps each answer, so that choosing a metric again
 * needs no request. Both `reload` and `select` go through `show`, which swaps metric and detail
 * together after loading. A call that is no longer wanted by then changes nothing.
 */
import { reactive, ref, shallowRef } from 'vue'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ActivityDetail, ActivityMetric } from '@/services/api/records/billing'
import type { SectionVisit } from '@/stores/sectionVisit'

const NoActivity: ActivityDetail = { days: [], insights: {} }

/** The year's activity in one metric. Another metric takes its place only once it has arrived. */
export function useActivity(visit: SectionVisit) {
  const guard = visit.createGuard()
  const cache = new Map<ActivityMetric, ActivityDetail>()
  const metric = ref<ActivityMetric>('compute')
  const detail = shallowRef(NoActivity)
  const isLoading = ref(true)
  const error = ref('')

  async function show(wanted: ActivityMetric, known: ActivityDetail | undefined, fallback: string): Promise<void> {
    const isWanted = guard.begin()
    isLoading.value = true
    error.value = ''
    try {
      // `reload` passes undefined here to force a request even when the metric is cached.
      const loaded = known ?? (await GatewayApi.profile.activityDetail(wanted))
      if (!isWanted()) return
      cache.set(wanted, loaded)
      metric.value = wanted
      detail.value = loaded
    } catch (failure) {
      if (isWanted()) error.value = failureText(failure, fallback)
    } finally {
      // An outdated call must not end the loading state of the call that replaced it.
      if (isWanted()) isLoading.value = false
    }
  }

  const reload = () => show(metric.value, undefined, '部分数据读取失败')
  const select = (wanted: ActivityMetric) => show(wanted, cache.get(wanted), '活动数据暂不可用，请重试。')

  // Cached answers belong to the account that was left, so they must not be offered to the next
  // one.
  visit.onAccountChange(() => {
    cache.clear()
    detail.value = NoActivity
  })

  return reactive({ metric, detail, isLoading, error, reload, select })
}
