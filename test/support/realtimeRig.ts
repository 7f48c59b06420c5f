import { onTestFinished, vi } from 'vitest'
import type { SocketListener } from '@/platform/network/socket'
import { installAuthFailureHandler } from '@/services/api/authGates'
import { RealtimeClient } from '@/services/realtime/client'
import type { RealtimeOptions } from '@/services/realtime/options'
import type { RealtimeEvent } from '@/services/realtime/types'

export const A_TICKET = 'ticket-0123456789'

/** A socket whose far end is the test. It keeps reporting after `close`, as a real one may. */
export class FakeSocket {
  readonly sent: string[] = []
  isClosed = false
  refusesToSend = false

  constructor(
    readonly protocols: string[],
    readonly server: SocketListener,
  ) {}

  /** The commands sent since the last call, without their request ids. */
  takeCommands(): object[] {
    return this.sent.splice(0).map(text => ({ ...JSON.parse(text), requestId: undefined }))
  }

  receive(...frames: (object | string)[]): void {
    for (const frame of frames) {
      const isRaw = typeof frame === 'string' || frame instanceof ArrayBuffer
      this.server.onMessage(isRaw ? frame : JSON.stringify(frame))
    }
  }

  send(text: string, onFailure: () => void): void {
    if (this.refusesToSend) onFailure()
    else this.sent.push(text)
  }

  close(): void {
    this.isClosed = true
  }
}

/** A realtime client on fake timers and fake sockets, without jitter. */
export function realtimeRig(options: RealtimeOptions = {}) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const signOut = vi.fn(async () => {})
  installAuthFailureHandler(signOut)

  const account = { token: 'token-a' }
  const sockets: FakeSocket[] = []
  const client = new RealtimeClient({
    ticket: () => A_TICKET,
    credential: () => account.token,
    random: () => 0.5,
    socket(_address, protocols, listener) {
      sockets.push(new FakeSocket(protocols, listener))
      return socket()
    },
    ...options,
  })

  const socket = () => sockets[sockets.length - 1]
  const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
  const greet = () => socket().receive({ type: 'hello', protocol: 2 })

  /** Connects as far as the open socket; the hello is left to the test. */
  async function dial(): Promise<void> {
    client.connect().catch(() => {})
    await wait()
  }

  async function connect(): Promise<void> {
    await dial()
    greet()
  }

  function listen(channel: string) {
    const events: RealtimeEvent[] = []
    const errors: Error[] = []
    const release = client.subscribe(
      channel,
      event => events.push(event),
      error => errors.push(error),
    )
    return { events, errors, release, messages: () => errors.map(error => error.message) }
  }

  return { client, account, sockets, signOut, socket, wait, greet, dial, connect, listen }
}

export function anEvent(channel: string, event: string, data: object) {
  return { type: 'event', channel, event, data }
}
