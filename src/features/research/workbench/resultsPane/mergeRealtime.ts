/** A run or a tuning is known twice: as last fetched, and as its channel tells it. */
import { isSameData } from '@/utils/sameData'
import { isRecord, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { runAttempt } from '../../results/runIdentity'
import { isTerminalResearchStatus } from '../../results/runStatus'
import { ProgressFields } from '../runContent/runState'

const STATE_FIELDS = `status progress execution_phase cancel_requested billing_status charged_credits refunded_credits
  usage_complete result_storage result_versions result_terminal attempt attempts attempt_id`.split(/\s+/)
const TUNING_FIELDS = 'candidates apply validation best_candidate_id best_trial_id event_seq'.split(' ')

/** What the channel knows better than a record that was fetched before its last event. */
const LiveFields = {
  factor_analysis: STATE_FIELDS,
  strategy_backtest: [...STATE_FIELDS, 'equity', 'performance_preview', 'live_windows'],
  factor_tuning: [...STATE_FIELDS, ...TUNING_FIELDS],
  strategy_tuning: [...STATE_FIELDS, ...TUNING_FIELDS],
}

export type LiveKind = keyof typeof LiveFields

/** The channel may wrap the record. */
export function liveRecordOf(kind: LiveKind, view: UnknownRecord): UnknownRecord {
  const wrapped = kind.endsWith('_tuning') ? [view.tuning, view.task] : [view.run]
  const inner = wrapped.filter(isRecord).find(record => record.id)
  return inner ? { ...view, ...inner } : view
}

/** Changes when the record has to be fetched again, which progress alone never asks for. */
export function viewSignature(view: UnknownRecord): string {
  return JSON.stringify([
    runAttempt(view),
    view.result_versions,
    view.result_storage,
    view.status,
    Boolean(view.research_terminal ?? view.terminal),
    view.research_reset ? view.research_cursor : null,
  ])
}

function isNewer(live: UnknownRecord, fetched: UnknownRecord): boolean {
  const [liveSeq, fetchedSeq] = [toNumberOrNull(live.event_seq), toNumberOrNull(fetched.event_seq)]
  if (liveSeq !== null && fetchedSeq !== null && liveSeq > fetchedSeq) return true
  return isTerminalResearchStatus(live.status) && !isTerminalResearchStatus(fetched.status)
}

/** For two records of one attempt. `cursorBefore` is the channel's cursor when the fetch began. */
export function mergeRealtime(kind: LiveKind, live: UnknownRecord, fetched: UnknownRecord, cursorBefore: unknown) {
  const isLiveAhead = live.research_cursor !== cursorBefore || isNewer(live, fetched)
  const kept = isLiveAhead ? LiveFields[kind].filter(field => live[field] !== undefined) : []
  return { ...live, ...fetched, ...Object.fromEntries(kept.map(field => [field, live[field]])) }
}

/** Members that came again unchanged stay the objects they were, so that their charts and tables are not rebuilt. */
export function withUnchangedOf(shown: UnknownRecord, record: UnknownRecord): UnknownRecord {
  const fields = Object.entries(record)
  return Object.fromEntries(fields.map(([key, value]) => [key, isSameData(shown[key], value) ? shown[key] : value]))
}

/** Compares members by identity, and never looks inside the results. */
export function differsOnlyInProgress(a: UnknownRecord, b: UnknownRecord): boolean {
  return [...Object.keys(a), ...Object.keys(b)].every(key => a[key] === b[key] || ProgressFields.includes(key))
}
