/*
 * Handles one client's socket: it reads commands, ties subscribed channels to the servers that
 * feed them, and sends their events. A server gets a `send` function and returns a release
 * function, which is kept under the channel's name until the channel is unsubscribed or the socket
 * ends. Each event passes a size check, is chunked if need be, and then meets its fate from the
 * disturbances shared by all connections.
 */
import type { WebSocket } from 'ws'
import { Refusal, type User } from '../core/routes'
import { CHUNK_BYTES, chunkFrames, MAX_FRAME_BYTES } from './chunks'
import type { Disturbances } from './disturbances'
import type { ChannelServer, Command, EventFrame } from './types'

/**
 * The part before the colon picks the server, the part after it is handed to that server as the
 * id.
 */
const CHANNEL_NAME = /^([a-z-]+):([A-Za-z0-9._-]{1,160})$/
const POLICY_VIOLATION = 1008

interface ConnectionContext {
  servers: ReadonlyMap<string, ChannelServer>
  disturbances: Disturbances
  commands: Command[]
}

function parseCommand(text: string): Command | undefined {
  try {
    const command = JSON.parse(text)
    // A field may be absent but not null. For the text "null" the first access throws, which the
    // catch turns into undefined too.
    const isWellFormed =
      typeof command.type === 'string' &&
      (command.channel === undefined || typeof command.channel === 'string') &&
      (command.cursor === undefined || typeof command.cursor === 'string') &&
      (command.after === undefined || Number.isSafeInteger(command.after))
    return isWellFormed ? command : undefined
  } catch {
    return undefined
  }
}

/** One client's socket with the channels it has subscribed. */
export class Connection {
  private readonly releases = new Map<string, () => void>()
  /**
   * Set while a deliberate cut is under way, when the socket itself still counts as open.
   */
  private isCut = false

  constructor(
    private readonly socket: WebSocket,
    private readonly user: User,
    private readonly context: ConnectionContext,
  ) {
    socket.on('message', data => this.receive(String(data)))
    socket.on('close', () => this.releaseAll())
    if (!context.disturbances.modes.withholdsHello) this.send({ type: 'hello', protocol: 2 })
  }

  get isOpen(): boolean {
    return !this.isCut && this.socket.readyState === this.socket.OPEN
  }

  get channels(): string[] {
    return [...this.releases.keys()]
  }

  /** A text goes out as it stands, a buffer as a binary frame, anything else as JSON. */
  send(frame: string | Buffer | object): void {
    if (!this.isOpen) return
    this.socket.send(typeof frame === 'string' || Buffer.isBuffer(frame) ? frame : JSON.stringify(frame))
  }

  close(code: number): void {
    this.socket.close(code)
    // Servers are released at once, without waiting for the close event. When that event comes,
    // nothing is left to release.
    this.releaseAll()
  }

  /** Ends the connection without a close frame, as a lost network does. */
  cut(): void {
    this.socket.terminate()
    this.releaseAll()
  }

  private receive(text: string): void {
    if (!this.isOpen) return
    const command = parseCommand(text)
    if (!command) return this.close(POLICY_VIOLATION)

    // Recorded before it is carried out, so commands that fail or get no answer are listed as
    // well. Malformed ones are not.
    this.context.commands.push(command)
    const { type, channel = '' } = command
    if (type === 'subscribe') this.subscribe(channel, command)
    else if (type === 'unsubscribe') this.unsubscribe(channel)
    else if (type === 'ping' && !this.context.disturbances.modes.withholdsPongs) this.send({ type: 'pong' })
  }

  private subscribe(channel: string, { after, cursor }: Command): void {
    // Subscribing again replaces the old subscription, which is released first so that no event
    // arrives twice. It stays gone even if the new one fails.
    this.unsubscribe(channel)
    const [, family, id] = CHANNEL_NAME.exec(channel) ?? []
    const serve = this.context.servers.get(family)
    if (!serve) return this.send({ type: 'error', code: 'CHANNEL_NOT_FOUND', channel })

    // Each subscription has its own flag, so a server that still sends after its release reaches
    // nobody, even when the channel has been subscribed anew.
    let isSubscribed = true
    const send = (event: string, data: object) => {
      if (isSubscribed) this.sendEvent({ type: 'event', channel, event, data })
    }
    try {
      // The server may send from within this call, for instance to replay events, because the flag
      // is already set.
      const release = serve({ user: this.user, id, after, cursor, send })
      this.releases.set(channel, () => {
        isSubscribed = false
        release()
      })
    } catch (error) {
      // The server may have passed `send` on before it threw; this silences it.
      isSubscribed = false
      this.reportFailure(channel, error)
    }
  }

  private reportFailure(channel: string, error: unknown): void {
    // A refusal is told to the client with its code and message. Any other error is logged here,
    // and the client learns only a general code.
    if (error instanceof Refusal) return this.send({ type: 'error', code: error.code, message: error.message, channel })
    console.error(`Serving ${channel} failed`, error)
    this.send({ type: 'error', code: 'INTERNAL_ERROR', channel })
  }

  private unsubscribe(channel: string): void {
    this.releases.get(channel)?.()
    this.releases.delete(channel)
  }

  private releaseAll(): void {
    // `channels` is a fresh array, so entries can be deleted during the loop.
    for (const channel of this.channels) this.unsubscribe(channel)
  }

  private sendEvent(event: EventFrame): void {
    if (!this.isOpen) return
    const text = JSON.stringify(event)
    const size = Buffer.byteLength(text)
    // Sizes are in bytes, not characters. An oversized event is replaced by an error before its
    // fate is asked, so it uses up no rule.
    if (size > MAX_FRAME_BYTES) return this.send({ type: 'error', code: 'EVENT_TOO_LARGE', channel: event.channel })

    const { modes, takeFate } = this.context.disturbances
    // An event of 40,000 bytes makes two chunks, and with the begin and end frames four frames in
    // all.
    const isChunked = size > CHUNK_BYTES || modes.chunksEverything
    const frames = isChunked ? chunkFrames(text).map(frame => JSON.stringify(frame)) : [text]
    // Asking can use up a rule, so it is done just once for an event, not for each frame.
    switch (takeFate(event)) {
      case 'send':
        return this.sendAll(frames)
      case 'repeat':
        return this.sendAll([...frames, ...frames])
      case 'cut':
        return this.cutHalfwayThrough(frames)
      case 'skip':
        return
    }
  }

  private sendAll(frames: string[]): void {
    for (const frame of frames) this.send(frame)
  }

  private cutHalfwayThrough(frames: string[]): void {
    // Of four frames two go out whole and the third is halved. A single frame gives 0, so only its
    // first half goes out.
    const middle = Math.floor(frames.length / 2)
    this.sendAll(frames.slice(0, middle))
    // Must follow the whole frames, since `send` drops everything once this is set.
    this.isCut = true
    const firstHalf = frames[middle].slice(0, frames[middle].length / 2)
    // The message is left unfinished, and the socket is ended only after this piece has been
    // handled.
    this.socket.send(firstHalf, { fin: false }, () => this.cut())
  }
}
