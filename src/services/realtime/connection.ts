/*
 * Runs one socket from its opening to its closing and tells an owner what arrives. The phase goes
 * from greeting to ready at an acceptable hello and ends at closed, which it never leaves. Chunked
 * frames pass through the assembly and return as joined text, while whole frames are handled
 * directly. A failure goes through one method that closes first and then reports, so the owner
 * hears of at most one.
 */
import type { Socket, SocketListener } from '@/platform/network/socket'
import { ChunkAssembly } from './chunkAssembly'
import type { CancelTimer, Clock } from './clock'
import { failureOfClose, failureOfErrorFrame, fatalFailure, passingFailure, type Failure } from './failures'
import { startHeartbeat, type Heartbeat } from './heartbeat'
import { parseFrame, type ErrorFrame, type EventFrame, type Frame } from './parseFrame'

/**
 * Covers the whole way from opening the socket to the hello, not just the socket's own opening.
 */
const HANDSHAKE_MS = 15_000

/**
 * Carries no request id, because sending adds a new one to each command.
 */
export type Command =
  | { type: 'subscribe'; channel: string; after?: number; cursor?: string }
  | { type: 'unsubscribe'; channel: string }
  | { type: 'ping' }

interface ConnectionOwner {
  clock: Clock
  nextRequestId(): string
  /** Asked before each frame is read; false drops it. */
  admitFrame(): boolean
  onHello(): void
  onEvent(frame: EventFrame): void
  onChannelError(channel: string, error: Error): void
  /** The connection has closed itself by then. */
  onFailure(failure: Failure): void
}

/**
 * The life of one socket: handshake, heartbeat and frames. It is never opened again, and once closed it holds no
 * timer and tells its owner nothing more, so nothing of an old socket can reach into a new one.
 */
export class Connection {
  private phase: 'greeting' | 'ready' | 'closed' = 'greeting'
  private socket: Socket | null = null
  private cancelHandshake: CancelTimer | null = null
  private heartbeat: Heartbeat | null = null
  private readonly chunks: ChunkAssembly

  constructor(private readonly owner: ConnectionOwner) {
    this.chunks = new ChunkAssembly(owner.clock, {
      onText: text => this.receiveJoined(text),
      onFailure: failure => this.fail(failure),
    })
  }

  open(openSocket: (listener: SocketListener) => Socket): void {
    // The timer is set before the socket is asked for: if that call reports a failure at once,
    // closing already finds the timer and cancels it.
    this.cancelHandshake = this.owner.clock.after(HANDSHAKE_MS, () => this.fail(passingFailure('实时连接超时')))
    const socket = openSocket({
      onMessage: message => this.receive(message),
      onError: () => this.fail(passingFailure('实时连接失败')),
      onClose: code => this.fail(failureOfClose(code)),
    })
    // The platform may have refused the socket before handing it out.
    if (this.phase === 'closed') socket.close()
    else this.socket = socket
  }

  /** Before the hello a command is dropped: the hello is followed by a subscribe for every channel. */
  send(command: Command): void {
    if (this.phase !== 'ready') return
    const text = JSON.stringify({ ...command, requestId: this.owner.nextRequestId() })
    this.socket?.send(text, () => this.fail(passingFailure('实时连接发送失败')))
  }

  /**
   * Tells the owner nothing. The phase changes first, so a socket that reports its end while being
   * closed is stopped by the guard in fail.
   */
  close(): void {
    if (this.phase === 'closed') return
    this.phase = 'closed'
    this.cancelHandshake?.()
    this.heartbeat?.stop()
    this.chunks.clear()
    this.socket?.close()
  }

  /**
   * Closing comes before the report, so the owner may start a new connection from within
   * onFailure. A close event that follows an error finds the phase closed and is not reported
   * again.
   */
  private fail(failure: Failure): void {
    if (this.phase === 'closed') return
    this.close()
    this.owner.onFailure(failure)
  }

  private receive(message: string | ArrayBuffer): void {
    // The phase is tested first: a late message of a closed socket must not reach admitFrame, with
    // which the client may drop everything it holds for its user.
    if (this.phase === 'closed' || !this.owner.admitFrame()) return
    const frame = parseFrame(message)
    switch (frame.type) {
      case 'malformed':
        return this.fail(fatalFailure('实时数据格式错误'))
      case 'noise':
        return
      case 'blob.begin':
      case 'blob.chunk':
      case 'blob.end':
      case 'blob.invalid':
        return this.chunks.receive(frame)
      default:
        return this.receiveWhole(frame)
    }
  }

  /**
   * No whole frame may come between the chunks of a blob; even a pong there ends the connection,
   * and the client reconnects. Otherwise an unknown frame falls through without effect.
   */
  private receiveWhole(frame: Frame): void {
    if (this.chunks.isUnderWay) this.fail(passingFailure('实时数据分片被中断'))
    else if (frame.type === 'event') this.owner.onEvent(frame)
    else if (frame.type === 'pong') this.heartbeat?.notePong()
    else if (frame.type === 'hello') this.receiveHello(frame.speaksOurProtocol)
    else if (frame.type === 'error') this.receiveError(frame)
  }

  /**
   * Joined text must hold an event, so a hello or a pong that arrives this way is a failure.
   * Malformed text is a passing failure here, although the same in a single message is fatal.
   */
  private receiveJoined(text: string): void {
    const frame = parseFrame(text)
    if (frame.type === 'event') this.owner.onEvent(frame)
    else this.fail(passingFailure(frame.type === 'malformed' ? '实时数据格式错误' : '重组后的实时事件无效'))
  }

  /**
   * A repeated hello is ignored, otherwise a second heartbeat would start and the owner would
   * subscribe its channels again.
   */
  private receiveHello(speaksOurProtocol: boolean): void {
    if (this.phase === 'ready') return
    if (!speaksOurProtocol) return this.fail(fatalFailure('实时协议版本不匹配'))

    // Must precede onHello: the client subscribes its channels from there, and send drops commands
    // in any other phase.
    this.phase = 'ready'
    this.cancelHandshake?.()
    this.heartbeat = startHeartbeat(this.owner.clock, {
      ping: () => this.send({ type: 'ping' }),
      onSilence: () => this.fail(passingFailure('实时连接心跳超时')),
    })
    this.owner.onHello()
  }

  /**
   * CHANNEL_NOT_FOUND, for example, goes to its channel and the socket stays open, while
   * STREAM_UNAVAILABLE ends the connection.
   */
  private receiveError({ code, message, channel }: ErrorFrame): void {
    const failure = failureOfErrorFrame(code, message)
    if (failure) this.fail(failure)
    else this.owner.onChannelError(channel, new Error(message))
  }
}
