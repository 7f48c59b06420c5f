/*
 * Joins two sources into the bars of a chart: history loaded through the API and the live minutes
 * of the day. A load puts its klines into loadedBars, or hands an intraday reply to the live feed,
 * and the computed bars merge both whenever either changes. A guard and the request state are
 * shared by loading, stopping and forgetting, so that one load runs at a time and a reply that is
 * no longer wanted changes nothing here.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import { marketApi } from '@/services/api/operations/market'
import type { MarketBar } from '@/services/api/records/market'
import type { IsWanted } from '@/stores/requestGuard'
import type { MarketScope } from '../marketScope'
import type { Selection } from '../quotes/liveDay'
import type { LiveFeed } from '../quotes/useLiveDay'
import { mergeBarsByTimestamp } from './minuteBars'
import { mergePeriodBars } from './periodBars'

/** The bars of the chosen period: those that were loaded, with today's live minutes in them. */
export function useChartBars({ visit, selection, period, isLive, chartKey }: MarketScope, live: LiveFeed) {
  const guard = visit.createGuard()
  const loadedBars = shallowRef<MarketBar[]>([])
  // Either kind of running request blocks another one, but only a visible one shows as loading.
  const request = ref<'none' | 'silent' | 'visible'>('none')
  const error = ref('')

  // Apart, so that a quote which only moves the book leaves the chart alone.
  const minuteBars = computed(() => live.day.minuteBars)
  const bars = computed(() => {
    if (!selection.value) return loadedBars.value
    const { market, instrument } = selection.value
    return mergePeriodBars(loadedBars.value, minuteBars.value, period.value, market, instrument)
  })

  async function readBars(of: Selection, isWanted: IsWanted): Promise<MarketBar[]> {
    if (period.value !== 'intraday') return marketApi.klines(of.market, of.instrument.symbol, period.value)
    const reply = await marketApi.intraday(of.market, of.instrument.symbol)
    if (isWanted()) live.takeIntraday(reply, of)
    // The intraday line is the live minutes alone, which know where one day ends.
    return []
  }

  async function loadChartBars(silent = false) {
    if (!selection.value || !isLive.value || request.value !== 'none') return
    const isWanted = guard.begin()
    request.value = silent ? 'silent' : 'visible'
    try {
      const newer = await readBars(selection.value, isWanted)
      // Leaves the request state alone, because stop has reset it and a newer load may already
      // have set it again.
      if (!isWanted()) return
      loadedBars.value = mergeBarsByTimestamp(loadedBars.value, newer)
      error.value = ''
    } catch (failure) {
      if (!isWanted()) return
      error.value = failureText(failure, '图表行情加载失败')
    }
    request.value = 'none'
  }

  function stop() {
    guard.cancel()
    request.value = 'none'
  }

  function forget() {
    stop()
    loadedBars.value = []
    error.value = ''
  }

  visit.onEnd(stop)
  // Runs at once when the key changes. With a delayed flush, a load started right after the change
  // would be refused because of the old request, or cancelled by the late reset.
  watch(chartKey, forget, { flush: 'sync' })

  return reactive({ bars, isLoading: computed(() => request.value === 'visible'), error, loadChartBars })
}
