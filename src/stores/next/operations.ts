import { errorText } from '@/services/api/errorText'
import { isTerminalRunStatus } from '@/services/api/records/runs'
import { newRequestId } from '@/services/api/requestId'
import type { RunChannelEvent } from '@/services/realtime/types'
import { textOf } from '@/utils/values'
import { inBackground } from './background'
import type { StoreContext } from './context'
import { captureScope } from './scope'
import { operationActionOf } from './sessions/snapshotRules'
import type { SessionOperation, SessionOperationAction } from './types'

const CompletionNotices: Record<SessionOperationAction, string> = {
  clone: '会话已复制',
  fork: '已从当前进度创建分支会话',
}

interface Needs extends StoreContext {
  openSession(sessionId: string): Promise<void>
  refreshSessions(): Promise<void>
}

/** Clones and forks of a session, followed on the channel of the run that carries them out. */
export function useSessionOperations({ state, getters, api, realtime, openSession, refreshSessions }: Needs) {
  let releaseWatch: (() => void) | null = null

  function stopWatching(): void {
    releaseWatch?.()
    releaseWatch = null
  }

  function update(fields: Partial<SessionOperation>): void {
    if (state.sessionOperation) state.sessionOperation = { ...state.sessionOperation, ...fields }
  }

  function canStartOn(sessionId: string): boolean {
    const progress = state.sessionOperation?.state
    if (state.loading || state.busy || progress === 'running' || progress === 'unavailable') return false
    return sessionId !== state.session?.id || !getters.running.value
  }

  /** A request that got no run may still have been carried out, so its repetition must be recognisable. */
  function requestIdFor(sessionId: string, action: SessionOperationAction, throughTurnId?: string): string {
    const last = state.sessionOperation
    const isRepeat = last?.sessionId === sessionId && last.action === action && last.throughTurnId === throughTurnId
    return isRepeat && !last.runId ? last.requestId : newRequestId()
  }

  async function startSessionOperation(
    action: SessionOperationAction,
    throughTurnId?: string,
    sessionId = state.session?.id,
  ): Promise<void> {
    if (!sessionId || !canStartOn(sessionId)) return
    if (action === 'fork' && !throughTurnId) throw new Error('请选择要创建分支的对话轮次')

    const scope = captureScope(state)
    const requestId = requestIdFor(sessionId, action, throughTurnId)
    const isStillOurs = () => scope.sameUser() && state.sessionOperation?.requestId === requestId
    const { sessionGeneration, navigationGeneration } = state
    state.sessionOperation = {
      sessionId,
      action,
      state: 'running',
      requestId,
      throughTurnId,
      sessionGeneration,
      navigationGeneration,
    }
    state.operationNotice = ''

    try {
      const body = { action, request_id: requestId, ...(throughTurnId ? { through_turn_id: throughTurnId } : {}) }
      const reply = await api.sessions.operation(sessionId, body)
      if (!isStillOurs()) return
      if (!reply.run_id) throw new Error('会话操作未返回运行编号，请刷新后重试')
      update({ runId: reply.run_id, targetSessionId: reply.target_session_id ?? undefined })
      watchSessionOperation()
    } catch (error) {
      // The session's channel has told of the run, which may even be over by now. Told of a failure,
      // the user would make a second copy.
      if (!isStillOurs() || state.sessionOperation.runId) return
      update({ state: 'failed', error: errorText(error) })
      throw error
    }
  }

  /** Takes up a clone or fork that the snapshot shows as the session's current run, as if it had started here. */
  function resumeCurrentOperation(): void {
    const run = state.snapshot?.active_run
    const action = operationActionOf(run)
    const runId = getters.currentRunId.value
    if (!state.session || !run || !action || !runId) return

    const { sessionGeneration, navigationGeneration } = state
    state.sessionOperation = {
      sessionId: state.session.id,
      action,
      state: 'running',
      requestId: run.request_id ?? runId,
      runId,
      targetSessionId: run.target_session_id ?? undefined,
      sessionGeneration,
      navigationGeneration,
    }
    watchSessionOperation()
  }

  /** Keeps the operation in step with a pushed snapshot. */
  function followCurrentOperation(): void {
    const followedRunId = state.sessionOperation?.runId
    if (followedRunId === getters.currentRunId.value) return
    // The run is over. A lost last event leaves no gap to notice and would keep the session locked: replay the run.
    if (getters.operationBusy.value) watchSessionOperation()
    resumeCurrentOperation()
  }

  function watchSessionOperation(): void {
    const runId = state.sessionOperation?.runId
    if (!runId) return
    stopWatching()
    update({ state: 'running', error: undefined })

    const scope = captureScope(state)
    // A flag of its own: a broken socket reports its error before `subscribe` has returned.
    let isReleased = false
    const isWatched = () => scope.sameUser() && !isReleased && state.sessionOperation?.runId === runId

    function onEvent({ event, data }: RunChannelEvent): void {
      if (event !== 'runtime' || !isWatched()) return
      if (data.type === 'command_result' && typeof data.target_session_id === 'string') {
        update({ targetSessionId: data.target_session_id })
      } else if (isTerminalRunStatus(data.type)) {
        inBackground(finishSessionOperation(data.type, textOf(data.error)))
      }
    }

    function onError(error: unknown): void {
      if (!isWatched()) return
      update({
        state: 'unavailable',
        error: errorText(error) || '实时进度连接中断，操作仍可能在后台继续，请恢复进度。',
      })
    }

    const release = realtime.subscribe(`run:${runId}`, onEvent, onError)
    releaseWatch = () => {
      isReleased = true
      release()
    }
    realtime.connect().catch(onError)
  }

  function isUserWhereItStarted(operation: SessionOperation): boolean {
    return (
      state.session?.id === operation.sessionId &&
      state.sessionGeneration === operation.sessionGeneration &&
      state.navigationGeneration === operation.navigationGeneration &&
      state.currentPage === 'chat'
    )
  }

  /** Leads the user into the new session, unless they have gone elsewhere: then a notice has to do. */
  async function showResult(operation: SessionOperation): Promise<void> {
    const scope = captureScope(state)
    const hadStayed = isUserWhereItStarted(operation)
    const leaveNotice = () => {
      if (scope.sameUser()) state.operationNotice = CompletionNotices[operation.action]
    }

    await Promise.allSettled([refreshSessions()])
    if (operation.targetSessionId && scope.sameUser() && hadStayed && isUserWhereItStarted(operation)) {
      await openSession(operation.targetSessionId).catch(leaveNotice)
    } else {
      leaveNotice()
    }
  }

  async function finishSessionOperation(type: string, error?: string): Promise<void> {
    const operation = state.sessionOperation
    if (!operation) return
    stopWatching()

    if (type === 'completed') {
      state.sessionOperation = null
      await showResult(operation)
    } else if (type === 'cancelled') {
      update({ state: 'cancelled', error: error || '会话操作已取消' })
    } else {
      update({ state: 'failed', error: error || '会话操作失败，请刷新后重试' })
    }
  }

  return {
    startSessionOperation,
    resumeCurrentOperation,
    followCurrentOperation,
    watchSessionOperation,
    finishSessionOperation,
    dispose: stopWatching,
  }
}
