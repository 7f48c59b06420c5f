import type { RealtimeConnection } from './realtimeConnection'

let client: RealtimeConnection | undefined
let clearCount = 0

/** Nobody needs the realtime client before signing in, so the web fetches it with the first connection. */
export const realtimeConnection: RealtimeConnection = {
  async connect() {
    const clearsBefore = clearCount
    client ??= (await import('@/services/realtime/realtimeClient')).realtimeClient
    // The user may have signed out while the code was on its way.
    if (clearsBefore === clearCount) await client.connect()
  },
  resume: async () => client?.resume(),
  suspend: () => client?.suspend(),
  clear() {
    clearCount++
    client?.clear()
  },
}
