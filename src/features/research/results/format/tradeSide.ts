/** Backtest engines name the direction of a trade in many ways, in English and in Chinese. */
import { NO_VALUE } from '@/utils/text'
import { objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { firstPresent, trimmedText, valueText } from './looseValues'

/**
 * Without a tone the word was recognized neither as buying nor as selling; the label then still
 * shows it as it was sent.
 */
interface TradeSide {
  label: string
  tone?: 'positive' | 'negative'
}

const FuturesMarkets = ['future', 'futures', '期货']
/**
 * Tested only against normalized words, so "Long Position" arrives as "longposition". The anchors
 * demand a whole word: a longer text that merely contains "buy" gets no tone here.
 */
const BUYING_WORD = /^(?:buy|purchase|long|longposition|[买買][入进進开開平]?|多[头頭]?)$/
const SELLING_WORD = /^(?:sell|sale|short|shortposition|[卖賣][出开開平]?|空[头頭]?)$/

function normalized(word: unknown): string {
  return trimmedText(word)
    .toLowerCase()
    .replace(/[\s_-]/g, '')
}

/**
 * The opening or closing may stand in a field of its own or inside the side, so both are searched:
 * "buy_open" normalizes to "buyopen" and gives 买开 with no offset at all. A bare "buy" yields
 * undefined, and the caller falls back to the word as sent.
 */
function futuresSide(trade: UnknownRecord): TradeSide | undefined {
  const side = normalized(firstPresent(trade, ['side', 'action', 'direction']))
  const effect = normalized(firstPresent(trade, ['offset', 'position_effect', 'open_close']))
  const isOpening = /^(?:open|开仓?$)/.test(effect) || /open|开仓|开$/.test(side)
  const isClosing = /^(?:close|closing$|平[仓今昨]?$)/.test(effect) || /close|平仓|平$/.test(side)
  const isBuying = /buy|买|^long$/.test(side)
  const isSelling = /sell|卖|^short$/.test(side)

  // Opening is asked before closing, so a trade that matches both counts as opening.
  if (isBuying && isOpening) return { label: '买开', tone: 'positive' }
  if (isSelling && isOpening) return { label: '卖开', tone: 'negative' }
  if (isSelling && isClosing) return { label: '卖平', tone: 'negative' }
  if (isBuying && isClosing) return { label: '买平', tone: 'positive' }
  return undefined
}

function cashSide(trade: UnknownRecord): TradeSide | undefined {
  const side = normalized(firstPresent(trade, ['side', 'action', 'direction', 'offset']))
  if (/buy|买|^(?:long|purchase)$/.test(side)) return { label: '买入', tone: 'positive' }
  if (/sell|卖|^(?:short|sale)$/.test(side)) return { label: '卖出', tone: 'negative' }
  return undefined
}

/**
 * Last resort for both markets. Here `direction` is asked first, while the readers above ask
 * `side` first.
 */
function sideAsSent(trade: UnknownRecord): TradeSide {
  const word = firstPresent(trade, ['direction', 'side', 'action', 'offset'])
  const label = valueText(word) || NO_VALUE
  if (BUYING_WORD.test(normalized(word))) return { label, tone: 'positive' }
  return SELLING_WORD.test(normalized(word)) ? { label, tone: 'negative' } : { label }
}

/** A `market` of null asks the trade itself. */
export function tradeSideLabel(value: unknown, market: unknown = 'stock'): TradeSide {
  const trade = objectOrEmpty(value)
  // An undefined market has already become "stock" through the default, so only null reaches
  // `trade.market`.
  const isFutures = FuturesMarkets.includes(normalized(market ?? trade.market))
  return (isFutures ? futuresSide(trade) : cashSide(trade)) ?? sideAsSent(trade)
}
