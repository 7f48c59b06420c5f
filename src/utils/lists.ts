export function distinct<T>(items: readonly T[]): T[] {
  return [...new Set(items)]
}

/** One item per key: at the place of its first occurrence, with the record of its last. */
export function uniqueBy<T>(items: readonly T[], keyOf: (item: T, position: number) => unknown): T[] {
  return [...new Map(items.map((item, position) => [keyOf(item, position), item])).values()]
}

/** One item per key: the first. */
export function firstOfEach<T>(items: readonly T[], keyOf: (item: T) => unknown): T[] {
  const seen = new Set<unknown>()
  return items.filter(item => {
    const key = keyOf(item)
    return !seen.has(key) && seen.add(key)
  })
}

export function lastOf<T>(items: readonly T[]): T | null {
  return items[items.length - 1] ?? null
}

export function copiesOf<T extends object>(items: readonly T[]): T[] {
  return items.map(item => ({ ...item }))
}
