import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer, type WebSocket } from 'ws'
import { API_PREFIX, type Routes } from '../core/routes'
import { refuseUpgrade, serveUpgrades } from '../core/upgrades'
import { Connection } from './connection'
import { createDisturbances, type DisturbanceSwitches } from './disturbances'
import { createTickets } from './tickets'
import type { Accounts, ChannelFamily, ChannelServer, Command } from './types'

export type { ChannelFamily, ChannelServer, Command, EventFrame, Subscription } from './types'

const SOCKET_PATH = `${API_PREFIX}mobile/ws`
const PROTOCOL = 'mirt-mobile-v2'
const TICKET_PREFIX = 'mirt-ticket.'
const SIGN_IN_EXPIRED = 4401

export interface Realtime extends DisturbanceSwitches {
  /** Makes an area the source of a channel family. Big events go out in chunks by themselves. */
  serve(family: ChannelFamily, server: ChannelServer): void
  close(): void

  /** Every command received so far, of all connections, in order. */
  readonly commands: Command[]
  /** The number of open connections. */
  readonly connectionCount: number
  /** The channels being served now, once for each connection that has subscribed them. */
  readonly channels: string[]
  closeAll(code: number): void
  /** Ends every connection without a close frame, as a lost network does. */
  cutAll(): void
  /** To every connection: a text as it stands, a buffer as a binary frame, anything else as JSON. */
  sendRaw(frame: string | Buffer | object): void
}

interface RealtimeSetup {
  routes: Routes
  server: Server
  accounts: Accounts
}

function offeredProtocols(request: IncomingMessage): string[] {
  return (request.headers['sec-websocket-protocol'] ?? '').split(',').map(name => name.trim())
}

/** The realtime endpoint: tickets, the socket, and the channels that the areas serve over it. */
export function createRealtime({ routes, server, accounts }: RealtimeSetup): Realtime {
  const tickets = createTickets()
  const disturbances = createDisturbances()
  const servers = new Map<string, ChannelServer>()
  const commands: Command[] = []
  const connections = new Set<Connection>()
  const sockets = new WebSocketServer({ noServer: true, handleProtocols: () => PROTOCOL })

  function accept(socket: WebSocket, token: string): void {
    socket.on('error', () => socket.terminate())
    const user = accounts.userOfToken(token)
    // A browser cannot read why an upgrade was refused, so an ended sign-in is told by a close code.
    if (!user) return socket.close(SIGN_IN_EXPIRED)

    const connection = new Connection(socket, user, { servers, disturbances, commands })
    connections.add(connection)
    socket.on('close', () => connections.delete(connection))
  }

  function upgrade(request: IncomingMessage, stream: Duplex, head: Buffer): void {
    const protocols = offeredProtocols(request)
    if (!protocols.includes(PROTOCOL)) return refuseUpgrade(stream, '400 Bad Request')

    const ticket = protocols.find(name => name.startsWith(TICKET_PREFIX))?.slice(TICKET_PREFIX.length)
    const token = ticket && tickets.redeem(ticket)
    if (!token) return refuseUpgrade(stream, '401 Unauthorized')
    sockets.handleUpgrade(request, stream, head, socket => accept(socket, token))
  }

  function cutAll(): void {
    for (const connection of connections) connection.cut()
  }

  routes.add('POST', 'mobile/realtime-ticket', ({ headers }) => ({
    ticket: tickets.issue(headers.authorization ?? ''),
  }))
  const stopServing = serveUpgrades(server, SOCKET_PATH, upgrade)

  return {
    ...disturbances.switches,
    commands,
    cutAll,
    get connectionCount() {
      return [...connections].filter(connection => connection.isOpen).length
    },
    get channels() {
      return [...connections].flatMap(connection => connection.channels)
    },
    serve(family, channelServer) {
      servers.set(family, channelServer)
    },
    closeAll(code) {
      for (const connection of connections) connection.close(code)
    },
    sendRaw(frame) {
      for (const connection of connections) connection.send(frame)
    },
    close() {
      stopServing()
      cutAll()
      sockets.close()
    },
  }
}
