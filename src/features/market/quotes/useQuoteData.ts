/*
 * Loads the quote figures that come by request and joins them with the live day. Each area has its
 * own guard, data and error, so one can fail while the others go on. `record`, `book` and
 * `referencePrice` are computed from the loaded areas and `live.day`, and follow whichever
 * changes.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { marketApi } from '@/services/api/operations/market'
import type { MarketSnapshot } from '@/services/api/records/market'
import type { MarketScope } from '../marketScope'
import type { Selection } from './liveDay'
import { liveQuoteSnapshot } from './liveQuoteSnapshot'
import { normalizeCloseQuote } from './marketQuote'
import { bookStatus, newerQuote, referencePriceOf } from './sources'
import type { LiveFeed } from './useLiveDay'

/** Snapshot, closing quote and context, each of which fails and is retried alone, joined with the live quotes. */
export function useQuoteData({ visit, selection, period, isLive, quoteKey }: MarketScope, live: LiveFeed) {
  function area<Value>(
    failureText: string,
    read: (of: Selection) => Promise<Value>,
    onRead?: (value: Value, of: Selection) => void,
  ) {
    const guard = visit.createGuard()
    const data = shallowRef<Value | null>(null)
    const error = ref('')

    async function load() {
      const of = selection.value
      if (!of || !isLive.value) return
      const isWanted = guard.begin()
      try {
        const reply = await read(of)
        // Asked again after the wait, here and in the catch, so an outcome that is no longer
        // wanted touches neither data nor error.
        if (!isWanted()) return
        data.value = reply
        error.value = ''
        onRead?.(reply, of)
      } catch {
        // The data stays as it was: a failed reload shows the error beside the last figures, and
        // the next success clears it.
        if (isWanted()) error.value = failureText
      }
    }

    function forget() {
      guard.cancel()
      data.value = null
      error.value = ''
    }

    watch(quoteKey, forget, { flush: 'sync' })
    return { data, error, load }
  }

  const snapshot = area('报价摘要读取失败', of => marketApi.snapshot(of.market, of.instrument.symbol))
  const context = area('资料读取失败', of => marketApi.context(of.market, of.instrument.symbol))
  const close = area('收盘盘口暂不可用', async ({ market, instrument }) =>
    normalizeCloseQuote(await marketApi.closeQuote(market, instrument.symbol), market, instrument),
  )
  // The reply is handed to the live day, and `record` and `referencePrice` read it from there, not
  // from this area's data.
  const intraday = area('', of => marketApi.intraday(of.market, of.instrument.symbol), live.takeIntraday)

  /** With the intraday period the chart's own load brings the minute bars. */
  function loadQuoteData() {
    const areas = period.value === 'intraday' ? [snapshot, context, close] : [snapshot, context, close, intraday]
    // `load` catches a failed read itself, so one failure does not reject the whole and the other
    // areas are still waited for.
    return Promise.all(areas.map(one => one.load()))
  }

  const market = computed(() => selection.value?.market ?? 'stock')
  const referencePrice = computed(() => referencePriceOf(live.day, close.data.value, snapshot.data.value, market.value))
  const book = computed(() => newerQuote(live.day.bookQuote, close.data.value))
  const record = computed<MarketSnapshot>(() => {
    const { liveQuote, minuteBars, intraday } = live.day
    const closeQuote = close.data.value
    // A closing quote may hold only a book. With a live quote at time 1000 and a closing one at
    // 2000 without a price, `book` takes the closing one, but the record keeps the live price.
    const quote = newerQuote(liveQuote, closeQuote?.price ? closeQuote : null)
    const date = intraday?.trading_date
    return (
      liveQuoteSnapshot(snapshot.data.value, quote, minuteBars, date, referencePrice.value, market.value, live.now) ??
      {}
    )
  })

  return reactive({
    record,
    referencePrice,
    book,
    bookStatus: computed(() => bookStatus(book.value, live.isConnected, live.now)),
    context: context.data,
    snapshotError: snapshot.error,
    bookError: close.error,
    contextError: context.error,
    loadQuoteData,
    loadSnapshot: snapshot.load,
    loadBook: close.load,
    loadContext: context.load,
  })
}
