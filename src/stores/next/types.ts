import type { AssetReference, WorkspaceReference } from '@/services/api/records/references'
import type { DeliveryMode } from '@/services/api/records/sessions'

/** The sections of the main screen. */
export type PageId =
  'chat' | 'files' | 'factors' | 'strategies' | 'trading' | 'market' | 'schedules' | 'profile' | 'notifications'

/** What the main screen is asked to show beside the chat: the file tree or the document pane. */
export type WorkspaceRequestKind = '' | 'directory' | 'file' | 'skill' | 'factor' | 'strategy'

/** Stands for the session id in per-conversation tables while the conversation is not saved yet. */
export const NEW_CONVERSATION = 'new'

export interface ComposerReferences {
  workspace: WorkspaceReference[]
  assets: AssetReference[]
}

export interface SubmissionConfig {
  model_id: string
  thinking_level?: string
  workspace_references: WorkspaceReference[]
  asset_references: AssetReference[]
}

/** A message that the gateway has not confirmed. Every retry goes out under the same request id. */
export interface PendingSubmission {
  requestId: string
  text: string
  /** Null when the message starts a new session. */
  sessionId: string | null
  config: SubmissionConfig
  mode: DeliveryMode
  /** "failed": the gateway refused it. "uncertain": it may or may not have arrived. */
  status: 'sending' | 'failed' | 'uncertain'
  error?: string
  /** The run that a "steer" message was meant for. */
  targetRunId?: string
  /** The draft has not begun with the text all the time: what it begins with now is meant for another message. */
  hasLeftDraft?: boolean
  /** In the stored record only: the text also stands in front of the draft. */
  beginsDraft?: boolean
}

/** An edit or retry of a past message whose result is not on screen yet. */
export interface PendingResend {
  key: string
  requestId: string
  config: SubmissionConfig
}

export interface PendingAnswer {
  fingerprint: string
  requestId: string
}

export type SessionOperationAction = 'clone' | 'fork'

/** A clone or fork. The gateway carries it out as a run of its own. */
export interface SessionOperation {
  sessionId: string
  action: SessionOperationAction
  /** "unavailable": its progress cannot be followed, but it may still be going on. */
  state: 'running' | 'unavailable' | 'failed' | 'cancelled'
  requestId: string
  throughTurnId?: string
  runId?: string
  targetSessionId?: string
  sessionGeneration: number
  navigationGeneration: number
  error?: string
}

/** The merged progress of an analysis, a backtest or a tuning. */
export interface ResearchView {
  [field: string]: unknown
  event_seq?: number
  research_cursor?: string
  research_reset?: boolean
  research_terminal?: boolean
}
