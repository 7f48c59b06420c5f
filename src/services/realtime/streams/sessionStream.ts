import type { EventFrame } from '../parseFrame'
import type { SessionChannelEvent } from '../types'
import { Drop, type Stream } from './stream'

function isSnapshot(frame: EventFrame): frame is EventFrame & SessionChannelEvent {
  return frame.event === 'snapshot'
}

/** Every snapshot stands for itself, so there is nothing to track. */
export const sessionStream: Stream = {
  terminal: false,
  position: () => ({}),
  receive: frame => (isSnapshot(frame) ? { action: 'deliver', event: frame } : Drop),
}
