/** Questions about one block of a run's process. Stored blocks may lack any field. */
import type { TimelineBlock } from '@/services/api/records/runs'
import { filledText, isRecord, ownValue, textOf, type UnknownRecord } from '@/utils/values'

export type ActivityCategory =
  'read' | 'write' | 'edit' | 'command' | 'web_search' | 'web_fetch' | 'search' | 'file' | 'other' | 'compaction'

/**
 * Keyed by tool name. A tool that is not listed is sorted by the kind of its detail.
 */
const ToolCategories: Readonly<Record<string, ActivityCategory>> = {
  read: 'read',
  write: 'write',
  edit: 'edit',
  bash: 'command',
  mirt_web_search: 'web_search',
  mirt_web_fetch: 'web_fetch',
}

/**
 * Gives an empty record when there is no usable detail, so callers can read fields from it without
 * a check.
 */
export function detailOf(block: TimelineBlock): UnknownRecord {
  return isRecord(block.detail) ? block.detail : {}
}

/**
 * A block stored without a status counts as finished.
 */
export function statusOf(block: TimelineBlock): string {
  return textOf(block.status) ?? 'completed'
}

/**
 * The tool name goes before the detail: "bash" is a command whatever its detail says, while an
 * unlisted tool with the detail kind "search" is a search. An unlisted tool with an unknown kind
 * is "other"; text, images and thinking have no category.
 */
export function activityCategory(block: TimelineBlock): ActivityCategory | undefined {
  if (block.kind === 'compaction') return 'compaction'
  if (block.kind !== 'tool') return undefined
  const { kind } = detailOf(block)
  const byDetail = kind === 'file' || kind === 'command' || kind === 'search' ? kind : 'other'
  return ownValue(ToolCategories, block.name ?? '') ?? byDetail
}

/**
 * Either sign is enough, so a tool under another name counts when its detail says "command".
 */
export function isCommand(block: TimelineBlock): boolean {
  return block.name === 'bash' || detailOf(block).kind === 'command'
}

export function commandOf(block: TimelineBlock): string {
  return textOf(detailOf(block).command)?.trim() ?? ''
}

/**
 * Other kinds of detail may carry an error too, but it is not reported here.
 */
export function fetchErrorOf(block: TimelineBlock): string | undefined {
  const detail = detailOf(block)
  return detail.kind === 'fetch' ? filledText(detail.error) : undefined
}

export function isQuestion(block: TimelineBlock): boolean {
  return block.kind === 'tool' && detailOf(block).kind === 'user_input'
}

/** For a question what became of it, for any other block its own status. */
export function outcomeOf(block: TimelineBlock): string {
  // A question whose call is "running" and whose detail says "stale" gives "stale"; if its detail
  // has no status, the block's own is used.
  return (isQuestion(block) && filledText(detailOf(block).status)) || statusOf(block)
}

export function isPendingQuestion(block: TimelineBlock): boolean {
  return isQuestion(block) && detailOf(block).status === 'pending'
}

/**
 * The wait can be recorded in the question's detail or in the status of the tool call, and either
 * one counts.
 */
export function isWaitingForUser(block: TimelineBlock): boolean {
  return isPendingQuestion(block) || (block.kind === 'tool' && block.status === 'waiting_user_input')
}

export function isRunningCompaction(block: TimelineBlock): boolean {
  return block.kind === 'compaction' && block.status === 'running'
}
