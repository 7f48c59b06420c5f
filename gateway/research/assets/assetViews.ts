import type { Diagnostic } from '../../../src/services/api/records/research'
import { isRecord } from '../../../src/utils/values'
import { sample } from '../../core/statistics'
import { isoTime } from '../../core/time'
import { KindWords } from '../kinds'
import { valueOf, type Asset, type ResearchState } from '../state'
import { hasContent } from './assets'
import { parameterDiagnostics, sourceDiagnostics } from './validation'

const CARD_CURVE_POINTS = 48

function commonFields(asset: Asset) {
  return {
    id: asset.id,
    title: asset.title,
    description: asset.description,
    market: asset.market,
    code_type: asset.codeType,
    updated_at: isoTime(asset.updatedAt),
    ...(asset.isMachineLearning && { factor_kind: 'ml', read_only: true }),
    ...(asset.deletedAt && { deleted_at: isoTime(asset.deletedAt) }),
    ...(asset.kind === 'strategy' && { factor_binding: asset.binding }),
  }
}

function reportOf(diagnostics: Diagnostic[]) {
  return { status: diagnostics.length ? 'invalid' : 'valid', diagnostics }
}

function currentVersion(state: ResearchState, asset: Asset) {
  const { value, frozen } = state.entries.get(asset.currentVersionId ?? '') ?? {}
  return value && frozen ? { version: value.version, modified: !hasContent(asset, frozen) } : null
}

export function assetRecord(state: ResearchState, asset: Asset) {
  const { sourceRevision: source_revision, configRevision: config_revision } = asset
  return {
    ...commonFields(asset),
    source_revision,
    config_revision,
    parameters: asset.validParameters,
    parameters_draft: asset.parameters,
    validation: { ...reportOf(sourceDiagnostics(asset)), source_revision },
    parameter_validation: { ...reportOf(parameterDiagnostics(asset)), config_revision },
    current_version: currentVersion(state, asset),
  }
}

export function sourceRecord(state: ResearchState, asset: Asset) {
  return { ...assetRecord(state, asset), code: asset.code }
}

/** A card draws only the last points of a longer curve, so it gets the whole run in that many. */
function cardPreview(preview: unknown) {
  if (!isRecord(preview) || !Array.isArray(preview.curve)) return preview
  return { ...preview, curve: sample(preview.curve, CARD_CURVE_POINTS) }
}

export function assetSummary(state: ResearchState, asset: Asset) {
  const runs = state.historyOf(asset, 'run')
  const succeeded = runs.find(run => run.value.status === 'succeeded')
  const { status, metrics, performance_preview } = succeeded ? valueOf(succeeded) : {}
  return {
    ...commonFields(asset),
    version_count: state.historyOf(asset, 'version').length,
    [KindWords[asset.kind].runCountField]: runs.length,
    latest_run: runs.length ? { status: runs[0].value.status } : null,
    latest_successful_run: succeeded
      ? { status, metrics, performance_preview: cardPreview(performance_preview) }
      : null,
  }
}

/** As the agent announces it in a conversation. */
export function assetResource(asset: Asset) {
  const { id, kind, title, codeType, sourceRevision, configRevision } = asset
  return { id, kind, title, code_type: codeType, source_revision: sourceRevision, config_revision: configRevision }
}
