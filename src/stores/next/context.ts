import type { GatewayApi } from '@/services/api/gatewayApi'
import type { realtimeClient } from '@/services/realtime/realtimeClient'
import type { Channels } from './channels'
import type { NextGetters } from './getters'
import type { NextState } from './state'

/** What every module of the store may use. The actions that a module needs of others it names itself. */
export interface StoreContext {
  state: NextState
  getters: NextGetters
  api: typeof GatewayApi
  realtime: typeof realtimeClient
  channels: Channels
}
