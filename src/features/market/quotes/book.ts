/*
 * Reads five levels for each side through a lookup that the caller supplies, so that differently
 * shaped payloads get the same number checks, and tells whether the result holds anything.
 */
import { toNonNegativeOrNull, toPositiveOrNull } from './looseValues'
import type { MarketBook, MarketBookLevel } from './types'

const BookLevels = [1, 2, 3, 4, 5]

type BookSide = 'ask' | 'bid'

/** `read` finds the price and the volume of one level, in whatever form they came. */
export function readBook(read: (side: BookSide, level: number) => [price: unknown, volume: unknown]): MarketBook {
  function levelOf(side: BookSide, level: number): MarketBookLevel {
    const [price, volume] = read(side, level)
    return { price: toPositiveOrNull(price), volume: toNonNegativeOrNull(volume) }
  }
  return { asks: BookLevels.map(level => levelOf('ask', level)), bids: BookLevels.map(level => levelOf('bid', level)) }
}

/**
 * A price of 0 becomes null but a volume of 0 stays, so a lone zero volume still counts.
 */
export function hasBookLevels({ asks, bids }: MarketBook): boolean {
  return [...asks, ...bids].some(level => level.price !== null || level.volume !== null)
}
