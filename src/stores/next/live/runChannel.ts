import { ApiError } from '@/services/api/apiError'
import { errorText } from '@/services/api/errorText'
import { isFinalRun, isTerminalRunStatus, runIdOf, type RunEvent } from '@/services/api/records/runs'
import type { UserInputRequest } from '@/services/api/records/sessions'
import type { RunChannelEvent } from '@/services/realtime/types'
import { isRecord } from '@/utils/values'
import { inBackground } from '../background'
import type { StoreContext } from '../context'
import { captureScope } from '../scope'
import { operationActionOf } from '../sessions/snapshotRules'
import type { LiveRuns } from './liveRuns'

interface Needs extends StoreContext {
  liveRuns: LiveRuns
  receiveQuestion(request: UserInputRequest): UserInputRequest | null
  captureResources(event: { channel: string; data: RunEvent }): void
  revealPendingResource(): void
  refreshAfterRun(sessionId: string, generation: number): Promise<void>
}

/** The channels on which the agent's runs report what they do. */
export function useRunChannel(needs: Needs) {
  const { state, getters, realtime, channels, liveRuns } = needs

  function isOver(runId: string): boolean {
    if (state.finishedRunIds.includes(runId)) return true
    return state.turns.some(turn => turn.runs.some(run => runIdOf(run) === runId && isFinalRun(run)))
  }

  function takeRuntimeEvent(runId: string, channel: string, received: RunEvent): void {
    let data = received
    if (isRecord(received.user_input)) {
      const question = needs.receiveQuestion(received.user_input as unknown as UserInputRequest)
      if (!question) return
      data = { ...received, user_input: question }
    }

    liveRuns.receive(runId, data)
    needs.captureResources({ channel, data })
    if (data.user_input) needs.revealPendingResource()
  }

  function subscribeRun(runId: string, sessionId: string): void {
    const channel = `run:${runId}` as const
    if (channels.has(channel) || isOver(runId)) return

    const scope = captureScope(state)
    const isShown = () => scope.sameVisit() && state.session?.id === sessionId
    const reload = () => inBackground(needs.refreshAfterRun(sessionId, scope.generation))

    function onEvent({ event, data }: RunChannelEvent): void {
      if (!isShown()) return
      if (event === 'stage') return liveRuns.receive(runId, { ...data })

      takeRuntimeEvent(runId, channel, data)
      if (!isTerminalRunStatus(data.type)) return
      state.finishedRunIds.push(runId)
      channels.release(channel)
      reload()
    }

    function onError(error: unknown): void {
      if (!isShown()) return
      state.realtimeError = errorText(error)
      if (error instanceof ApiError && error.code === 'NEXT_RUN_EVENT_GAP') {
        // No more events will come, and those held would hide the stored run.
        liveRuns.startEmpty(runId, sessionId)
        reload()
      }
    }

    liveRuns.startEmpty(runId, sessionId)
    channels.add(channel, realtime.subscribe(channel, onEvent, onError))
    realtime.connect().catch(onError)
  }

  /** Follows the open session's current run, unless that is a clone or fork: those have a watch of their own. */
  function subscribeCurrentRun(): void {
    const runId = getters.currentRunId.value
    if (runId && state.session && !operationActionOf(state.snapshot?.active_run)) subscribeRun(runId, state.session.id)
  }

  /** The events of an unfinished run go too: they would show it as running for ever. On return it is replayed. */
  function releaseRunSubscriptions(): void {
    channels.releaseAll('run:')
    for (const runId of Object.keys(state.runEvents)) {
      if (!state.finishedRunIds.includes(runId)) liveRuns.forget(runId)
    }
  }

  return { subscribeRun, subscribeCurrentRun, releaseRunSubscriptions }
}
