import { Refusal, type Routes } from '../core/routes'
import type { ResearchControls } from '../research'
import type { Agent } from './agent'
import type { Ledger } from './ledger'
import type { ConversationState, Session } from './state'

/** What the route files of the conversation share. */
export interface Area {
  routes: Routes
  state: ConversationState
  agent: Agent
  ledger: Ledger
  research: ResearchControls
}

export function requireUsableContext(session: Session): void {
  if (['recovering', 'recovery_required', 'unavailable'].includes(session.contextState)) {
    throw new Refusal(409, 'session_context_unavailable', '会话上下文暂不可用')
  }
}

/** Editing, retrying, cloning and forking need a history that stands still. */
export function requireSettled(session: Session): void {
  requireUsableContext(session)
  if (session.activeRun) throw new Refusal(409, 'session_busy', '会话正在运行，请稍后重试')
}
