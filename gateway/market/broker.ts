/** The market's STOMP 1.2 broker. It asks for no credentials. */
import type { Server } from 'node:http'
import { WebSocketServer, type WebSocket } from 'ws'
import { refuseUpgrade, serveUpgrades } from '../core/upgrades'

/**
 * One number drives both the timer that sends beats and the interval announced in the CONNECTED
 * frame, so the promise and the practice change together.
 */
const HEART_BEAT_MS = 20_000

/**
 * Upgrades on /ws-native become entries in a shared map of connections; frames from clients edit
 * that map, and publishing reads it. The switches for withholding and refusing are looked up at
 * the moment a frame or an upgrade arrives, so flipping one leaves earlier connections as they
 * were.
 */
export function createBroker(server: Server) {
  const sockets = new WebSocketServer({ noServer: true, handleProtocols: () => false })
  /** For each connection: its topics by subscription id. */
  const connections = new Map<WebSocket, Map<string, string>>()
  const frames: string[] = []
  let withholdsConnected = false
  let refusesConnections = false
  let messageCount = 0

  // The command is the frame's first line. A header that is absent reads as an empty string.
  // Subscribing again under an id that is in use replaces its topic, and unsubscribing needs the
  // id alone.
  function receive(socket: WebSocket, frame: string) {
    frames.push(frame)
    const header = (name: string) => new RegExp(`^${name}:(.*)$`, 'm').exec(frame)?.[1] ?? ''
    const [command] = frame.split('\n')
    if (command === 'SUBSCRIBE') connections.get(socket)?.set(header('id'), header('destination'))
    if (command === 'UNSUBSCRIBE') connections.get(socket)?.delete(header('id'))
    if (command === 'CONNECT' && !withholdsConnected) {
      socket.send(`CONNECTED\nversion:1.2\nheart-beat:${HEART_BEAT_MS},${HEART_BEAT_MS}\n\n\0`)
    }
  }

  // The empty subscription map goes in before the message listener, so a first SUBSCRIBE already
  // finds its place. An error terminates the socket, and the close that follows removes the entry.
  function accept(socket: WebSocket) {
    connections.set(socket, new Map())
    socket.on('message', data => receive(socket, String(data)))
    socket.on('error', () => socket.terminate())
    socket.on('close', () => connections.delete(socket))
  }

  const sendRaw = (message: string | Buffer) => connections.forEach((_, socket) => socket.send(message))
  const dropAll = () => connections.forEach((_, socket) => socket.terminate())

  // A lone newline is STOMP's heart-beat. It also goes to connections that have not sent CONNECT
  // yet.
  const heartBeat = setInterval(() => sendRaw('\n'), HEART_BEAT_MS)
  const stopServing = serveUpgrades(server, '/ws-native', (request, stream, head) => {
    if (refusesConnections) refuseUpgrade(stream, '503 Service Unavailable')
    else sockets.handleUpgrade(request, stream, head, accept)
  })

  return {
    publish(topic: string, payload: object): void {
      for (const [socket, subscriptions] of connections) {
        // STOMP delivers per subscription, so a connection with two ids on one topic gets two
        // messages, each with its own id and number.
        for (const [id, destination] of subscriptions) {
          if (destination !== topic) continue
          const head = `MESSAGE\nsubscription:${id}\nmessage-id:${++messageCount}\ndestination:${topic}`
          socket.send(`${head}\n\n${JSON.stringify(payload)}\0`)
        }
      }
    },
    /** Everything received so far, of all connections. */
    frames,
    /** The topics that are subscribed now. */
    topics: () => [...connections.values()].flatMap(subscriptions => [...subscriptions.values()]),
    connectionCount: () => connections.size,
    /** To every connection, as it stands: half a frame, or two. */
    sendRaw,
    /** Without a close frame, as a lost network does. */
    dropAll,
    // A CONNECT that arrives while this is on stays unanswered: turning it off later sends nothing
    // for it.
    withholdConnected: (isOn = true) => void (withholdsConnected = isOn),
    refuseConnections: (isOn = true) => void (refusesConnections = isOn),
    // Upgrades stop before the connections are dropped, so none can join in between and outlive
    // the broker.
    close(): void {
      clearInterval(heartBeat)
      stopServing()
      dropAll()
      sockets.close()
    },
  }
}
