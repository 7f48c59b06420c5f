import { withoutUndefined } from '@/utils/values'
import type { Output, ResearchTarget } from './outputs'
import type { WorkspaceTab } from './types'

export function tabIdOf(output: Output): string {
  return `${output.tabKind}:${output.id}`
}

/** The agent's bookkeeping files: they refresh a tab the user opened, but never open or reveal one. */
export function isJsonFile(output: Output): boolean {
  return output.tabKind === 'file' && /\.json$/i.test(output.path ?? '')
}

interface Surroundings {
  runId: string
  sessionId: string | undefined
  existing: WorkspaceTab | undefined
}

/** The fields an output lays over its tab. What the output does not say is left out, so the tab keeps it. */
export function tabOfOutput(output: Output, { runId, sessionId, existing }: Surroundings): WorkspaceTab {
  return withoutUndefined({
    id: tabIdOf(output),
    kind: output.tabKind,
    resourceId: output.id,
    title: output.title ?? (existing?.title || output.path || output.id),
    isDraft: output.isDraft,
    sourceRunId: output.sourceRunId ?? (runId || undefined),
    sourceSessionId: output.sourceSessionId ?? sessionId,
    draftId: output.draftId,
    sourceRevision: output.sourceRevision,
    configRevision: output.configRevision,
    path: output.path,
    codeType: output.codeType,
    readOnly: output.readOnly || undefined,
    ...contentFields(output, existing),
  })
}

function contentFields({ tabKind, content, etag }: Output, existing?: WorkspaceTab): Partial<WorkspaceTab> {
  const text = content === undefined ? {} : { draft: content, dirty: false }
  if (tabKind !== 'file') return { ...text, etag }

  const isNothingNew = etag ? etag === existing?.etag : content === undefined
  if (isNothingNew) return {}

  // Events are replayed and lists grow old: a text that the tab already has a version of may be newer. And a text
  // under a version tag that it didn't come with would be saved over later work without a conflict.
  const isFirst = !existing?.etag && (content !== undefined || existing?.draft === undefined)
  return isFirst ? { ...text, etag, needsValidation: !etag || undefined } : { needsValidation: true }
}

/** Asks a research tab for one run or tuning, and withdraws whatever it was asked for before. */
export function requestFields(target: ResearchTarget): Partial<WorkspaceTab> {
  return {
    requestedRunId: target.type === 'run' ? target.id : undefined,
    requestedTuningId: target.type === 'tuning' ? target.id : undefined,
    requestedVersionId: undefined,
    chosenInSessionId: undefined,
  }
}
