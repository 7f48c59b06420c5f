/**
 * Calls the listeners that are there now; they may add and remove listeners meanwhile. One that throws must not
 * cost the others an event that will not come again, nor the client its reconnect.
 */
export function notify<T>(listeners: Iterable<(value: T) => void>, value: T): void {
  for (const listener of [...listeners]) {
    try {
      listener(value)
    } catch (error) {
      console.error('[realtime] a listener failed', error)
    }
  }
}
