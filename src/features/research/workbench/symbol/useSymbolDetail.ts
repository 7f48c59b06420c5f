import { computed, ref, shallowRef, watch } from 'vue'
import { ApiError } from '@/services/api/apiError'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ResultPage, SymbolKlines } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { ignore } from '@/utils/attempt'
import { isSameData } from '@/utils/sameData'
import { resultPageRows } from '../../results/resultPages'
import { nameInRows, usableName } from './symbolName'

export const TRADES_PER_PAGE = 20

type KlineState =
  | { status: 'loading' }
  | { status: 'loaded'; klines: SymbolKlines }
  /** "unavailable" is final: asking again would not help. */
  | { status: 'failed' | 'unavailable'; text: string }

function klineFailure(failure: unknown): KlineState {
  return failure instanceof ApiError && failure.code === 'STRATEGY_BACKTEST_PERIOD_UNAVAILABLE'
    ? { status: 'unavailable', text: '该回测没有可用的冻结区间' }
    : { status: 'failed', text: failureText(failure, '历史行情加载失败') }
}

export interface NextStrategySymbolDrawerProps {
  runId: string
  symbol: string
  name?: string
  market?: string
  active?: boolean
}

/** One symbol of one backtest: its candles, its trades and its name. Candles and trades load and fail apart. */
export function useSymbolDetail(props: NextStrategySymbolDrawerProps) {
  const scope = [() => props.runId, () => props.symbol, () => props.active]
  const [klineGuard, tradeGuard] = [useRequestGuard(...scope), useRequestGuard(...scope)]
  const klineState = shallowRef<KlineState>({ status: 'loading' })
  const trades = shallowRef<ResultPage | null>(null)
  const markers = shallowRef<unknown[]>([])
  const offset = ref(0)
  const isLoadingTrades = ref(false)
  const tradesError = ref('')
  const lookedUpName = ref('')
  let requestedOffset = 0
  let hasLookedUp = false

  const klines = computed(() => (klineState.value.status === 'loaded' ? klineState.value.klines : null))
  const displayName = computed(
    () =>
      usableName(props.name, props.symbol) ||
      nameInRows([klines.value, ...resultPageRows(trades.value)], props.symbol) ||
      lookedUpName.value,
  )

  async function loadKlines() {
    const isWanted = klineGuard.begin()
    klineState.value = { status: 'loading' }
    try {
      const reply = await GatewayApi.strategies.symbolChart(props.runId, props.symbol)
      if (!isWanted()) return
      if (reply.symbol && reply.symbol !== props.symbol) throw new Error('标的行情归属不匹配')
      klineState.value = { status: 'loaded', klines: reply }
    } catch (failure) {
      if (isWanted()) klineState.value = klineFailure(failure)
    }
  }

  const isOfRun = (page: ResultPage) => !page.run_id || page.run_id === props.runId

  async function lookUpName() {
    if (displayName.value || hasLookedUp) return
    hasLookedUp = true
    const isWanted = tradeGuard.capture()
    const page = await GatewayApi.strategies.result(props.runId, 'symbol_performance', 0, 5, { q: props.symbol })
    if (!isWanted() || !isOfRun(page) || (page.field && page.field !== 'symbol_performance')) return
    lookedUpName.value = nameInRows(resultPageRows(page), props.symbol)
  }

  async function loadTrades(from: number) {
    const isWanted = tradeGuard.begin()
    requestedOffset = from
    isLoadingTrades.value = true
    tradesError.value = ''
    try {
      const { runId, symbol } = props
      const page = await GatewayApi.strategies.result(runId, 'trades', from, TRADES_PER_PAGE, { symbol })
      if (!isWanted()) return
      if (!isOfRun(page)) throw new Error('成交记录归属不匹配')
      trades.value = page
      offset.value = from
      // Every page repeats the markers of the whole period; the chart is drawn again only for other ones.
      const sent = page.trade_markers
      if (Array.isArray(sent) && !isSameData(sent, markers.value)) markers.value = sent
    } catch (failure) {
      if (!isWanted()) return
      tradesError.value = failureText(failure, '交易时间线加载失败')
    }
    isLoadingTrades.value = false
    lookUpName().catch(ignore)
  }

  const retryTrades = () => loadTrades(requestedOffset)

  watch(
    scope,
    () => {
      klineState.value = { status: 'loading' }
      trades.value = null
      markers.value = []
      offset.value = 0
      lookedUpName.value = ''
      hasLookedUp = false
      if (!props.active) return
      void loadKlines()
      void loadTrades(0)
    },
    { immediate: true },
  )

  return {
    klineState,
    klines,
    trades,
    markers,
    offset,
    isLoadingTrades,
    tradesError,
    displayName,
    loadKlines,
    loadTrades,
    retryTrades,
  }
}
