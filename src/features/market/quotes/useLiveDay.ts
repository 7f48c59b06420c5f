/*
 * Holds the live trading day of the selected instrument. Socket messages and intraday replies are
 * folded into the plain variable `folded`, and `show` copies it to the reactive `day`: at once for
 * a reply, on the next frame for a quote. A change of `quoteKey` empties the day, while a change
 * of `isLive` or `chartKey` ends the subscription and opens a new one if there is still something
 * to follow.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { useClock } from '@/components/timing/useClock'
import { onNextFrame } from '@/platform/screen/frame'
import type { MarketIntraday } from '@/services/api/records/market'
import { isRecord } from '@/utils/values'
import type { MarketScope } from '../marketScope'
import { marketSocketStateListeners, subscribeMarketTicks, type MarketSocketState } from '../marketRealtime'
import { applyIntraday, applyLiveQuote, EMPTY_DAY, type Selection } from './liveDay'
import { normalizeQuote } from './marketQuote'

const SUBSCRIPTION_ID = 'mirt-next-market'
const CLOCK_TICK_MS = 1000

/** Follows the selected instrument over the socket. Every quote is folded at once; the screen sees one a frame. */
export function useLiveDay({ selection, isLive, quoteKey, chartKey }: MarketScope) {
  const clock = useClock(CLOCK_TICK_MS, () => isLive.value)
  const day = shallowRef(EMPTY_DAY)
  const shownAt = ref(0)
  const isConnected = ref(false)
  let folded = EMPTY_DAY
  let cancelFrame: (() => void) | undefined

  function show() {
    // A frame still waiting has nothing to add, since `folded` already holds its quotes. Clearing
    // the handle lets the next quote ask for a frame again.
    cancelFrame?.()
    cancelFrame = undefined
    day.value = folded
    shownAt.value = Date.now()
  }

  function takeIntraday(reply: MarketIntraday, of: Selection) {
    folded = applyIntraday(folded, reply, of)
    show()
  }

  function takePayload(payload: unknown, of: Selection) {
    if (!isRecord(payload) || Array.isArray(payload.data)) return
    const quote = normalizeQuote(isRecord(payload.data) ? payload.data : payload, of.market, of.instrument)
    if (!quote) return
    folded = applyLiveQuote(folded, quote, of, Date.now())
    // A frame already asked for is kept: ten quotes before it lead to one `show`, which reads the
    // result of all ten.
    cancelFrame ??= onNextFrame(show)
  }

  function startMarketRealtime(of: Selection) {
    const key = chartKey.value
    const noteState = (state: MarketSocketState) => (isConnected.value = state === 'connected')
    const release = subscribeMarketTicks({
      id: SUBSCRIPTION_ID,
      market: of.market === 'future' ? 'future' : 'stock',
      symbol: of.instrument.symbol,
      underlyingSymbol: of.instrument.underlying_symbol,
      assetType: of.market === 'etf' ? 'etf' : undefined,
      // The watcher that releases this subscription runs later than the change of `chartKey`
      // itself, so a message in between is dropped by comparing keys.
      rawListener: payload => isLive.value && key === chartKey.value && takePayload(payload, of),
    })
    marketSocketStateListeners.add(noteState)

    return function stopMarketRealtime() {
      // In this order, so that the listener still hears that the socket has closed.
      release()
      marketSocketStateListeners.delete(noteState)
    }
  }

  function forget() {
    folded = EMPTY_DAY
    show()
  }

  watch(quoteKey, forget, { flush: 'sync' })
  watch([isLive, chartKey], (_now, _before, onCleanup) => {
    if (isLive.value && selection.value) onCleanup(startMarketRealtime(selection.value))
  })
  onScopeDispose(() => cancelFrame?.())

  // The clock ticks once a second, so by it alone a quote that has just come would lie in the future.
  const now = computed(() => Math.max(clock.value, shownAt.value))
  return reactive({ day, now, isConnected, takeIntraday })
}

export type LiveFeed = ReturnType<typeof useLiveDay>
