import { handleAuthFailure } from '@/services/api/authGates'
import { ignore } from '@/utils/attempt'
import { Retries } from '@/utils/retries'
import { Channels } from './channels'
import type { CancelTimer } from './clock'
import { Connection } from './connection'
import { failureOfOpening, type Failure } from './failures'
import { notify } from './notify'
import { resolveOptions, type RealtimeOptions, type Surroundings } from './options'
import type {
  EventOfChannel,
  RealtimeErrorListener,
  RealtimeListener,
  RealtimeState,
  RealtimeStateListener,
} from './types'

const ReconnectDelays = [1_000, 2_000, 4_000, 8_000, 15_000, 30_000]
const MIN_TICKET_LENGTH = 16

/** The outcome of one try to connect, shared by everyone who asks while it runs. */
class Attempt {
  resolve!: () => void
  reject!: (error: Error) => void
  readonly completion = new Promise<void>((resolve, reject) => {
    this.resolve = resolve
    this.reject = reject
  })
}

/** Keeps one connection to the gateway alive for the signed-in user and carries named channels over it. */
export class RealtimeClient {
  private readonly surroundings: Surroundings
  private readonly channels = new Channels(command => this.connection?.send(command))
  private readonly stateListeners = new Set<RealtimeStateListener>()
  private currentState: RealtimeState = 'disconnected'
  private connection: Connection | null = null
  private connecting: Attempt | null = null
  private cancelRetry: CancelTimer | null = null
  /** Raised by every attempt, failure and disconnect: what began under an older value has been overtaken. */
  private generation = 0
  /** The counter behind the commands' request ids; never reset. */
  private sequence = 0
  private retries = new Retries()
  /** The user that the connection and the subscriptions belong to. */
  private user = ''
  /** The access token of the latest attempt. */
  private token = ''

  constructor(options: RealtimeOptions = {}) {
    this.surroundings = resolveOptions(options)
  }

  get state(): RealtimeState {
    return this.currentState
  }

  /** Calls the listener at once, and then at every assignment of the state, also of the same one. */
  onState(listener: RealtimeStateListener): () => void {
    this.stateListeners.add(listener)
    listener(this.state)
    return () => void this.stateListeners.delete(listener)
  }

  /** Starts or joins an attempt. Resolves at the server's hello; after a rejection the client may still retry. */
  connect(): Promise<void> {
    const user = this.surroundings.user()
    if (this.user !== '' && this.user !== user) this.destroy()
    if (this.connecting) return this.connecting.completion
    if (this.connection && this.user === user) return Promise.resolve()

    const generation = this.hangUp()
    const attempt = new Attempt()
    this.connecting = attempt
    this.user = user
    this.token = this.surroundings.token()
    this.setState(this.retries.count > 0 ? 'reconnecting' : 'connecting')
    this.open(generation, user).catch((thrown: unknown) => {
      if (generation === this.generation) this.failed(failureOfOpening(thrown))
    })
    return attempt.completion
  }

  start(): Promise<void> {
    return this.connect()
  }

  resume(): Promise<void> {
    return this.connect()
  }

  /** Stops the connection and its timers. The subscriptions stay and continue after the next hello. */
  disconnect(): void {
    this.hangUp()
    this.takeAttempt()?.reject(new Error('实时连接已暂停'))
    this.setState('disconnected')
  }

  suspend(): void {
    this.disconnect()
  }

  /** Disconnects and forgets everything that belonged to the user. */
  destroy(): void {
    // Forget first: a state listener may connect again as soon as it hears "disconnected".
    this.channels.clear()
    this.user = ''
    this.retries = new Retries()
    this.disconnect()
  }

  clear(): void {
    this.destroy()
  }

  /**
   * Returns the release of this subscription. It opens no connection: the caller connects. A late listener of a
   * research channel is given the value held before this returns. Throws for a name that is no channel.
   */
  subscribe<Channel extends string>(
    channel: Channel,
    listener: RealtimeListener<EventOfChannel<Channel>>,
    onError?: RealtimeErrorListener,
  ): () => void {
    return this.channels.subscribe(channel, listener as RealtimeListener, onError)
  }

  /** Starts a subscribed channel again from its beginning. */
  reset(channel: string): void {
    this.channels.reset(channel)
  }

  private setState(state: RealtimeState): void {
    this.currentState = state
    notify(this.stateListeners, state)
  }

  private async open(generation: number, user: string): Promise<void> {
    const address = this.surroundings.address()
    const ticket = await this.surroundings.ticket()
    if (generation !== this.generation) return
    if (this.surroundings.user() !== user) throw new Error('登录状态已变化')
    if (typeof ticket !== 'string' || ticket.length < MIN_TICKET_LENGTH) throw new Error('实时连接凭证无效')

    this.connection = new Connection({
      clock: this.surroundings.clock,
      nextRequestId: () => `next-${++this.sequence}`,
      admitFrame: () => this.admitFrame(),
      onHello: () => this.connected(),
      onEvent: frame => this.channels.receive(frame),
      onChannelError: (channel, error) => this.channels.report(channel, error),
      onFailure: failure => this.failed(failure),
    })
    const protocols = ['mirt-mobile-v2', `mirt-ticket.${ticket}`]
    this.connection.open(listener => this.surroundings.socket(address, protocols, listener))
  }

  private isSameUser(): boolean {
    return this.user === this.surroundings.user()
  }

  /** No data of one account may reach the listeners of another. */
  private admitFrame(): boolean {
    const isAdmitted = this.isSameUser()
    if (!isAdmitted) this.destroy()
    return isAdmitted
  }

  private connected(): void {
    this.retries.noteConnected()
    this.takeAttempt()?.resolve()
    this.setState('connected')
    this.channels.subscribeAll()
  }

  private failed(failure: Failure): void {
    const { error } = failure
    const isSameUser = this.isSameUser()
    // The user may have signed in anew in another browser tab: then only the old credential is refused.
    const isOutdated = isSameUser && this.token !== this.surroundings.token()
    const outcome = failure.outcome === 'sign-out' && isOutdated ? 'reconnect' : failure.outcome
    const generation = this.hangUp()
    this.takeAttempt()?.reject(error)
    this.channels.reportToAll(error)

    // An error listener may have connected or disconnected meanwhile; then its decision stands.
    if (generation === this.generation) {
      if (outcome === 'reconnect') this.scheduleRetry()
      this.setState(outcome === 'reconnect' ? 'reconnecting' : 'error')
    }
    if (outcome === 'sign-out' && isSameUser) handleAuthFailure().catch(ignore)
  }

  private scheduleRetry(): void {
    const { clock, random } = this.surroundings
    // The jitter keeps the clients of a restarted server from all coming back in the same second.
    const longest = ReconnectDelays.length - 1
    const delayMs = ReconnectDelays[Math.min(this.retries.noteFailure(), longest)] * (0.8 + 0.4 * random())
    this.cancelRetry = clock.after(delayMs, () => this.connect().catch(ignore))
  }

  /** Ends whatever is under way, timers included, and returns the generation that begins now. */
  private hangUp(): number {
    this.cancelRetry?.()
    this.cancelRetry = null
    this.connection?.close()
    this.connection = null
    return ++this.generation
  }

  private takeAttempt(): Attempt | null {
    const attempt = this.connecting
    this.connecting = null
    return attempt
  }
}
