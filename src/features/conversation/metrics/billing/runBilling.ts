/*
 * Turns one run's cost record and its merged figures, either of which may be absent, into the
 * billing of that run. An inherited partial run is answered at once as unavailable. Otherwise the
 * search and fetch charges are worked out first, because they enter the total estimate that
 * classifyBill receives along with the record. Its verdict then decides whether the model amount
 * is taken from the estimate or from the bill.
 */
import type { RunCostRecord } from '@/services/api/records/costs'
import { hasOwn, isCount } from '@/utils/values'
import { sumDecimals } from '../../amounts/decimals'
import { classifyBill, isAboveZero, unavailableVerdict, validAmount, type Estimate } from './classifyBill'
import { estimateRunCost } from './estimate'
import { usedWebFetch, usedWebSearch, type MergedTurnRun } from './mergeTurnRuns'
import { FETCH_OPEN_NOTE, SEARCH_OPEN_NOTE, STATUS_SEPARATOR, markedIncomplete, type RunBilling } from './summary'

/** Searches or page reads, which are charged beside the model's tokens. */
interface ToolCost {
  amount?: string
  count?: number
  isUsed: boolean
  /** Used, but not priced yet. */
  isOpen: boolean
}

/**
 * One sign of use is enough: the timeline, a count above zero or an amount above zero. A tool seen
 * only in the timeline is therefore open until the bill brings a valid amount.
 */
function toolCost(billedAmount: unknown, billedCount: unknown, isInTimeline: boolean): ToolCost {
  const amount = validAmount(billedAmount)
  const count = isCount(billedCount) ? billedCount : undefined
  const isUsed = isInTimeline || Boolean(count) || isAboveZero(amount)
  return { amount, count, isUsed, isOpen: isUsed && amount === undefined }
}

function ruleText(ruleSource?: string): string {
  if (ruleSource === 'snapshot') return '试算使用本轮冻结的展示价格。'
  if (ruleSource === 'current') return '本轮冻结价格不可用，试算使用当前展示价格，不能作为历史实收金额。'
  return '本轮价格规则不可用。'
}

function toolText({ isOpen, isUsed }: ToolCost, openNote: string, name: string): string {
  if (isOpen) return openNote
  return isUsed ? `本轮总费用已包含账单确认的${name}算力。` : ''
}

function totalEstimate(model: string | undefined, search: ToolCost, fetch: ToolCost, ruleSource?: string) {
  // An unpriced tool is added as zero, so the total covers just the known part and isComplete
  // turns false. With a model estimate of 10, a search at 2 and an open page read, the total is 12
  // and incomplete.
  const total = sumDecimals([model, search.amount ?? '0', fetch.amount ?? '0'])
  if (total === undefined) return undefined
  const explanation = [
    ruleText(ruleSource),
    '模型算力按基础费率及账单换算比例试算，高低峰和长上下文可能使最终值不同。',
    toolText(search, SEARCH_OPEN_NOTE, '联网搜索'),
    toolText(fetch, FETCH_OPEN_NOTE, '网页读取'),
  ].join('')
  return { total, isComplete: !search.isOpen && !fetch.isOpen, explanation } satisfies Estimate
}

export function summarizeRunBilling(record?: RunCostRecord, run?: MergedTurnRun): RunBilling {
  const runId = record?.run_id || run?.id || 'unknown'
  // The flag on either side is enough, and it must be tested before any estimate is made from
  // partial usage.
  if (record?.inherited_partial === true || run?.inherited_partial) {
    const note = '这是继承的部分运行记录，不能将整轮账单或估算当作部分费用。'
    return { runId, ...unavailableVerdict('缺少完整用量', note) }
  }

  const search = toolCost(record?.search_amount_compute, record?.search_count, usedWebSearch(run))
  const fetch = toolCost(record?.fetch_amount_compute, record?.fetch_count, usedWebFetch(run))
  const modelEstimate = record && run && estimateRunCost(run, record)
  const verdict = record
    ? classifyBill(record, totalEstimate(modelEstimate, search, fetch, record.rule_source))
    : unavailableVerdict('账单记录缺失', '此运行暂时没有可核对的算力记录。')
  // The model estimate is shown only under an estimated verdict; in other cases the billed model
  // amount stands, or undefined if there is no valid one.
  const modelEstimated = verdict.estimated && modelEstimate !== undefined

  const summary: RunBilling = {
    runId,
    ...verdict,
    modelAmountCompute: modelEstimated ? modelEstimate : validAmount(record?.model_amount_compute),
    modelEstimated,
    searchAmountCompute: search.amount,
    searchCount: search.count,
    searchUsed: search.isUsed,
    fetchAmountCompute: fetch.amount,
    fetchCount: fetch.count,
    fetchUsed: fetch.isUsed,
    fetchFieldsPresent: record ? hasOwn(record, 'fetch_count') || hasOwn(record, 'fetch_amount_compute') : false,
  }
  // An open page read is named in the status as well. markedIncomplete leaves the note alone if
  // the estimate's explanation has already put the same sentence there.
  if (!fetch.isOpen) return summary
  return markedIncomplete(
    { ...summary, status: `${summary.status}${STATUS_SEPARATOR}网页读取费用未知` },
    FETCH_OPEN_NOTE,
  )
}
