import { createHash } from 'node:crypto'

/** The same names give the same series. Each purpose takes its own, so that one does not shift the draws of another. */
export function createRandom(...names: (string | number)[]) {
  let draws = 0

  function fraction(): number {
    draws += 1
    return createHash('md5').update(`${names}:${draws}`).digest().readUInt32BE() / 2 ** 32
  }

  const below = (limit: number) => Math.floor(fraction() * limit)
  return {
    below,
    chance: (probability: number) => fraction() < probability,
    pick: <Item>(items: readonly Item[]) => items[below(items.length)],
  }
}
