import type { User } from '../core/routes'

export type ChannelFamily =
  'session' | 'run' | 'factor-analysis' | 'strategy-backtest' | 'factor-tuning' | 'strategy-tuning'

export interface Subscription {
  user: User
  /** The part of the channel name after the family. */
  id: string
  /** Run channels: the `seq` of the last event that the client holds. */
  after?: number
  /** Research channels: the version that the client holds. */
  cursor?: string
  /** Sends one event of this channel; does nothing once the subscription has ended. */
  send(event: string, data: object): void
}

/**
 * Starts serving one subscription and returns what ends it. It may `send` at once. A thrown `Refusal` reaches
 * the client as an error frame of the channel.
 */
export type ChannelServer = (subscription: Subscription) => () => void

export interface Command {
  type: string
  channel?: string
  after?: number
  cursor?: string
  requestId?: string
}

export interface EventFrame {
  type: 'event'
  channel: string
  event: string
  data: object
}

export interface Accounts {
  userOfToken(token: string): User | undefined
}
