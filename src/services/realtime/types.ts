import type { RunEvent } from '@/services/api/records/runs'
import type { SessionSnapshot } from '@/services/api/records/sessions'
import type { ResearchChannelFamily } from './channelNames'
import type { ResearchEvent, ResearchEventName, ResearchValue } from './research/researchMerge'

export type RealtimeState = 'disconnected' | 'connecting' | 'reconnecting' | 'connected' | 'error'

export interface ChannelEvent<Name extends string, Data> {
  type: 'event'
  channel: string
  event: Name
  data: Data
}

export type SessionChannelEvent = ChannelEvent<'snapshot', SessionSnapshot>

export interface StageEvent {
  type: 'stage'
  run_id?: string
  stage: { code: string; at: string }
}

/** Runtime events arrive once each and without gaps, from `seq` 1 on; stage events at any time. */
export type RunChannelEvent = ChannelEvent<'runtime', RunEvent> | ChannelEvent<'stage', StageEvent>

interface ResearchUpdate {
  /** The merged value after the event. Shared by all listeners: replace it, never edit it. */
  value: ResearchValue
  cursor: string
  /** The value was rebuilt rather than patched. */
  reset: boolean
  terminal: boolean
}

export interface ResearchChannelEvent extends ChannelEvent<ResearchEventName, Omit<ResearchEvent, 'event'>> {
  research: ResearchUpdate
}

export type RealtimeEvent = SessionChannelEvent | RunChannelEvent | ResearchChannelEvent

/** What the listeners of a channel receive, as far as the type of its name tells. */
export type EventOfChannel<Channel extends string> = Channel extends `session:${string}`
  ? SessionChannelEvent
  : Channel extends `run:${string}`
    ? RunChannelEvent
    : Channel extends `${ResearchChannelFamily}:${string}`
      ? ResearchChannelEvent
      : RealtimeEvent

export type RealtimeListener<Event = RealtimeEvent> = (event: Event) => void
/** Hears every failure of the connection and every error of its channel. */
export type RealtimeErrorListener = (error: Error) => void
export type RealtimeStateListener = (state: RealtimeState) => void
