import type { SessionRecord } from '@/services/api/records/sessions'
import type { NextState } from './state'

/** A session on one of its conversation paths. Edits and retries move a session to another path. */
export interface SessionPath {
  sessionId: string | null
  pathId: string | null
  pathRevision: string | null
}

export function pathOf(session: SessionRecord | null | undefined): SessionPath {
  return {
    sessionId: session?.id ?? null,
    pathId: session?.current_path_id ?? null,
    pathRevision: session?.path_revision || null,
  }
}

export function isSamePath(a: SessionPath, b: SessionPath): boolean {
  return a.sessionId === b.sessionId && a.pathId === b.pathId && a.pathRevision === b.pathRevision
}

/** What an action was started for. Each question includes the ones above it. */
export interface Scope extends SessionPath {
  generation: number
  sessionGeneration: number
  /** The user's state has not been cleared since. */
  sameUser(): boolean
  /** No other conversation has been asked for since. */
  sameVisit(): boolean
  /** The same session is on screen. */
  sameSession(): boolean
  /** It is still on the same path and revision. */
  samePath(): boolean
}

/** Taken before the first wait of an action and asked after each: a late result is dropped. */
export function captureScope(state: NextState): Scope {
  const { generation, sessionGeneration } = state
  const path = pathOf(state.session)

  const sameUser = () => state.generation === generation
  const sameVisit = () => sameUser() && state.sessionGeneration === sessionGeneration
  const sameSession = () => sameVisit() && (state.session?.id ?? null) === path.sessionId
  const samePath = () => sameVisit() && isSamePath(pathOf(state.session), path)

  return { ...path, generation, sessionGeneration, sameUser, sameVisit, sameSession, samePath }
}
