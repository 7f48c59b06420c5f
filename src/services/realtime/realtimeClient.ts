import { RealtimeClient } from './client'

/** The app's one realtime connection. */
export const realtimeClient = new RealtimeClient()
