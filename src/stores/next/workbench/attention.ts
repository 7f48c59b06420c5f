import type { Scope } from '../scope'

export interface QuestionKey {
  id: string
  version: number
}

/** Where the user's attention was. A change of any of these means they have moved on. */
export interface Selection {
  currentTabId: string | null
  focusMark: string | null
  selectionCount: number
}

/** An output that would have been shown, had a question of the agent not been waiting. */
export interface HeldReveal {
  scope: Scope
  runId: string
  tabId: string
  selection: Selection
  questions: QuestionKey[]
}

/** What the tabs and the capture of outputs share, so that an output never overrides a choice of the user. */
export interface Attention {
  /** The run during which the user last chose a tab by hand, or "history" outside of runs. */
  focusMark: string | null
  selectionCount: number
  heldReveal: HeldReveal | null
}

export function createAttention(): Attention {
  return { focusMark: null, selectionCount: 0, heldReveal: null }
}
