import { computed, type ComputedRef } from 'vue'
import { isTerminalRunStatus, runIdOf } from '@/services/api/records/runs'
import type { UserInputs } from '@/services/api/records/sessions'
import { ownValue } from '@/utils/values'
import { isUserInputDeliveryPending } from './questions/userInputs'
import { isSamePath, pathOf } from './scope'
import type { NextState } from './state'
import { NEW_CONVERSATION, type PendingSubmission } from './types'
import type { WorkspaceTab } from './workbench/types'

export interface NextGetters {
  /** The key of the conversation on screen in `drafts` and the like: its session id, or "new". */
  conversationKey: ComputedRef<string>
  /** Changes with the open session, its path and the path's revision: another key means other turns. */
  pathKey: ComputedRef<string>
  /** The tabs of the open session's workbench. */
  workspaceTabs: ComputedRef<WorkspaceTab[]>
  activeTab: ComputedRef<WorkspaceTab | null>
  /** The open session is being cloned or forked. */
  operationBusy: ComputedRef<boolean>
  /** The agent's questions, when the snapshot is of the path on screen. */
  currentUserInputs: ComputedRef<UserInputs | null>
  /** Changes with every new question; empty without one. */
  pendingUserInputKey: ComputedRef<string>
  hasPendingUserInput: ComputedRef<boolean>
  /** Nothing can be sent. */
  userInputNeedsAnswer: ComputedRef<boolean>
  /** Steering and compacting have to wait. */
  userInputDeliveryBlocked: ComputedRef<boolean>
  /** The unconfirmed message of the conversation on screen. */
  pendingSubmission: ComputedRef<PendingSubmission | null>
  /** The unconfirmed message that the user may retry or dismiss. */
  recoverableSubmission: ComputedRef<PendingSubmission | null>
  currentRunId: ComputedRef<string | null>
  running: ComputedRef<boolean>
}

export function useGetters(state: NextState): NextGetters {
  const conversationKey = computed(() => state.session?.id ?? NEW_CONVERSATION)

  const pathKey = computed(() => {
    const { id, current_path_id, path_revision } = state.session ?? {}
    return JSON.stringify([id, current_path_id, path_revision])
  })

  const workspaceTabs = computed(() => {
    const sessionId = state.session?.id
    const workbench = sessionId ? ownValue(state.workbenches, sessionId) : undefined
    if (workbench) return state.tabs.filter(tab => workbench.tabIds.includes(tab.id))

    const claimedIds = new Set(Object.values(state.workbenches).flatMap(other => other.tabIds))
    return state.tabs.filter(tab => (tab.sourceSessionId ? tab.sourceSessionId === sessionId : !claimedIds.has(tab.id)))
  })

  const activeTab = computed(() => state.tabs.find(tab => tab.id === state.currentTabId) ?? null)

  const operationBusy = computed(() => {
    const operation = state.sessionOperation
    if (!operation || operation.sessionId !== state.session?.id) return false
    return operation.state === 'running' || operation.state === 'unavailable'
  })

  const currentUserInputs = computed(() => {
    const { session, snapshot } = state
    if (!session || !snapshot || !isSamePath(pathOf(snapshot.session), pathOf(session))) return null
    return snapshot.user_inputs ?? null
  })

  const pendingUserInputKey = computed(() => {
    const request = currentUserInputs.value?.requests.find(({ status }) => status === 'pending')
    if (!request) return ''
    const { sessionId, pathId, pathRevision } = pathOf(state.session)
    return JSON.stringify([sessionId, pathId, pathRevision, request.id, request.version])
  })

  const hasPendingUserInput = computed(() => pendingUserInputKey.value !== '')
  const isBlocked = computed(() => currentUserInputs.value?.blocked === true)
  const isDelivering = computed(() => currentUserInputs.value?.requests.some(isUserInputDeliveryPending) ?? false)
  const userInputNeedsAnswer = computed(() => hasPendingUserInput.value || (isBlocked.value && !isDelivering.value))
  const userInputDeliveryBlocked = computed(() => isBlocked.value || isDelivering.value)

  const pendingSubmission = computed(() => ownValue(state.pendingSubmissions, conversationKey.value) ?? null)
  const recoverableSubmission = computed(() =>
    pendingSubmission.value?.status === 'sending' ? null : pendingSubmission.value,
  )

  const currentRunId = computed(() => {
    const activeRun = state.snapshot?.active_run
    return state.session?.active_run_id ?? ((activeRun && runIdOf(activeRun)) || null)
  })

  const running = computed(() => {
    const runId = currentRunId.value
    if (!runId || !state.session) return false
    if (state.runSessions[runId] === state.session.id && state.finishedRunIds.includes(runId)) {
      return false
    }
    const copies = [state.snapshot?.active_run, ...state.turns.flatMap(turn => turn.runs)]
    return !copies.some(run => run && runIdOf(run) === runId && isTerminalRunStatus(run.status))
  })

  return {
    conversationKey,
    pathKey,
    workspaceTabs,
    activeTab,
    operationBusy,
    currentUserInputs,
    pendingUserInputKey,
    hasPendingUserInput,
    userInputNeedsAnswer,
    userInputDeliveryBlocked,
    pendingSubmission,
    recoverableSubmission,
    currentRunId,
    running,
  }
}
