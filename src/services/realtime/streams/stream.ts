import type { EventFrame } from '../parseFrame'
import type { RealtimeEvent } from '../types'

export type Verdict =
  | { action: 'deliver'; event: RealtimeEvent }
  | { action: 'drop' }
  /** Something was missed: ask again from the stream's position. */
  | { action: 'resubscribe' }
  /** Asking again did not help. */
  | { action: 'abandon'; error: Error }

export const Drop: Verdict = { action: 'drop' }

/** Where one channel stands, and the rules of its family for what arrives. */
export interface Stream {
  /** An ended stream is not subscribed again after a reconnect. */
  readonly terminal: boolean
  /** The fields of a subscribe command that let the server continue from here. */
  position(): { after?: number; cursor?: string }
  receive(frame: EventFrame): Verdict
  /** What brings a listener that joins late up to date. */
  catchUp?(): RealtimeEvent | null
}
