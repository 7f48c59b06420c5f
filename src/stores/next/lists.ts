/** One item per key: at the place of its first occurrence, with the record of its last. */
export function uniqueBy<T>(items: readonly T[], keyOf: (item: T) => string): T[] {
  return [...new Map(items.map(item => [keyOf(item), item])).values()]
}

export function copiesOf<T extends object>(items: readonly T[]): T[] {
  return items.map(item => ({ ...item }))
}
