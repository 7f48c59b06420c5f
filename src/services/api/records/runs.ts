/** A run is the agent's work on one message. It reaches the app as a stored record and as live events. */
import type { UnknownRecord } from '@/utils/values'

type TerminalRunStatus = 'completed' | 'failed' | 'cancelled' | 'suspended'

/** What a run is doing now: "thinking", "tool:bash", "waiting_user_input" … */
export interface RunStage {
  code: string
  at?: string
}

/** The data of one event of a run's channel. Fields that belong to one type are checked where they are read. */
export interface RunEvent {
  type: string
  /** 1 for the run's first event, one more for each further one. Stage events have none. */
  seq?: number
  at?: string
  run_id?: string
  /** Only in events of the type "stage". */
  stage?: RunStage
  [field: string]: unknown
}

export type ToolDetailKind = 'file' | 'command' | 'search' | 'fetch' | 'generic' | 'user_input'

/** What a tool block shows about its call. */
export interface ToolDetail {
  kind: ToolDetailKind
  path?: string
  command?: string
  query?: string
  output?: string
  /** For a fetch, one of `FetchErrorCodes`. */
  error?: string
  request_id?: string
  status?: string
  exitCode?: number
  questions?: unknown[]
  answers?: UnknownRecord
  truncated?: boolean
  host?: string
  title?: string
  content_chars?: number
  [field: string]: unknown
}

type TimelineBlockKind = 'text' | 'thinking' | 'tool' | 'task' | 'image' | 'compaction'

/** Whether the workspace operation of a tool call was carried out. */
type ExecutionStatus = 'executing' | 'executed' | 'failed' | 'uncertain'

/** One item of a run's timeline. Blocks are shared between records: replace them, never edit them. */
export interface TimelineBlock {
  id: string
  kind: TimelineBlockKind
  /** Of the event that created the block; the timeline's order key. */
  seq?: number
  content?: string
  /**
   * "running", then "completed" or the run's final status. Tools also end "observed" (changed the workspace
   * without an operation report) or "uncertain", compactions "interrupted"; tasks carry their own.
   */
  status?: string
  started_at?: string
  finished_at?: string
  duration_ms?: number | null
  message_id?: string
  content_index?: number
  stop_reason?: string
  name?: string
  /** A tool's detail, or a compaction's last event. */
  detail?: ToolDetail | RunEvent
  tool_call_id?: string
  operation_id?: string
  fingerprint?: unknown
  file_fingerprint?: unknown
  post_file_fingerprint?: unknown
  execution_status?: ExecutionStatus
  execution_started_at?: string
  execution_finished_at?: string
  execution_success?: boolean
  execution_is_error?: boolean
  execution_error?: string | null
  execution_error_code?: string
  task?: UnknownRecord
  image?: UnknownRecord

  // Only in stored blocks.
  /** The run that stores the image, when it is not the block's own. */
  image_run_id?: string
  image_source_path?: string
  user_input_id?: string
  progress?: unknown
  resource?: unknown
  reference?: unknown
}

export interface RunWarning {
  id: string
  /** "workspace_unarchived_files", "workspace_archive_failed", or what the gateway stored. */
  code: string
}

/** The tokens a run shows. Null: the figure was not reported. */
export interface RunUsage {
  /** Uncached input, cache reads and cache writes. */
  input_tokens: number | null
  /** Uncached input and cache writes. */
  uncached_input_tokens: number | null
  cache_read_tokens: number | null
  cache_write_tokens: number | null
  output_tokens: number | null
  total_tokens: number | null
  request_count: number
}

/** The tokens of the closing summary request. */
export interface SummaryUsage {
  /** Uncached input. */
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
}

/** What the model reports after one request. */
export interface ModelUsage extends Partial<SummaryUsage> {
  totalTokens?: number
}

export interface SessionTokens extends SummaryUsage {
  total: number
}

export interface ContextUsage {
  tokens: number | null
  contextWindow: number
  percent: number | null
}

/** The agent runtime's counters, totals of its whole session. */
export interface SessionStats {
  sessionId: string
  userMessages: number
  assistantMessages: number
  toolCalls: number
  toolResults: number
  totalMessages: number
  tokens: SessionTokens
  /** US dollars. */
  cost: number
  sessionFile?: string
  collected_at?: string
  contextUsage?: ContextUsage
}

export type StatsPhase = 'baseline' | 'update' | 'final'

/** One statistics event, its `stats` as received. */
export interface NativeStatsEntry {
  phase: StatsPhase
  stats?: unknown
  error?: string
  collected_at?: string
}

type UsageSource = 'assistant_usage' | 'pi_rpc' | 'combined' | 'unavailable'
export type StatsStatus = 'available' | 'partial' | 'unavailable' | 'legacy'

export interface RunCost {
  turn_usd: number | null
  session_usd: number | null
}

/** How full the context window is. */
export interface RunContext {
  tokens?: number | null
  limit?: number | null
  percent?: number | null
  /** "pi_rpc", "last_model_usage", or what the gateway stored. */
  source?: string
}

interface FinalSummary {
  text: string
  source?: 'model' | 'fallback'
}

/** A run as stored by the gateway and as folded from its events. Read its id with `runIdOf`. */
export interface RunRecord {
  id?: string
  run_id?: string
  root_turn_id?: string
  /** Anything but a `TerminalRunStatus` counts as live. */
  status?: string
  /** Of the whole turn, when that has several runs. */
  logical_status?: string
  stage?: RunStage | null
  model_id?: string
  created_at?: string
  active_segment_created_at?: string
  finished_at?: string | null
  duration_ms?: number | null
  error?: string | null
  error_code?: string | null
  last_seq?: number

  timeline?: TimelineBlock[]
  warnings?: RunWarning[]
  /** The run's text is divided into assistant messages. */
  message_boundaries?: boolean
  final_message_id?: string | null
  final_summary?: FinalSummary | null
  website_sources?: unknown[]
  /** The tool calls that read an image file. */
  image_read_attempts?: unknown[]

  /** The thinking, tool and compaction blocks; the gateway may send only their count and serve them in pages. */
  process?: TimelineBlock[]
  process_count?: number
  process_loaded?: boolean
  process_loading?: boolean
  process_has_more?: boolean
  process_cursor?: string | null

  usage?: Partial<RunUsage>
  reported_usage?: RunUsage
  usage_source?: UsageSource
  stats_status?: StatsStatus
  native_stats?: SessionStats | null
  native_events?: NativeStatsEntry[]
  cost?: RunCost
  context?: RunContext
  summary_usage?: SummaryUsage
  summary_usage_counted?: boolean

  /** A forked turn inherited only a part of this run. */
  inherited_partial?: boolean
  included_run_ids?: string[]

  /** The run is a clone or fork of its session. */
  session_operation?: boolean
  command?: string
  request_id?: string
  target_session_id?: string
}

export function isTerminalRunStatus(status: unknown): status is TerminalRunStatus {
  return status === 'completed' || status === 'failed' || status === 'cancelled' || status === 'suspended'
}

export function runIdOf(run: Pick<RunRecord, 'id' | 'run_id'> | null | undefined): string {
  return String(run?.id || run?.run_id || '')
}

/** A final run's stored answer is trusted over live blocks, so it needs neither a channel nor live events. */
export function isFinalRun(run: RunRecord): boolean {
  return isTerminalRunStatus(run.status) && run.message_boundaries === true && run.inherited_partial !== true
}
