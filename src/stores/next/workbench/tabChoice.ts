import type { Scope } from '../scope'

export interface QuestionKey {
  id: string
  version: number
}

/** Which tab the user had chosen. A change of any of these means they have moved on. */
export interface Selection {
  currentTabId: string | null
  focusMark: string | null
  selectionCount: number
}

/** An output that would have been shown, had a question of the agent not been waiting. */
export interface HeldOutput {
  scope: Scope
  runId: string
  tabId: string
  selection: Selection
  questions: QuestionKey[]
}

/** What the tabs and the capture of outputs share, so that an output never overrides a choice of the user. */
interface TabChoice {
  /** The run during which the user last chose a tab by hand, or "history" outside of runs. */
  focusMark: string | null
  selectionCount: number
  heldOutput: HeldOutput | null
}

export function createTabChoice(): TabChoice {
  return { focusMark: null, selectionCount: 0, heldOutput: null }
}
