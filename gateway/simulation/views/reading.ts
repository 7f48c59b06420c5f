/*
 * Gathers what the views read from, with the books and the valuation time both taken from one
 * `now`, and cuts lists into numbered pages.
 */
import { invalid } from '../../core/body'
import type { Account } from '../account'
import type { Books } from '../books/books'

/** What a resource is read from. */
export interface Reading {
  account: Account
  books: Books
  isFutures: boolean
  now: number
  valuedAt: number
  query: URLSearchParams
}

export function readingOf(account: Account, now: number, query: URLSearchParams): Reading {
  const isFutures = account.market === 'future'
  return { account, books: account.booksAt(now), isFutures, now, valuedAt: account.valuedAt(now), query }
}

export function countIn(query: URLSearchParams, name: string, usual: number): number {
  const text = query.get(name)
  // Nine digits at most, with no sign or fraction; an empty value is refused, and only an absent
  // one takes the usual count.
  if (text !== null && !/^\d{1,9}$/.test(text)) throw invalid(name)
  return Number(text ?? usual)
}

export function numberedPage<Item>(items: Item[], query: URLSearchParams) {
  const [pageNo, pageSize] = [countIn(query, 'pageNo', 1), countIn(query, 'pageSize', 20)]
  // Pages count from 1: page 2 of size 20 is items 20 to 39 by index. A page past the end is
  // empty.
  if (pageNo === 0 || pageSize === 0) throw invalid('page')
  return {
    items: items.slice((pageNo - 1) * pageSize, pageNo * pageSize),
    total: items.length,
    totalPages: Math.max(1, Math.ceil(items.length / pageSize)),
  }
}
