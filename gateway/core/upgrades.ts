/*
 * Shares one upgrade listener per server among several socket endpoints. The first serveUpgrades
 * on a server installs the listener and its map; later calls only add their path to that map, and
 * a path without an entry gets a 404.
 */
import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'

type Upgrade = (request: IncomingMessage, stream: Duplex, head: Buffer) => void

const endpointsByServer = new WeakMap<Server, Map<string, Upgrade>>()

export function refuseUpgrade(stream: Duplex, status: string): void {
  // An error event without a listener would throw, for example when the client resets the
  // connection.
  stream.on('error', () => stream.destroy())
  stream.end(`HTTP/1.1 ${status}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`, () => stream.destroy())
}

function listenForUpgrades(server: Server): Map<string, Upgrade> {
  const endpoints = new Map<string, Upgrade>()
  endpointsByServer.set(server, endpoints)
  server.on('upgrade', (request, stream, head) => {
    // The key is the whole request.url, query included.
    const upgrade = endpoints.get(request.url ?? '')
    if (upgrade) upgrade(request, stream, head)
    else refuseUpgrade(stream, '404 Not Found')
  })
  return endpoints
}

/** Gives the sockets of one path to `upgrade`. Answers the function that ends this. */
export function serveUpgrades(server: Server, path: string, upgrade: Upgrade): () => void {
  const endpoints = endpointsByServer.get(server) ?? listenForUpgrades(server)
  endpoints.set(path, upgrade)
  return () => void endpoints.delete(path)
}
