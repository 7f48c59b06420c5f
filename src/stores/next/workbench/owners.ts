import type { GatewayApi } from '@/services/api/gatewayApi'
import { objectOrEmpty } from '@/utils/values'
import { isTuningKind, ownerFieldOf, ownerKindOf } from './researchKinds'

type DetailCalls = Pick<typeof GatewayApi.factors, 'runDetail' | 'tuningDetail' | 'version'>

export interface ResearchDetailApi {
  factors: DetailCalls
  strategies: DetailCalls
}

export interface Ownership {
  /** The record that the gateway answered with. */
  id: unknown
  /** Its factor or strategy; empty when the gateway names none. */
  ownerId: string
}

function fetchDetail(api: ResearchDetailApi, kind: string, id: string): Promise<unknown> {
  const calls = ownerKindOf(kind) === 'factor' ? api.factors : api.strategies
  if (isTuningKind(kind)) return calls.tuningDetail(id)
  return kind.endsWith('_version') ? calls.version(id) : calls.runDetail(id)
}

/** Asks which factor or strategy a run, a tuning or a version belongs to. */
export async function fetchOwnership(api: ResearchDetailApi, kind: string, id: string): Promise<Ownership> {
  const reply = await fetchDetail(api, kind, id)
  const detail = objectOrEmpty(reply)
  const ownerId = detail[ownerFieldOf(kind)]
  return { id: detail.id, ownerId: typeof ownerId === 'string' || typeof ownerId === 'number' ? String(ownerId) : '' }
}
