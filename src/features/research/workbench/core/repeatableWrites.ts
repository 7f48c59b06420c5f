import { newRequestId } from '@/services/api/requestId'

interface Entry {
  key: string
  requestId: string
  confirmed?: { reply: unknown }
}

export type RepeatableWrites = ReturnType<typeof createRepeatableWrites>

/** Lets the user press again after any failure without anything being made twice. */
export function createRepeatableWrites(accountGeneration: () => number) {
  const entries = new Map<string, Entry>()

  function requestEntry(name: string, body: unknown): Entry {
    const key = JSON.stringify([accountGeneration(), body])
    const known = entries.get(name)
    if (known?.key === key) return known
    const entry = { key, requestId: newRequestId() }
    entries.set(name, entry)
    return entry
  }

  /** The same body is sent under the same request id, and not again once it was answered. */
  async function sendOnce<Reply>(name: string, body: unknown, send: (requestId: string) => Promise<Reply>) {
    const entry = requestEntry(name, body)
    entry.confirmed ??= { reply: await send(entry.requestId) }
    return entry.confirmed.reply as Reply
  }

  /** Only once every step after the write has succeeded too. */
  function forget(name: string) {
    entries.delete(name)
  }

  return { sendOnce, forget }
}
