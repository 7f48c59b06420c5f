import { attempt } from '@/utils/attempt'

function at(this: ArrayLike<unknown>, index: unknown): unknown {
  const offset = Math.trunc(Number(index)) || 0
  const position = offset < 0 ? this.length + offset : offset
  return position >= 0 && position < this.length ? this[position] : undefined
}

/** Gives lists and texts `at`, which the native Android engine lacks. Not enumerable, or `for…in` would meet it. */
export function installElementAt(): void {
  for (const prototype of [Array.prototype, String.prototype]) {
    attempt(() =>
      Object.defineProperty(prototype, 'at', { value: at, writable: true, configurable: true, enumerable: false }),
    )
  }
}
