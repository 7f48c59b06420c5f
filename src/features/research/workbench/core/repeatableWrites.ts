import { isFinalRefusal } from '@/services/api/apiError'
import { newRequestId } from '@/services/api/requestId'
import type { OpenDocument } from '../document/useOpenDocument'

interface Entry {
  key: string
  requestId: string
  confirmed?: { reply: unknown }
}

export type RepeatableWrites = ReturnType<typeof createRepeatableWrites>

/** Lets the user press again after any failure without anything being made twice. */
export function createRepeatableWrites(doc: OpenDocument, accountGeneration: () => number) {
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
    if (entry.confirmed) return entry.confirmed.reply as Reply
    const isStillOpen = doc.captureDocument()
    try {
      const reply = await send(entry.requestId)
      if (isStillOpen()) entry.confirmed = { reply }
      else drop(name, entry)
      return reply
    } catch (error) {
      if (isFinalRefusal(error)) drop(name, entry)
      throw error
    }
  }

  function drop(name: string, entry: Entry) {
    if (entries.get(name) === entry) entries.delete(name)
  }

  /** Only once every step after the write has succeeded too. */
  function forget(name: string) {
    entries.delete(name)
  }

  // Opened again, the document shows what the write has made. The same wish is then a new one.
  doc.onClose(() => entries.forEach((entry, name) => entry.confirmed && entries.delete(name)))

  return { sendOnce, forget }
}
