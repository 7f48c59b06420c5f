/** How the record of a candidate's run that was read and the events of its stream make up what is shown. */
import type { ResearchAssetKind, ResearchRun } from '@/services/api/records/research'
import { isSameData } from '@/utils/sameData'
import { objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { isFilled, valueText } from '../../../results/format/looseValues'
import { isTerminalResearchStatus } from '../../../results/runStatus'
import { SettledBillingStatuses } from '../../runContent/progress/runCredits'

export interface CandidateAddress {
  kind: ResearchAssetKind
  assetId: string
  tuningId: string
  runId: string
}

const firstText = (...values: unknown[]) => valueText(values.find(isFilled))

export function belongsTo(run: ResearchRun, { kind, assetId, tuningId, runId }: CandidateAddress): boolean {
  const origin = objectOrEmpty(run.origin)
  const batchId = firstText(run.tuning_id, run.tuning_task_id, origin.tuning_id, origin.tuning_task_id)
  const ownerId = kind === 'factor' ? run.factor_id : run.strategy_id
  return run.id === runId && ownerId === assetId && (!batchId || batchId === tuningId)
}

/** Finished and paid for: its stream has nothing more to say. */
export function isSettled(run: ResearchRun): boolean {
  const billing = objectOrEmpty(run.billing)
  const status = firstText(run.billing_status, billing.billing_status, billing.state, billing.status)
  const isPaid =
    run.terminal === true || run.billing_mode === 'off' || [...SettledBillingStatuses, 'shadow'].includes(status)
  return isTerminalResearchStatus(run.status) && isPaid
}

/** Takes over only what the patch touched, so that the fuller fields of the record that was read stay. */
export function withPatch(shown: UnknownRecord, before: UnknownRecord, after: UnknownRecord): UnknownRecord {
  const patched = { ...shown }
  for (const key of Object.keys({ ...before, ...after })) {
    if (!(key in after)) delete patched[key]
    else if (after[key] !== before[key]) patched[key] = after[key]
  }
  return patched
}

/** What the stream has said since the record was asked for is newer than the record. */
export function withReread(shown: UnknownRecord, reply: ResearchRun, liveThen: UnknownRecord, liveNow: UnknownRecord) {
  const newer = Object.entries(liveNow).filter(([key, value]) => !isSameData(value, liveThen[key]))
  const isBehind = isTerminalResearchStatus(liveNow.status) && !isTerminalResearchStatus(reply.status)
  return { ...shown, ...reply, ...Object.fromEntries(newer), ...(isBehind && { status: liveNow.status }) }
}
