/*
 * Supplies the wording of the library lists: the names of each kind, the market choices of the
 * filter and the facts under a row's title.
 */
import { MarketLabels } from '@/features/research/results/format/labels'
import type { AssetPreview } from '@/features/research/results/assetPreview'
import { NO_VALUE } from '@/utils/text'

export const Libraries = {
  factor: { title: '因子库', noun: '因子', runWord: '分析', icon: 'factors' },
  strategy: { title: '策略库', noun: '策略', runWord: '回测', icon: 'strategies' },
}

export const ALL_MARKETS = 'all'

/**
 * Leaves out the "all" choice, so that `itemFacts` can't mistake it for an item's market.
 */
const Markets = ['stock', 'etf', 'future'].map(value => ({ value, label: MarketLabels[value] }))

export const MarketFilters = [{ value: ALL_MARKETS, label: '全部' }, ...Markets]

/**
 * Zero is a real count and is shown as 0; null and negative counts become `NO_VALUE`.
 */
const countText = (count: number | null) => (count !== null && count >= 0 ? String(count) : NO_VALUE)

/** What a row tells under its title. */
export function itemFacts(market: string, { runCount, versionCount }: AssetPreview, runWord: string): string[] {
  return [
    Markets.find(known => known.value === market)?.label ?? NO_VALUE,
    `${countText(runCount)} 次${runWord}`,
    `${countText(versionCount)} 个版本`,
  ]
}
