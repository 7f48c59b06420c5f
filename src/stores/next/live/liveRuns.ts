import { computed } from 'vue'
import { createLiveRun, type LiveRun } from '@/features/conversation/model/liveRun'
import { onNextFrame } from '@/platform/screen/frame'
import { runIdOf, type RunEvent } from '@/services/api/records/runs'
import { ownValue } from '@/utils/values'
import { runsOf } from '../sessions/turnRules'
import type { NextState } from '../state'
import { trackReplay } from './replayProgress'

/** How long a replay may hold back the screen: a run that streams without a pause must still appear. */
const MAX_REPLAY_FRAMES = 12

interface Feed {
  run: LiveRun
  /** Received, but not yet shown. */
  waiting: RunEvent[]
  text: string
  /** Null once the replay has come as far as the stored run. Shown earlier, it would make the answer shrink. */
  reachesStoredRun: ((event: RunEvent) => boolean) | null
  /** Above 0 until the events from before the subscription have all come. */
  replayFramesLeft: number
  waitingAtLastFrame: number
}

export type LiveRuns = ReturnType<typeof useLiveRuns>

/** Collects the events of live runs and hands them to the screens once a frame. */
export function useLiveRuns(state: NextState) {
  const feeds = new Map<string, Feed>()
  let cancelFrame: (() => void) | null = null

  function takeWaiting(feed: Feed): void {
    for (const event of feed.waiting) {
      feed.run.append(event)
      if (event.type === 'text_delta' && typeof event.delta === 'string') feed.text += event.delta
    }
    feed.waiting = []
    feed.replayFramesLeft = 0
  }

  /** The gateway does not say where a replay ends: the first frame that brings nothing new does. */
  function isStillReplaying(feed: Feed): boolean {
    if (feed.replayFramesLeft === 0 || feed.waiting.length === feed.waitingAtLastFrame) return false
    feed.replayFramesLeft -= 1
    feed.waitingAtLastFrame = feed.waiting.length
    return true
  }

  function showWaiting(): void {
    cancelFrame = null
    const withNews = [...feeds.values()].filter(feed => feed.waiting.length > 0 && !feed.reachesStoredRun)
    const ready = withNews.filter(feed => !isStillReplaying(feed))
    if (ready.length < withNews.length) cancelFrame = onNextFrame(showWaiting)
    ready.forEach(takeWaiting)
    if (ready.length > 0) state.liveRevision += 1
  }

  function startEmpty(runId: string, sessionId: string): void {
    const run = createLiveRun(runId)
    const reachesStoredRun = trackReplay(runsOf(state.turns).find(stored => runIdOf(stored) === runId))
    feeds.set(runId, {
      run,
      waiting: [],
      text: '',
      reachesStoredRun,
      replayFramesLeft: MAX_REPLAY_FRAMES,
      waitingAtLastFrame: 0,
    })
    state.runEvents[runId] = run
    state.runSessions[runId] = sessionId
  }

  function receive(runId: string, event: RunEvent): void {
    const feed = feeds.get(runId)
    if (!feed) return
    feed.waiting.push(event)
    if (feed.reachesStoredRun?.(event)) feed.reachesStoredRun = null
    cancelFrame ??= onNextFrame(showWaiting)
  }

  /** The run with every event received so far, also those that wait for their frame. */
  function caughtUp(runId: string): LiveRun | undefined {
    const feed = feeds.get(runId)
    if (feed?.waiting.length) {
      takeWaiting(feed)
      state.liveRevision += 1
    }
    return feed?.run
  }

  function forget(runId: string): void {
    feeds.delete(runId)
    delete state.runEvents[runId]
  }

  /** The text that the open session's active run has streamed. */
  const liveText = computed(() => {
    const runId = state.session?.active_run_id
    void state.liveRevision
    return runId && ownValue(state.runEvents, runId) ? (feeds.get(runId)?.text ?? '') : ''
  })

  function dispose(): void {
    cancelFrame?.()
    cancelFrame = null
    feeds.clear()
  }

  return { startEmpty, receive, caughtUp, forget, liveText, dispose }
}
