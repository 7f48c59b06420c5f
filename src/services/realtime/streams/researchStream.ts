/*
 * Folds the frames of one research channel into a held value and turns the outcome into a verdict.
 * An event that does not fit clears the cursor and asks for a new subscription once; further
 * misfits are dropped until an event is accepted. The next snapshot is then applied as a reset.
 */
import type { EventFrame } from '../parseFrame'
import {
  applyResearchEvent,
  isResearchEventName,
  type ResearchKind,
  type ResearchValue,
} from '../research/researchMerge'
import type { ResearchChannelEvent } from '../types'
import { Drop, type Stream, type Verdict } from './stream'

/** Keeps the merged value of one analysis, backtest or tuning, and the version it has. */
export class ResearchStream implements Stream {
  terminal = false
  private value: ResearchValue = {}
  private cursor: string | undefined
  private resetPending = false

  constructor(
    private readonly channel: string,
    private readonly id: string,
    private readonly kind: ResearchKind,
  ) {}

  position() {
    return { cursor: this.cursor }
  }

  receive({ event: name, data }: EventFrame): Verdict {
    if (!isResearchEventName(name)) return Drop

    // After a patch that did not fit, the value held may contain what the server has since removed.
    const isForcedReset = this.resetPending && name === 'snapshot'
    const event = isForcedReset ? 'reset' : name
    // The frame's name, or the forced reset, is spread last so that it wins over an event field
    // inside data.
    const merged = applyResearchEvent(this.value, this.cursor, { ...data, event }, this.id, this.kind)
    if (!merged) return this.askForSnapshot()
    if (merged.ignored) return Drop

    const { value, cursor, reset } = merged
    this.value = value
    this.cursor = cursor
    // Recomputed for each accepted event, so a later one without the flag makes the stream live
    // again.
    this.terminal = data.terminal === true
    this.resetPending = false
    const accepted = (isForcedReset ? { ...data, reset: true } : data) as ResearchChannelEvent['data']
    const research = { value, cursor, reset, terminal: this.terminal }
    return { action: 'deliver', event: { type: 'event', channel: this.channel, event, data: accepted, research } }
  }

  /**
   * Null before the first accepted event and while a new snapshot is awaited, since both leave the
   * cursor undefined.
   */
  catchUp(): ResearchChannelEvent | null {
    const { channel, id, kind, value, cursor, terminal } = this
    if (cursor === undefined) return null
    return {
      type: 'event',
      channel,
      event: 'snapshot',
      data: { protocol: 2, kind, id, cursor, base_cursor: null, value, terminal },
      research: { value, cursor, reset: false, terminal },
    }
  }

  private askForSnapshot(): Verdict {
    if (this.resetPending) return Drop
    this.resetPending = true
    // Without a cursor, a snapshot of the same version is not ignored as a repeat and can rebuild
    // the value.
    this.cursor = undefined
    return { action: 'resubscribe' }
  }
}
