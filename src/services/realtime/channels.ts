/*
 * Keeps one subscription for each channel name and passes every incoming frame to that channel's
 * stream. The stream's verdict decides whether listeners hear the frame, the channel is requested
 * again or it is given up. Positions live in the streams, not in the connection, so `subscribeAll`
 * can continue on a new socket. Commands leave only through the `send` handed in.
 */
import { parseChannelName, ResearchChannelKinds } from './channelNames'
import type { Command } from './connection'
import { notify } from './notify'
import type { EventFrame } from './parseFrame'
import { ResearchStream } from './streams/researchStream'
import { RunStream } from './streams/runStream'
import { sessionStream } from './streams/sessionStream'
import type { Stream } from './streams/stream'
import type { RealtimeErrorListener, RealtimeListener } from './types'

interface ChannelSubscription {
  listeners: Set<RealtimeListener>
  errors: Set<RealtimeErrorListener>
  stream: Stream
}

/**
 * Throws on an invalid name, before `subscribe` has stored anything. Sessions share one stream
 * object, while a run or research channel gets its own because it tracks a position.
 */
function createStream(channel: string): Stream {
  const name = parseChannelName(channel)
  if (!name) throw new Error('无效的实时订阅')
  if (name.family === 'session') return sessionStream
  if (name.family === 'run') return new RunStream(name.id)
  return new ResearchStream(channel, name.id, ResearchChannelKinds[name.family])
}

/** Who listens to which channel, and where each channel stands. Outlives the connections. */
export class Channels {
  private readonly subscriptions = new Map<string, ChannelSubscription>()

  constructor(private readonly send: (command: Command) => void) {}

  /**
   * Only the first listener of a channel makes the server send it; later ones join the stream
   * already there.
   */
  subscribe(channel: string, listener: RealtimeListener, onError?: RealtimeErrorListener): () => void {
    const existing = this.subscriptions.get(channel)
    const subscription = existing ?? { listeners: new Set(), errors: new Set(), stream: createStream(channel) }
    this.subscriptions.set(channel, subscription)
    subscription.listeners.add(listener)
    if (onError) subscription.errors.add(onError)

    if (!existing) this.sendSubscribe(channel, subscription)
    // Only the new listener is given the catch-up, since the others have already heard it.
    const missed = subscription.stream.catchUp?.()
    if (missed) notify([listener], missed)

    // The same function may have been subscribed again since, and a repeated release must not
    // remove it.
    let isReleased = false
    return () => {
      if (isReleased) return
      isReleased = true
      subscription.listeners.delete(listener)
      if (onError) subscription.errors.delete(onError)
      this.dropIfUnheard(channel, subscription)
    }
  }

  /**
   * Listeners stay registered; only the stream and its position start over.
   */
  reset(channel: string): void {
    const subscription = this.subscriptions.get(channel)
    if (!subscription) return
    subscription.stream = createStream(channel)
    this.resubscribe(channel, subscription)
  }

  /** After a hello: every channel that has not ended continues where it stopped. */
  subscribeAll(): void {
    for (const [channel, subscription] of this.subscriptions) {
      if (!subscription.stream.terminal) this.sendSubscribe(channel, subscription)
    }
  }

  receive(frame: EventFrame): void {
    const { channel } = frame
    const subscription = this.subscriptions.get(channel)
    if (!subscription) return

    const verdict = subscription.stream.receive(frame)
    switch (verdict.action) {
      case 'deliver':
        return notify(subscription.listeners, verdict.event)
      case 'resubscribe':
        return this.resubscribe(channel, subscription)
      // The subscription stays in the map, so its listeners can still be served after a `reset`.
      case 'abandon':
        this.send({ type: 'unsubscribe', channel })
        return notify(subscription.errors, verdict.error)
      case 'drop':
        return
    }
  }

  report(channel: string, error: Error): void {
    notify(this.subscriptions.get(channel)?.errors ?? [], error)
  }

  reportToAll(error: Error): void {
    // A listener may subscribe or release while it is told, so the names are copied first.
    for (const channel of [...this.subscriptions.keys()]) this.report(channel, error)
  }

  /** Forgets every channel without telling its listeners or the server. */
  clear(): void {
    this.subscriptions.clear()
  }

  private dropIfUnheard(channel: string, subscription: ChannelSubscription): void {
    // After `clear` the name may belong to a newer subscription.
    if (subscription.listeners.size > 0 || this.subscriptions.get(channel) !== subscription) return
    this.subscriptions.delete(channel)
    this.send({ type: 'unsubscribe', channel })
  }

  private sendSubscribe(channel: string, { stream }: ChannelSubscription): void {
    // The stream adds its own fields, such as `after: 2` for a run that has delivered 2.
    this.send({ type: 'subscribe', channel, ...stream.position() })
  }

  private resubscribe(channel: string, subscription: ChannelSubscription): void {
    // Unsubscribing goes first; in the other order it would cancel the new subscription.
    this.send({ type: 'unsubscribe', channel })
    this.sendSubscribe(channel, subscription)
  }
}
