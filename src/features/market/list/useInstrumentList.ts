import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { ApiError } from '@/services/api/apiError'
import { failureText } from '@/services/api/errorText'
import { marketApi } from '@/services/api/operations/market'
import type { Market, MarketInstrument } from '@/services/api/records/market'
import type { IsWanted } from '@/stores/requestGuard'
import type { SectionVisit } from '@/stores/sectionVisit'
import { futuresContractCode } from '../quotes/marketQuote'

const PAGE_SIZE = 50
const SEARCH_PAUSE_MS = 250

type Load = 'first' | 'more'

export interface MarketLink {
  /** The instrument to open first. */
  initialSymbol?: string
  /** "future" or "etf"; anything else means "stock". */
  initialMarket?: string
}

/** The market, the search, their instruments and the selected one. `onOpened` hears when a user or a link chose it. */
export function useInstrumentList(link: MarketLink, visit: SectionVisit, onOpened: () => void) {
  const guard = visit.createGuard()
  const market = ref<Market>(
    link.initialMarket === 'future' || link.initialMarket === 'etf' ? link.initialMarket : 'stock',
  )
  const query = ref(link.initialSymbol ?? '')
  const instruments = shallowRef<MarketInstrument[]>([])
  const total = ref(0)
  const nextOffset = ref<number | null>(null)
  const selected = shallowRef<MarketInstrument | null>(null)
  /** "waiting" is the pause after typing. */
  const status = ref<'idle' | 'waiting' | 'loading'>('idle')
  const error = ref('')

  const searchKey = computed(() => `${market.value}:${query.value.trim()}`)
  /** The search that the rows answer. */
  const listedKey = ref('')
  let pendingSymbol = link.initialSymbol ?? ''
  /** The load that is still unanswered. If hiding the screen cancelled it, it is repeated on return. */
  let unansweredLoad: Load | null = null
  const searchDelay = useDelay(() => loadInstruments(), SEARCH_PAUSE_MS)

  function selectInstrument(instrument: MarketInstrument) {
    pendingSymbol = ''
    selected.value = instrument
    onOpened()
  }

  /** Another contract can become the dominant one of a future while it is on screen, overnight too. */
  function noteContract(instrument: MarketInstrument) {
    // The context of a stock may name a code too, which its list need not.
    if (market.value !== 'future') return
    const code = futuresContractCode(instrument)
    const { value } = selected
    if (!code || value?.symbol !== instrument.symbol || code === futuresContractCode(value)) return
    const renewed = { ...value, dominant_id: instrument.dominant_id, trading_code: instrument.trading_code }
    selected.value = renewed
    instruments.value = instruments.value.map(one => (one.symbol === renewed.symbol ? renewed : one))
  }

  /** A linked symbol that the search does not list may still be known to the gateway. */
  async function openLinkedSymbol(isWanted: IsWanted) {
    const symbol = pendingSymbol
    const listed = instruments.value.find(instrument => instrument.symbol === symbol)
    const found = listed ?? (await marketApi.context(market.value, symbol)).instrument
    if (!isWanted() || pendingSymbol !== symbol) return
    if (!found) throw new ApiError(0, 'INVALID_RESPONSE', '未能解析所选证券')
    selectInstrument(found)
  }

  async function readPage(load: Load, isWanted: IsWanted) {
    const offset = load === 'more' ? (nextOffset.value ?? 0) : 0
    const page = await marketApi.instruments(market.value, { q: query.value.trim(), offset, limit: PAGE_SIZE })
    if (!isWanted()) return

    const isNewSearch = listedKey.value !== searchKey.value
    const items = load === 'more' ? [...instruments.value, ...page.items] : page.items
    const bySymbol = new Map(items.map(item => [item.symbol, item]))
    instruments.value = [...bySymbol.values()]
    total.value = page.total
    nextOffset.value = page.next_offset
    listedKey.value = searchKey.value

    if (pendingSymbol) return openLinkedSymbol(isWanted)
    const keepsSelection = selected.value !== null && (!isNewSearch || bySymbol.has(selected.value.symbol))
    if (!keepsSelection) selected.value = instruments.value[0] ?? null
  }

  function clearRows() {
    instruments.value = []
    total.value = 0
  }

  async function loadInstruments(load: Load = 'first') {
    if (load === 'more' && (nextOffset.value === null || status.value !== 'idle')) return
    unansweredLoad = load
    if (!visit.isActive.value) return

    searchDelay.cancel()
    const isWanted = guard.begin()
    status.value = 'loading'
    error.value = ''
    try {
      await readPage(load, isWanted)
    } catch (failure) {
      if (!isWanted()) return
      error.value = failureText(failure, '行情列表加载失败')
      if (listedKey.value !== searchKey.value) clearRows()
    }
    if (!isWanted()) return
    status.value = 'idle'
    unansweredLoad = null
  }

  function stop() {
    searchDelay.cancel()
    guard.cancel()
    status.value = 'idle'
  }

  function search(text: string) {
    stop()
    query.value = text
    pendingSymbol = ''
    nextOffset.value = null
    unansweredLoad = 'first'
    if (!visit.isActive.value) return
    status.value = 'waiting'
    searchDelay.restart()
  }

  function switchMarket(other: Market) {
    selected.value = null
    market.value = other
    error.value = ''
    clearRows()
    search('')
  }

  visit.onStart(() => (unansweredLoad || instruments.value.length === 0) && loadInstruments(unansweredLoad ?? 'first'))
  visit.onEnd(stop)
  onScopeDispose(stop)

  return reactive({
    market,
    query,
    instruments,
    listedKey,
    total,
    hasMore: computed(() => nextOffset.value !== null),
    selected,
    status,
    error,
    loadInstruments,
    search,
    switchMarket,
    selectInstrument,
    noteContract,
  })
}
