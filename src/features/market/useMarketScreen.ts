/*
 * Builds the state of the market screen and decides when its data is loaded. The list and period
 * feed the scope, the scope feeds the live day, and quotes and chart build on both, so they are
 * created in that order. Changes of the keys raise counters, and the watchers of those counters
 * start the loads; a poll then repeats them while the screen is live.
 */
import { computed, inject, reactive, ref, watch, type InjectionKey } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { useViewport } from '@/components/layout/useViewport'
import { usePollingWhile } from '@/components/timing/usePolling'
import type { Market, MarketPeriod } from '@/services/api/records/market'
import { useAuthStore } from '@/stores/auth'
import { useSectionVisit } from '@/stores/sectionVisit'
import { useChartBars } from './bars/useChartBars'
import type { VolumeMode } from './chart/chartInput'
import type { BookUnit } from './fields/rows'
import { useInstrumentList, type MarketLink } from './list/useInstrumentList'
import { useMarketScope } from './marketScope'
import { useLiveDay } from './quotes/useLiveDay'
import { useQuoteData } from './quotes/useQuoteData'

const POLL_PAUSE_MS = 10_000

export interface NextMarketProps extends MarketLink {
  /** Shown, and allowed to poll. True unless given. */
  active?: boolean
}

type MarketScreen = ReturnType<typeof createMarketScreen>

export const marketScreenKey: InjectionKey<MarketScreen> = Symbol('marketScreen')

/**
 * Needs a component further up that has provided `marketScreenKey`; without one, `inject` gives
 * undefined in spite of the type.
 */
export const useMarketScreen = () => inject(marketScreenKey)!

/** Joins the screen's modules. Out of sight it holds no request, no socket and no timer. */
export function createMarketScreen(props: NextMarketProps) {
  const auth = useAuthStore()
  const { isWide } = useViewport()
  const isPageVisible = usePageVisible()
  const visit = useSectionVisit(() => props.active !== false && isPageVisible.value && auth.status === 'authenticated')

  const period = ref<MarketPeriod>('intraday')
  const view = reactive({
    period,
    /** On a phone: the list instead of the detail. */
    isListShown: true,
    areDetailsOpen: false,
    bookUnit: 'volume' as BookUnit,
    volumeMode: 'volume' as VolumeMode,
  })

  const list = useInstrumentList(props, visit, () => (view.isListShown = false))
  const scope = useMarketScope(list, period, visit)
  const live = useLiveDay(scope)
  const quotes = useQuoteData(scope, live)
  const chart = useChartBars(scope, live)
  const { isLive, quoteKey, chartKey } = scope

  const refreshMarketData = () => Promise.all([chart.loadChartBars(true), quotes.loadQuoteData()])
  // It starts with a pause because the watchers below do the first load. `restart` is called
  // whenever the chart starts anew.
  const poll = usePollingWhile(() => isLive.value, refreshMarketData, { pauseMs: POLL_PAUSE_MS, startsWithPause: true })

  function switchMarket(market: Market) {
    if (market === list.market) return
    list.switchMarket(market)
    // `view` wraps the ref `period`, so this also changes the period that the scope was given.
    view.period = 'intraday'
    view.isListShown = true
  }

  // Tells whether the step back was used up here. On a phone with the details open, the first call
  // closes them, the second shows the list and the third returns false.
  function handleBack(): boolean {
    if (isWide.value || view.isListShown) return false
    if (view.areDetailsOpen) view.areDetailsOpen = false
    else view.isListShown = true
    return true
  }

  // A counter, because a key that changes and changes back within one tick has still cleared its data.
  const quoteStarts = ref(0)
  const chartStarts = ref(0)
  watch(quoteKey, () => quoteStarts.value++, { flush: 'sync' })
  watch(chartKey, () => chartStarts.value++, { flush: 'sync' })
  // The end of a visit raises both counters too, so the watchers run even when neither key has
  // changed.
  visit.onEnd(() => [quoteStarts, chartStarts].forEach(starts => starts.value++))

  // Not a sync watcher: two key changes within one tick raise the counter by two but start one
  // load.
  watch(quoteStarts, quotes.loadQuoteData)
  watch(
    () => quotes.context?.instrument,
    instrument => instrument && list.noteContract(instrument),
  )
  watch(chartStarts, () => {
    view.areDetailsOpen = false
    void chart.loadChartBars()
    poll.restart()
  })

  return {
    view,
    list,
    quotes,
    chart,
    chartKey,
    isActive: visit.isActive,
    isDetailShown: computed(() => isWide.value || !view.isListShown),
    switchMarket,
    handleBack,
  }
}
