/*
 * Turns a request body into the Submission that a turn starts from, throwing at the first field
 * that breaks a rule. The two reference lists are checked item by item, then counted together,
 * because the limit and the rule on empty text depend on both. Seeded turns skip the body and get
 * the same shape from plainSubmission.
 */
import type { AssetKind, AssetReference, WorkspaceReference } from '../../src/services/api/records/references'
import { fieldsOf, invalid, textField, type Fields } from '../core/body'
import type { Call } from '../core/routes'
import type { ResearchControls } from '../research'
import { DEFAULT_MODEL_ID, modelChoiceOf } from '../settings'
import type { Submission } from './state'

const MAX_REFERENCES = 20
/**
 * The two families differ: factor_analysis and strategy_backtest pass, factor_backtest does not.
 */
const ASSET_KIND = /^(factor(_analysis|_tuning|_version)?|strategy(_backtest|_tuning|_version)?)$/
const ASSET_ID = /^[^/?#\\]+$/

function listField(fields: Fields, name: string): Fields[] {
  // An absent or null list counts as empty; any other value that is not an array is refused.
  const list = fields[name] ?? []
  if (!Array.isArray(list)) throw invalid(name)
  return list.map(item => fieldsOf(item, name))
}

function workspaceReferenceOf(fields: Fields): WorkspaceReference {
  const kind = textField(fields, 'kind', /^(file|directory)$/) as WorkspaceReference['kind']
  const path = textField(fields, 'path', /^[^\\:]+$/)
  const segments = path.split('/')
  // Empty segments rule out a leading, trailing or doubled slash, and the dot test rules out both
  // .. and hidden names. For reports/a.md the segments pass and the name becomes a.md.
  if (segments.some(segment => segment === '' || segment.startsWith('.'))) throw invalid('path')
  return { kind, path, name: segments[segments.length - 1] }
}

/** The body that starting, sending, resending and retrying have in common. */
export function submissionOf({ body, user }: Call, research: ResearchControls): Submission {
  const fields = fieldsOf(body)
  const text = textField(fields, 'text')
  const deliveryMode = fields.delivery_mode ?? 'queue'
  if (deliveryMode !== 'queue' && deliveryMode !== 'steer') throw invalid('delivery_mode')

  const workspaceReferences = listField(fields, 'workspace_references').map(workspaceReferenceOf)
  const assetReferences = listField(fields, 'asset_references').map((reference): AssetReference => {
    const id = textField(reference, 'id', ASSET_ID)
    // The title is looked up for this user and not read from the body.
    return { kind: textField(reference, 'kind', ASSET_KIND) as AssetKind, id, title: research.titleOf(user.id, id) }
  })
  const referenceCount = workspaceReferences.length + assetReferences.length
  if (referenceCount > MAX_REFERENCES) throw invalid('references')
  // Blank text is accepted when at least one reference comes with it.
  if (referenceCount === 0 && text.trim() === '') throw invalid('text')

  return { text, modelId: modelChoiceOf(fields).model_id, deliveryMode, workspaceReferences, assetReferences }
}

export function plainSubmission(text: string): Submission {
  return { text, modelId: DEFAULT_MODEL_ID, deliveryMode: 'queue', workspaceReferences: [], assetReferences: [] }
}
