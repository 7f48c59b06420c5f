const ROUNDS = 7

/** Does its work once. It may answer the milliseconds that count, where those are not the whole call's. */
type Contender = () => unknown

/**
 * Runs the contenders in turn and gives each one's fastest round, in ms: other processes and the garbage collector only
 * ever add time. The first round warms up and does not count.
 */
export async function compareInTurn(contenders: Contender[], rounds = ROUNDS): Promise<number[]> {
  const fastest = contenders.map(() => Infinity)
  for (let round = 0; round <= rounds; round++) {
    for (const [index, run] of contenders.entries()) {
      const start = performance.now()
      const outcome = await run()
      const ms = typeof outcome === 'number' ? outcome : performance.now() - start
      if (round > 0) fastest[index] = Math.min(fastest[index], ms)
    }
  }
  return fastest
}

/** Prints a ratio with its bound. One above the bound fails `npm run bench`. */
export function report(name: string, ms: number, referenceMs: number, limit: number): void {
  const ratio = ms / referenceMs
  const verdict = ratio <= limit ? 'ok' : 'TOO SLOW'
  console.log(
    `${name}: ${ratio.toFixed(2)} (${ms.toFixed(2)} ms / ${referenceMs.toFixed(2)} ms; at most ${limit}) ${verdict}`,
  )
  if (ratio > limit) process.exitCode = 1
}
