import { invalid } from './body'

/** A page of a list that grows at its front. The cursor is the id of the last record delivered. */
export function pageAfter<Item extends { id?: string }>(items: Item[], cursor: string | null, limit: number) {
  const start = cursor ? items.findIndex(item => item.id === cursor) + 1 : 0
  if (cursor && start === 0) throw invalid('cursor')
  const page = items.slice(start, start + limit)
  return { page, next_cursor: start + limit < items.length ? page[page.length - 1].id : null }
}
