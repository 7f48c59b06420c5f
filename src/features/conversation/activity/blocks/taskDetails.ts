/** The progress and the results of a research task. */
import { lastPathPart } from '@/platform/files/fileNames'
import type { AssetKind, AssetReference, WorkspaceReference } from '@/services/api/records/references'
import type { TimelineBlock } from '@/services/api/records/runs'
import { filledText, hasOwn, isRecord, recordsIn, textOf } from '@/utils/values'
import { AssetKindLabels } from '../../model/referenceLinks'
import { imageSourcePath } from '../images/imagePaths'

/**
 * Accepts a record only with a known kind and an id of 24 hex digits. Hyphens become underscores
 * first, so "strategy-backtest" matches the key "strategy_backtest", and the id is lowercased so
 * that one asset has one spelling.
 */
function assetOf(candidate: unknown): AssetReference | undefined {
  if (!isRecord(candidate)) return undefined
  const kind = textOf(candidate.kind)?.replace(/-/g, '_') ?? ''
  const id = textOf(candidate.id) ?? ''
  if (!hasOwn(AssetKindLabels, kind) || !/^[0-9a-f]{24}$/i.test(id)) return undefined
  const title = filledText(candidate.title)
  return { kind: kind as AssetKind, id: id.toLowerCase(), ...(title ? { title } : {}) }
}

export function researchResultOf({ kind, task, resource, reference }: TimelineBlock): AssetReference | undefined {
  // The order is the priority: the first candidate that passes assetOf wins, and a malformed one
  // merely gives way to the next.
  return kind === 'task'
    ? [task?.resource, task?.reference, task, resource, reference].map(assetOf).find(Boolean)
    : undefined
}

export function taskFilesOf({ task }: TimelineBlock): { label: string; reference: WorkspaceReference }[] {
  // Keyed by the path inside the workspace, so a file reported in both absolute and relative form
  // is listed once, under its first label.
  const labels = new Map<string, string>()
  for (const file of recordsIn(task?.files)) {
    const path = imageSourcePath(file.path)
    if (path && !labels.has(path)) labels.set(path, filledText(file.title) ?? lastPathPart(path))
  }
  return [...labels].map(([path, label]) => ({ label, reference: { kind: 'file', path } }))
}

/**
 * A value outside 0 to 100 gives undefined and is not clamped: 120 shows no progress rather than
 * 100. The block's own progress counts only when the task has none.
 */
export function taskPercentOf(block: TimelineBlock): number | undefined {
  const progress = block.task?.progress ?? block.progress
  const percent = isRecord(progress) ? progress.percent : undefined
  return typeof percent === 'number' && percent >= 0 && percent <= 100 ? percent : undefined
}
