/** Conversations as the gateway tells them. */
import type { AssetReference, WorkspaceReference } from './references'
import type { RunRecord, TimelineBlock } from './runs'

export type DeliveryMode = 'queue' | 'steer'

export interface SessionActivity {
  /** "running" while a run is active. */
  state: string
  completion_seq: number
  read_completion_seq: number
}

/** A check or a recovery of a session's context. */
export interface ContextJob {
  id: string
  status: string
  session_id?: string
  error?: { message?: unknown }
  reason?: unknown
}

export interface SessionContext {
  state:
    | 'ready'
    | 'unverified'
    | 'checkpoint_pending'
    | 'backup_pending'
    | 'recovering'
    | 'recovery_required'
    | 'unavailable'
  revision: number
  messages?: { id: string; can_edit: boolean; edit_unavailable_reason?: string }[]
  reason?: string
  recovery_notice?: { message: string }
  job?: ContextJob
}

export interface SessionRecord {
  id: string
  title: string
  pinned: boolean
  updated_at: string
  active_run_id?: string | null
  /** Edits and retries branch the conversation; this names the branch that is shown. */
  current_path_id?: string | null
  path_revision?: string
  activity?: SessionActivity
  native_context?: SessionContext
}

export interface MessageRecord {
  id: string
  role: 'user' | 'assistant'
  content: string
  run_id?: string | null
  created_at?: string
  delivery_mode?: DeliveryMode
  /** Of a steering message: how far the run had come when it was delivered. */
  event_seq?: number
  workspace_references?: WorkspaceReference[]
  asset_references?: AssetReference[]
  can_edit?: boolean
  edit_capability_state?: string
  edit_unavailable_reason?: string
}

export interface Feedback {
  run_id?: string
  message_id?: string
  rating: 'up' | 'down' | null
}

export interface TurnRecord {
  id: string
  ordinal: number
  messages: MessageRecord[]
  runs: RunRecord[]
  feedback?: Feedback[]
}

export interface QueuedMessage {
  id: string
  text: string
  status: 'pending' | 'dispatching' | 'rejected' | 'uncertain' | 'consumed' | 'cancelled'
  delivery_mode: DeliveryMode
  source?: string
  error_code?: string
  user_message?: string
  error?: string
  workspace_references?: WorkspaceReference[]
  asset_references?: AssetReference[]
}

export interface UserInputQuestion {
  id: string
  header: string
  question: string
  options: { id: string; label: string; description?: string }[]
  multi_select?: boolean
}

export interface UserInputAnswer {
  selected_option_ids: string[]
  custom_text: string | null
  skipped?: boolean
}

/** One to three questions that the agent asks before it goes on. */
export interface UserInputRequest {
  id: string
  version: number
  status: 'pending' | 'answered' | 'cancelled' | 'stale'
  delivery_state?: string | null
  session_id?: string | null
  path_id?: string | null
  fingerprint?: string
  questions: UserInputQuestion[]
  answers?: Record<string, UserInputAnswer> | null
  allow_skip?: boolean
  run_id?: string
  root_turn_id?: string
  tool_call_id?: string
  requested_seq?: number
}

export interface UserInputs {
  requests: UserInputRequest[]
  blocked: boolean
}

interface MessageQueue {
  messages: QueuedMessage[]
  paused: boolean
  active_run_id?: string | null
}

export interface SessionSnapshot {
  session: SessionRecord
  active_run?: RunRecord | null
  user_inputs?: UserInputs
  queue?: MessageQueue
  context?: SessionContext
  revision?: string
}

export interface SessionListReply {
  sessions: SessionRecord[]
  pinned_sessions?: SessionRecord[]
  next_cursor?: string | null
  has_more?: boolean
}

export interface TurnsPage {
  turns: TurnRecord[]
  next_cursor?: string | null
  has_more: boolean
  path_revision?: string
}

export interface TurnProcessPage {
  root_turn_id: string
  path_revision?: string
  segments: { run_id: string; process?: TimelineBlock[]; timeline?: TimelineBlock[] }[]
  has_more: boolean
  next_cursor?: string | null
}

/** What goes out with a message beside its text. */
export interface MessageConfig {
  model_id: string
  thinking_level?: string
  workspace_references?: WorkspaceReference[]
  asset_references?: AssetReference[]
}

interface SubmissionReply {
  /** Only when a run started for the message. */
  run_id?: string | null
}

export interface StartReply {
  session: SessionRecord
  submission?: SubmissionReply
}

/** The reply to a resend, a retry, a clone or a fork. */
export interface BranchReply extends SubmissionReply {
  target_session_id?: string | null
}

export interface AnswerReply extends SubmissionReply {
  request?: UserInputRequest
}

/** The members are checked where they are turned into tabs. */
export interface SessionResourcesReply {
  resources?: unknown[]
  tasks?: unknown[]
  path_revision?: string
}
