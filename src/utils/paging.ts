/** Lists that are read page by page. */
import { filledText } from './values'
import { uniqueBy } from './lists'

/** An empty list has one page too. */
export function pageCountOf(total: number, pageSize: number): number {
  return Math.max(1, Math.ceil(total / pageSize))
}

/** Each id keeps the place of its first record and the content of its last. */
export function mergeById<Item extends { id?: string }>(items: readonly Item[]): Item[] {
  return uniqueBy(items, item => item.id)
}

/** Remembers the cursors sent since the first page, so that a gateway that repeats one cannot keep a list loading. */
export function createCursorTrail() {
  const sent = new Set<string>()

  /** Notes a page that has arrived (`used` is empty for the first) and answers the cursor to go on with, if any. */
  return function advance(used: string, offered: unknown): string {
    if (used) sent.add(used)
    else sent.clear()
    const cursor = filledText(offered) ?? ''
    return sent.has(cursor) ? '' : cursor
  }
}
