/** Reduces the members of the workspace record to their valid fields. Used for writing and for reading alike. */

import type { AssetReference, WorkspaceReference } from '@/services/api/records/references'
import { distinct, lastOf } from '@/utils/lists'
import { asCount, booleanOf, isRecord, textOf, withoutUndefined, type UnknownRecord } from '@/utils/values'
import { DOCUMENT_LENGTH_LIMIT, REFERENCE_LIMIT } from '../limits'
import { NEW_CONVERSATION, type ComposerReferences, type PendingSubmission } from '../types'
import type { FileOperationReceipt, WorkbenchState, WorkspaceTab } from '../workbench/types'
import { isBoundedText, isFilledText, isOneOf, isRequestId, isSafeId, isWorkspacePath } from './fieldChecks'

/**
 * A label that fails at this limit costs a tab its whole entry, because a tab needs a title, but
 * costs a reference only its name or title.
 */
const LABEL_LENGTH_LIMIT = 256
const TAB_KINDS = ['file', 'factor', 'strategy', 'research'] as const
const FILE_ACTIONS = ['create_file', 'create_directory', 'copy', 'relocate', 'delete'] as const
const ASSET_KINDS = [
  'factor',
  'factor_analysis',
  'factor_tuning',
  'factor_version',
  'strategy',
  'strategy_backtest',
  'strategy_tuning',
] as const

/**
 * Turns a failed check into undefined, so that one bad optional field falls away while the rest of
 * the object is kept.
 */
const safeId = (value: unknown) => (isSafeId(value) ? value : undefined)
const label = (value: unknown) => (isBoundedText(value, LABEL_LENGTH_LIMIT) ? value : undefined)

/** A document is stored whole or not at all: cut short, it would be saved over the complete file after a restart. */
function documentFields({ draft, dirty }: UnknownRecord): Pick<WorkspaceTab, 'draft' | 'dirty'> {
  if (typeof draft !== 'string') return { dirty: booleanOf(dirty) }
  // Over the limit the dirty flag goes together with the text, so the tab doesn't claim unsaved
  // changes that the record does not hold. A draft of exactly the limit is kept.
  return draft.length <= DOCUMENT_LENGTH_LIMIT ? { draft, dirty: booleanOf(dirty) } : {}
}

function settingsDraftOf(draft: unknown): WorkspaceTab['settingsDraft'] {
  // The length is that of the whole serialized input, so fields that are not copied below count
  // too. It also bounds parameters, whose contents are passed on as they are.
  if (!isRecord(draft) || JSON.stringify(draft).length > DOCUMENT_LENGTH_LIMIT) return undefined
  return withoutUndefined({
    title: textOf(draft.title),
    description: textOf(draft.description),
    parameters: isRecord(draft.parameters) ? draft.parameters : undefined,
    bindingVersionId: textOf(draft.bindingVersionId),
    bindingFactorId: textOf(draft.bindingFactorId),
  })
}

/**
 * Required fields decide over the tab as a whole, optional ones only over themselves: a bad id,
 * kind or title returns null, while a bad etag or draftId is just left out.
 */
export function sanitizeWorkspaceTab(tab: unknown): WorkspaceTab | null {
  if (!isRecord(tab) || tab.toolPreview) return null
  const { id, kind } = tab
  const title = label(tab.title)
  const path = isWorkspacePath(tab.path) ? tab.path : undefined
  const resourceId = safeId(tab.resourceId)
  if (!isFilledText(id, 512) || !isOneOf(kind, TAB_KINDS) || title === undefined) return null
  // What a tab points to depends on its kind. A 'strategy' tab with a valid path but no valid
  // resourceId is refused, and a 'file' tab with only a resourceId is refused as well.
  if (kind === 'file' ? !path : !resourceId) return null

  return withoutUndefined({
    id,
    kind,
    title,
    path,
    resourceId,
    ...documentFields(tab),
    etag: isFilledText(tab.etag, 512) ? tab.etag : undefined,
    sourceRevision: asCount(tab.sourceRevision),
    settingsDraft: settingsDraftOf(tab.settingsDraft),
    configRevision: asCount(tab.configRevision),
    codeType: isOneOf(tab.codeType, ['python', 'formula']) ? tab.codeType : undefined,
    draftId: safeId(tab.draftId),
    sourceRunId: safeId(tab.sourceRunId),
    sourceSessionId: safeId(tab.sourceSessionId),
    isDraft: booleanOf(tab.isDraft),
    readOnly: booleanOf(tab.readOnly),
    frozenRunId: safeId(tab.frozenRunId),
    requestedRunId: safeId(tab.requestedRunId),
    requestedVersionId: safeId(tab.requestedVersionId),
    requestedTuningId: safeId(tab.requestedTuningId),
    chosenInSessionId: safeId(tab.chosenInSessionId),
  })
}

/**
 * An entry reads as run id, tab kind and a remainder that may itself contain colons.
 * 'r1:factor:a:b' splits into 'r1', 'factor' and ['a', 'b'], which is joined back to 'a:b' and
 * accepted if 'r1' passes isSafeId; 'r1:factor' leaves an empty remainder and is refused.
 */
export function isSuppressionEntry(entry: unknown): entry is string {
  if (!isBoundedText(entry, 768)) return false
  const [runId, tabKind, ...rest] = entry.split(':')
  return isSafeId(runId) && isOneOf(tabKind, TAB_KINDS) && rest.join(':') !== ''
}

export function sanitizeReceipt(receipt: unknown): FileOperationReceipt | null {
  if (!isRecord(receipt)) return null
  const { requestId, path, action, status } = receipt
  const targetPath = isWorkspacePath(receipt.targetPath) ? receipt.targetPath : undefined
  const isValid =
    isRequestId(requestId) && isWorkspacePath(path) && isOneOf(action, FILE_ACTIONS) && isBoundedText(status, 64)
  return isValid ? withoutUndefined({ requestId, path, targetPath, action, status }) : null
}

export function sanitizeWorkbench(workbench: unknown, storedTabIds: ReadonlySet<string>): WorkbenchState | null {
  if (!isRecord(workbench) || !Array.isArray(workbench.tabIds)) return null
  // Ids whose tab was not stored are taken out first, so the current tab is chosen from those that
  // remain. With tabs a and b stored, tabIds [a, c, b] and currentTabId c give [a, b] and the last
  // one, b.
  const tabIds = distinct<string>(workbench.tabIds.filter(id => storedTabIds.has(id)))
  const currentTabId = tabIds.find(id => id === workbench.currentTabId) ?? lastOf(tabIds)
  return withoutUndefined({ open: booleanOf(workbench.open), tabIds, currentTabId })
}

function sanitizeWorkspaceReference(reference: unknown): WorkspaceReference | null {
  if (!isRecord(reference)) return null
  const { kind, path } = reference
  if (!isOneOf(kind, ['file', 'directory']) || !isWorkspacePath(path)) return null
  return withoutUndefined({ kind, path, name: label(reference.name) })
}

function sanitizeAssetReference(reference: unknown): AssetReference | null {
  if (!isRecord(reference)) return null
  const { kind, id } = reference
  if (!isOneOf(kind, ASSET_KINDS) || !isSafeId(id)) return null
  return withoutUndefined({ kind, id, title: label(reference.title) })
}

/** `strict` refuses the lot for one bad item: a message must not be retried with fewer references than it had. */
export function sanitizeReferences(workspace: unknown, assets: unknown, strict = false): ComposerReferences | null {
  if (!Array.isArray(workspace) || !Array.isArray(assets)) return null
  const count = workspace.length + assets.length
  // Counted over both lists and before bad items are dropped, so invalid references use up the
  // limit as well.
  if (count > REFERENCE_LIMIT) return null

  const kept = {
    workspace: workspace.flatMap(reference => sanitizeWorkspaceReference(reference) ?? []),
    assets: assets.flatMap(reference => sanitizeAssetReference(reference) ?? []),
  }
  // With three references of which one is bad, two are kept: strict returns null, the default
  // returns the two.
  return strict && kept.workspace.length + kept.assets.length < count ? null : kept
}

export function sanitizePendingSubmission(submission: unknown, conversationKey: string): PendingSubmission | null {
  if (!isRecord(submission) || !isRecord(submission.config)) return null
  const { requestId, text, config, mode } = submission
  // The key under which the message is filed has to agree with the sessionId inside it. For
  // NEW_CONVERSATION that is exactly null, so a submission with no sessionId field is refused
  // there.
  const sessionId = conversationKey === NEW_CONVERSATION ? null : conversationKey
  const references = sanitizeReferences(config.workspace_references, config.asset_references, true)
  if (submission.sessionId !== sessionId || !isRequestId(requestId) || !isOneOf(mode, ['queue', 'steer'])) return null
  if (typeof text !== 'string') return null
  // References that strict checking turned down refuse the whole submission, as does a missing
  // model; a bad thinking_level is only dropped.
  if (!isFilledText(config.model_id, 160) || !references) return null

  return withoutUndefined<PendingSubmission>({
    requestId,
    text,
    sessionId,
    config: withoutUndefined({
      model_id: config.model_id,
      thinking_level: isFilledText(config.thinking_level, 64) ? config.thinking_level : undefined,
      workspace_references: references.workspace,
      asset_references: references.assets,
    }),
    mode,
    // Whoever reads this back cannot know what became of a message that was still "sending".
    status: submission.status === 'failed' ? 'failed' : 'uncertain',
    error: isBoundedText(submission.error, 1024) ? submission.error : undefined,
    targetRunId: safeId(submission.targetRunId),
    hasLeftDraft: submission.hasLeftDraft === true || undefined,
    beginsDraft: submission.beginsDraft === true || undefined,
  })
}
