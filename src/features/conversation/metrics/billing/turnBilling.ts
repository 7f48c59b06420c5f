import type { RunCostRecord } from '@/services/api/records/costs'
import { runIdOf, type RunRecord } from '@/services/api/records/runs'
import { distinct } from '@/utils/lists'
import { sumDecimals } from '../../amounts/decimals'
import { unavailableVerdict } from './classifyBill'
import { mergeTurnRuns, sumCounts, usedWebFetch, usedWebSearch, type MergedTurnRun } from './mergeTurnRuns'
import { summarizeRunBilling } from './runBilling'
import {
  FETCH_OPEN_NOTE,
  SEARCH_OPEN_NOTE,
  STATUS_SEPARATOR,
  markedIncomplete,
  type RunBilling,
  type TurnBilling,
} from './summary'

function sumAmounts(amounts: readonly (string | undefined)[]): string | undefined {
  return amounts.length > 0 ? sumDecimals(amounts) : undefined
}

function distinctFilled(texts: readonly string[]): string[] {
  return distinct(texts).filter(Boolean)
}

function aggregateBilling(parts: RunBilling[]): TurnBilling {
  const fetchUsed = parts.some(part => part.fetchUsed)
  // The one place where missing counts as zero: a bill that knows no page reads, beside one that has some.
  const readNoPages = (part: RunBilling) => fetchUsed && !part.fetchUsed && part.fetchFieldsPresent === false
  return {
    status: parts.length > 0 ? distinctFilled(parts.map(part => part.status)).join(STATUS_SEPARATOR) : '费用未知',
    note: parts.length > 0 ? distinctFilled(parts.map(part => part.note)).join(' ') : '当前逻辑轮费用暂不可用。',
    // A part without an amount leaves the total standing, and makes it incomplete.
    amountCompute: sumAmounts(parts.flatMap(part => part.amountCompute ?? [])),
    estimated: parts.some(part => part.estimated),
    complete: parts.length > 0 && parts.every(part => part.complete),
    modelAmountCompute: sumAmounts(parts.map(part => part.modelAmountCompute)),
    modelEstimated: parts.some(part => part.modelEstimated),
    searchAmountCompute: sumAmounts(parts.map(part => part.searchAmountCompute)),
    searchCount: sumCounts(parts.map(part => part.searchCount)),
    searchUsed: parts.some(part => part.searchUsed),
    fetchAmountCompute: sumAmounts(parts.map(part => (readNoPages(part) ? '0' : part.fetchAmountCompute))),
    fetchCount: sumCounts(parts.map(part => (readNoPages(part) ? 0 : part.fetchCount))),
    fetchUsed,
    parts,
  }
}

function partWithoutBill(runId: string, run?: MergedTurnRun): RunBilling {
  if (run) return summarizeRunBilling(undefined, run)
  return { runId, ...unavailableVerdict('账单记录缺失', '此物理运行缺少可核对的算力记录。') }
}

/** One part for each bill of the turn, then one for each of its runs that has no bill. */
function partsOf(turn: MergedTurnRun, runs: readonly RunRecord[], records: readonly RunCostRecord[]): RunBilling[] {
  const runsById = new Map(runs.map(run => [runIdOf(run), { ...mergeTurnRuns([run]), id: runIdOf(run) }]))
  const listsIds = turn.included_run_ids.length > 0
  if (!listsIds) runsById.set(turn.id, turn)
  const runIds = listsIds ? turn.included_run_ids : [turn.id]

  const own = records.filter(record => runIds.includes((!listsIds && record.root_turn_id) || record.run_id || ''))
  const latestByRun = new Map(own.map(record => [record.run_id ?? '', record]))
  const unbilledIds = runIds.filter(id => !records.some(record => record.run_id === id))
  return [
    ...[...latestByRun].map(([id, record]) => summarizeRunBilling(record, runsById.get(id))),
    ...unbilledIds.map(id => partWithoutBill(id, runsById.get(id))),
  ]
}

/** The timeline may show a tool that none of the bills mentions yet. */
function withTimelineTools(billing: TurnBilling, turn: MergedTurnRun): TurnBilling {
  let summary = billing
  if (usedWebSearch(turn)) {
    summary = { ...summary, searchUsed: true }
    if (summary.estimated && !summary.searchAmountCompute) summary = markedIncomplete(summary, SEARCH_OPEN_NOTE)
  }
  if (usedWebFetch(turn)) {
    summary = { ...summary, fetchUsed: true }
    if (!summary.fetchAmountCompute) summary = markedIncomplete(summary, FETCH_OPEN_NOTE)
  }
  return summary
}

/** `records` are the bills of the whole session. Without any there is nothing to say. */
export function turnBillingSummary(
  runs: readonly RunRecord[],
  records: readonly RunCostRecord[],
): TurnBilling | undefined {
  if (records.length === 0) return undefined
  const turn = mergeTurnRuns(runs)
  const billing = aggregateBilling(partsOf(turn, runs, records))
  return turn.inherited_partial ? billing : withTimelineTools(billing, turn)
}
