import { errorText } from '@/services/api/errorText'
import type { ResearchKind, ResearchValue } from '@/services/realtime/research/researchMerge'
import type { RealtimeErrorListener, RealtimeListener, ResearchChannelEvent } from '@/services/realtime/types'
import type { Channels } from './channels'
import { captureScope } from './scope'
import type { NextState } from './state'
import type { ResearchView } from './types'
import { researchChannel, type ResearchChannel } from './workbench/researchKinds'

interface ResearchViewsDependencies {
  state: NextState
  channels: Channels
  realtime: {
    subscribe(
      channel: ResearchChannel,
      listener: RealtimeListener<ResearchChannelEvent>,
      onError: RealtimeErrorListener,
    ): () => void
    connect(): Promise<unknown>
  }
}

function viewOf({ data, research }: ResearchChannelEvent): ResearchView {
  return {
    ...research.value,
    ...(typeof data.source_seq === 'number' && { event_seq: data.source_seq }),
    research_cursor: research.cursor,
    research_reset: research.reset,
    research_terminal: research.terminal,
  }
}

/**
 * The live progress of analyses, backtests and tunings. A view can hold thousands of points:
 * it is replaced with every event, and nothing inside it is tracked.
 */
export function useResearchViews({ state, channels, realtime }: ResearchViewsDependencies) {
  /** `initialView` is what the screen has already fetched; it shows until the first event arrives. */
  function subscribeResearch(kind: ResearchKind, id: string, initialView?: ResearchValue): void {
    const channel = researchChannel(kind, id)
    if (channels.has(channel)) return

    const scope = captureScope(state)
    if (initialView) state.researchViews[channel] = { ...initialView }
    else delete state.researchViews[channel]
    delete state.researchCursors[channel]

    function takeEvent(event: ResearchChannelEvent): void {
      if (!scope.sameUser()) return
      state.researchViews[channel] = viewOf(event)
      state.researchCursors[channel] = event.research.cursor
    }

    function reportFailure(error: unknown): void {
      if (scope.sameUser()) state.realtimeError = errorText(error)
    }

    channels.add(channel, realtime.subscribe(channel, takeEvent, reportFailure))
    realtime.connect().catch(reportFailure)
  }

  /** The last view stays readable. */
  function unsubscribeResearch(kind: ResearchKind, id: string): void {
    const channel = researchChannel(kind, id)
    channels.release(channel)
    delete state.researchCursors[channel]
  }

  return { subscribeResearch, unsubscribeResearch }
}
