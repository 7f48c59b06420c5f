/** Chance that is the same on every machine and at every start. */

export function seedOf(text: string): number {
  let hash = 2166136261
  for (let index = 0; index < text.length; index += 1) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  return hash >>> 0
}

/** The draw at one position of a seed's sequence, from 0 up to 1. Needs none of the draws before it. */
export function uniform(seed: number, position: number): number {
  let bits = seed + Math.imul(position + 1, 0x9e3779b9)
  bits = Math.imul(bits ^ (bits >>> 16), 0x85ebca6b)
  bits = Math.imul(bits ^ (bits >>> 13), 0xc2b2ae35)
  return ((bits ^ (bits >>> 16)) >>> 0) / 2 ** 32
}

/** A draw with mean 0 and deviation 1 whose tails are heavier than a bell curve's, as those of returns are. */
export function shock(seed: number, position: number): number {
  const draw = uniform(seed, position) * 0.9998 + 0.0001
  return 0.5513 * Math.log(draw / (1 - draw))
}
