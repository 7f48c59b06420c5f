import type { ConfirmOptions } from '@/components/dialog/dialogs'
import type { ResearchAssetKind } from '@/services/api/records/research'
import type { NextStore } from '@/stores/next'
import type { NextResearchEvents, NextResearchProps } from '../../contracts'
import type { ResearchApi } from '../../kinds'

/** What a research screen is handed from outside. */
export interface Surroundings {
  /** A view keeps its `kind` for life. */
  props: Readonly<NextResearchProps>
  emit: NextResearchEvents
  api: ResearchApi
  next: NextStore
  confirm(question: ConfirmOptions): Promise<boolean>
  now(): number
  /** Calls back at once and after each change; gives the function that ends it. */
  onRealtimeState(listener: (state: string) => void): () => void
  isPageVisible(): boolean
  /** Of the whole view, in px. */
  width(): number
}

export interface Context extends Surroundings {
  kind: ResearchAssetKind
  /** Active, on a page that can be seen. */
  isShown(): boolean
  /** Changes with the account, the conversation and its branch. */
  sessionScopeKey(): string
}

export function createContext(surroundings: Surroundings): Context {
  const { props, next } = surroundings
  return {
    ...surroundings,
    kind: props.kind,
    isShown: () => props.active !== false && surroundings.isPageVisible(),
    sessionScopeKey: () =>
      JSON.stringify([next.generation, next.sessionGeneration, next.pathKey, next.snapshot?.session.path_revision]),
  }
}
