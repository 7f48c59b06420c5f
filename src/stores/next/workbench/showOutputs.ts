import type { NextGetters } from '../getters'
import type { AnswerCache } from '../questions/answerCache'
import { isUserInputDeliveryPending, userInputScope } from '../questions/userInputs'
import { captureScope, isSamePath, pathOf } from '../scope'
import type { NextState } from '../state'
import type { HeldOutput, QuestionKey, Selection } from './tabChoice'
import type { WorkbenchTabs } from './tabs'
import type { WorkspaceTab } from './types'

export interface OutputShowingDependencies {
  state: NextState
  getters: Pick<NextGetters, 'activeTab' | 'currentRunId' | 'currentUserInputs'>
  answers: Pick<AnswerCache, 'get' | 'entriesOf'>
  tabs: Pick<WorkbenchTabs, 'tabChoice' | 'openTab' | 'setWorkbenchOpen'>
}

function isSameQuestion(a: QuestionKey, b: QuestionKey): boolean {
  return a.id === b.id && a.version === b.version
}

/** Decides whether an output is put in front of the user: never against their choice, never over a question. */
export function createOutputShowing({ state, getters, answers, tabs }: OutputShowingDependencies) {
  const { tabChoice } = tabs

  function currentSelection(): Selection {
    const { focusMark, selectionCount } = tabChoice
    return { currentTabId: state.currentTabId, focusMark, selectionCount }
  }

  function waitingQuestions(): QuestionKey[] {
    const requests = getters.currentUserInputs.value?.requests ?? []
    return requests.filter(isUserInputDeliveryPending).map(({ id, version }) => ({ id, version }))
  }

  function isWatching(runId: string): boolean {
    const isChatShown = state.currentPage === 'chat' && state.session !== null
    return isChatShown && runId === getters.currentRunId.value && !state.workbenchClosedRuns.includes(runId)
  }

  /** Only a run's first output takes the focus, and only when the user chose no tab during that run. */
  function mayTakeFocus(runId: string): boolean {
    const activeTab = getters.activeTab.value
    return !activeTab || (tabChoice.focusMark !== runId && activeTab.sourceRunId !== runId)
  }

  function show(tab: WorkspaceTab, takesFocus: boolean): void {
    tabs.openTab(tab, takesFocus, true)
    if (takesFocus) state.workbenchFocusVersion += 1
    if (!state.workbenchOpen) tabs.setWorkbenchOpen(true)
  }

  function holdBack(tabId: string, runId: string, questions: QuestionKey[]): void {
    const held = tabChoice.heldOutput
    if (held?.runId === runId && held.scope.samePath()) {
      const added = questions.filter(question => !held.questions.some(known => isSameQuestion(known, question)))
      tabChoice.heldOutput = { ...held, tabId, questions: [...held.questions, ...added] }
    } else {
      tabChoice.heldOutput = { scope: captureScope(state), runId, tabId, selection: currentSelection(), questions }
    }
  }

  /** Opens the tab of an output and, where that is welcome, brings it to the front. */
  function openOutputTab(tab: WorkspaceTab, runId: string, mayReveal: boolean): void {
    const isWanted = mayReveal && tab.sourceRunId === runId && isWatching(runId)
    const questions = waitingQuestions()
    if (isWanted && questions.length === 0) return show(tab, mayTakeFocus(runId))

    if (isWanted && mayTakeFocus(runId)) holdBack(tab.id, runId, questions)
    tabs.openTab(tab, false)
  }

  function wasDelivered(question: QuestionKey, held: HeldOutput): boolean {
    const scope = userInputScope(state.generation, held.scope)
    const listed = getters.currentUserInputs.value?.requests.find(request => isSameQuestion(request, question))
    const entry =
      (listed && answers.get(scope, listed)) ??
      answers.entriesOf(scope).find(({ request }) => isSameQuestion(request, question))
    if (entry?.request.status !== 'answered') return false
    return entry.request.delivery_state === 'consumed' || entry.request.delivery_state === 'resumed'
  }

  function isStillOnScreen({ scope, runId }: HeldOutput): boolean {
    return scope.samePath() && isSamePath(pathOf(state.snapshot?.session), scope) && isWatching(runId)
  }

  function isUntouched({ selection }: HeldOutput): boolean {
    const now = currentSelection()
    return (
      now.currentTabId === selection.currentTabId &&
      now.focusMark === selection.focusMark &&
      now.selectionCount === selection.selectionCount
    )
  }

  /** Shows the output that was held back, once the answers it waited for have reached the run. */
  function revealPendingResource(): void {
    const held = tabChoice.heldOutput
    if (!held) return
    const isOnScreen = isStillOnScreen(held)
    if (isOnScreen && waitingQuestions().length > 0) return

    tabChoice.heldOutput = null
    if (!isOnScreen || !isUntouched(held) || !held.questions.every(question => wasDelivered(question, held))) return

    const tab = state.tabs.find(({ id }) => id === held.tabId)
    if (tab?.sourceSessionId === held.scope.sessionId && tab.sourceRunId === held.runId) show(tab, true)
  }

  return { openOutputTab, revealPendingResource }
}
