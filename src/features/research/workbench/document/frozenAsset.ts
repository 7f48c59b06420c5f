import type { ResearchAsset, ResearchAssetKind, ResearchRun } from '@/services/api/records/research'
import { toNumberOrNull } from '@/utils/values'
import { knownMarket } from '../core/markets'

/** The asset as it was for one run. Without the run, an empty one that stands in while it is read. */
export function frozenAsset(kind: ResearchAssetKind, id: string, title: string, run?: ResearchRun): ResearchAsset {
  return {
    id,
    title: run?.title || title,
    description: run?.description ?? '',
    market: knownMarket(run?.market).id,
    source_revision: toNumberOrNull(run?.source_revision) ?? 0,
    config_revision: toNumberOrNull(run?.config_revision) ?? 0,
    code: run?.code ?? '',
    code_type: run?.code_type,
    parameters: kind === 'factor' ? run?.params : run?.parameters,
    factor_binding: run?.factor_binding,
  }
}
