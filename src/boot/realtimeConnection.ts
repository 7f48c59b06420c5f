import { realtimeClient } from '@/services/realtime/realtimeClient'

export type RealtimeConnection = Pick<typeof realtimeClient, 'connect' | 'resume' | 'suspend' | 'clear'>

/** The part of the realtime client that follows sign-in and the app's visibility. */
export const realtimeConnection: RealtimeConnection = realtimeClient
