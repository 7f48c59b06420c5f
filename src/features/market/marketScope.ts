import { computed, type Ref } from 'vue'
import type { Market, MarketInstrument, MarketPeriod } from '@/services/api/records/market'
import { useAuthStore } from '@/stores/auth'
import type { SectionVisit } from '@/stores/sectionVisit'
import type { Selection } from './quotes/liveDay'
import { futuresContractCode } from './quotes/marketQuote'

export type MarketScope = ReturnType<typeof useMarketScope>

/** What the screen is looking at. When a key changes, everything that was loaded for it is out of date. */
export function useMarketScope(
  list: { market: Market; selected: MarketInstrument | null },
  period: Ref<MarketPeriod>,
  visit: SectionVisit,
) {
  const auth = useAuthStore()
  const selection = computed<Selection | null>(
    () => list.selected && { market: list.market, instrument: list.selected },
  )
  /** With the contract, because a future's symbol goes on when another contract becomes the dominant one. */
  const quoteKey = computed(() => {
    const { selected } = list
    return [auth.session?.user.id, list.market, selected?.symbol, selected && futuresContractCode(selected)].join(':')
  })

  return {
    visit,
    selection,
    period,
    quoteKey,
    chartKey: computed(() => `${quoteKey.value}:${period.value}`),
    isLive: computed(() => visit.isActive.value && selection.value !== null),
  }
}
