import { AppConfig } from '@/platform/config'
import { openSocket, type Socket, type SocketListener } from '@/platform/network/socket'
import { apiRequest, credentialHeaders } from '@/services/api/http'
import { isRecord } from '@/utils/values'
import { realtimeAddress } from './address'
import { systemClock, type Clock } from './clock'

/** Each option replaces one default; a function that returns nothing falls back to it. */
export interface RealtimeOptions {
  url?: string
  ticket?(): string | Promise<string> | undefined
  socket?(address: string, protocols: string[], listener: SocketListener): Socket | undefined
  /** The access token of the signed-in user. */
  credential?(): string | undefined
  /** A number in [0, 1). */
  random?(): number | undefined
  clock?: Clock
}

async function requestTicket(): Promise<unknown> {
  const reply = await apiRequest<unknown>('/api/mobile/realtime-ticket', { method: 'POST' })
  return isRecord(reply) ? reply.ticket : undefined
}

/** Everything that the client takes from the world around it. */
export function resolveOptions(options: RealtimeOptions) {
  const token = () => options.credential?.() ?? credentialHeaders().Authorization ?? ''
  return {
    clock: options.clock ?? systemClock,
    address: () => options.url ?? realtimeAddress(AppConfig),
    ticket: () => options.ticket?.() ?? requestTicket(),
    token,
    /** Whose data it is. Signing in again gives the same user another token. */
    user: () => options.credential?.() ?? credentialHeaders().uid ?? token(),
    random: () => options.random?.() ?? Math.random(),
    socket: (url: string, protocols: string[], listener: SocketListener) =>
      options.socket?.(url, protocols, listener) ??
      openSocket({ url, protocols, headers: credentialHeaders() }, listener),
  }
}

export type Surroundings = ReturnType<typeof resolveOptions>
