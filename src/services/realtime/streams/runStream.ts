/*
 * Filters the frames of one run. Stage frames pass as soon as their shape is valid, while runtime
 * frames must continue the sequence number in `after`. A first gap asks for a new subscription
 * from that position, a second one before progress resumes ends the stream with an error, and a
 * terminal stream drops whatever follows.
 */
import { ApiError } from '@/services/api/apiError'
import { isTerminalRunStatus, type RunEvent } from '@/services/api/records/runs'
import { isRecord } from '@/utils/values'
import type { EventFrame } from '../parseFrame'
import type { ChannelEvent, StageEvent } from '../types'
import { Drop, type Stream, type Verdict } from './stream'

type RuntimeFrame = ChannelEvent<'runtime', RunEvent & { seq: number }>

function isStageFrame(frame: EventFrame): frame is EventFrame & ChannelEvent<'stage', StageEvent> {
  const { type, stage } = frame.data
  if (frame.event !== 'stage' || type !== 'stage' || !isRecord(stage)) return false
  const { code, at } = stage
  return typeof code === 'string' && code !== '' && typeof at === 'string' && !Number.isNaN(Date.parse(at))
}

function isRuntimeFrame(frame: EventFrame): frame is EventFrame & RuntimeFrame {
  const { type, seq } = frame.data
  return frame.event === 'runtime' && typeof type === 'string' && type !== 'stage' && Number.isSafeInteger(seq)
}

/** Lets the events of one run through once each and in order. */
export class RunStream implements Stream {
  terminal = false
  private after = 0
  private resetPending = false

  constructor(private readonly runId: string) {}

  position() {
    return { after: this.after }
  }

  receive(frame: EventFrame): Verdict {
    const runId = frame.data.run_id
    // A frame without a text run_id is accepted as belonging to this run.
    if (this.terminal || (typeof runId === 'string' && runId !== this.runId)) return Drop
    if (isStageFrame(frame)) return { action: 'deliver', event: frame }
    return isRuntimeFrame(frame) ? this.receiveRuntime(frame) : Drop
  }

  private receiveRuntime(frame: RuntimeFrame): Verdict {
    const { seq, type } = frame.data
    if (seq <= this.after) return Drop
    // With after at 4, seq 4 is a repeat, 5 is delivered and 6 is a gap. `after` stays at 4 so
    // that position() asks for what follows it.
    if (seq !== this.after + 1) return this.recoverFromGap()

    this.after = seq
    // Progress clears the flag, so a later gap gets its own retry.
    this.resetPending = false
    this.terminal = isTerminalRunStatus(type)
    return { action: 'deliver', event: frame }
  }

  private recoverFromGap(): Verdict {
    if (!this.resetPending) {
      this.resetPending = true
      return { action: 'resubscribe' }
    }
    this.terminal = true
    return { action: 'abandon', error: new ApiError(0, 'NEXT_RUN_EVENT_GAP', '运行进度有缺失，正在同步会话结果') }
  }
}
