/** Amounts are decimal texts. One that is absent is not known, which is never the same as zero. */
interface BillingSummary {
  status: string
  note: string
  amountCompute?: string
  /** The amount rests on an estimate, wholly or in part. */
  estimated: boolean
  /** The amount covers every part of the cost. It may still be an estimate. */
  complete: boolean
  modelAmountCompute?: string
  modelEstimated?: boolean
  searchAmountCompute?: string
  searchCount?: number
  searchUsed?: boolean
  fetchAmountCompute?: string
  fetchCount?: number
  fetchUsed?: boolean
}

export interface RunBilling extends BillingSummary {
  runId: string
  kind: 'unavailable' | 'estimated' | 'review' | 'waived' | 'partial' | 'charged' | 'pending'
  /** Charged so far. */
  settledAmountCompute?: string
  /** False for a bill from before page reads were charged. */
  fetchFieldsPresent?: boolean
}

export interface TurnBilling extends BillingSummary {
  parts: RunBilling[]
}

export const STATUS_SEPARATOR = ' · '
export const CHARGED_STATUS = '已扣'
export const SEARCH_OPEN_NOTE = '联网搜索算力尚未确定，当前总费用不完整。'
export const FETCH_OPEN_NOTE = '网页读取算力尚未确定，当前总费用不完整。'

export function markedIncomplete<Summary extends BillingSummary>(summary: Summary, reason: string): Summary {
  return {
    ...summary,
    complete: false,
    note: summary.note.includes(reason) ? summary.note : `${summary.note} ${reason}`,
  }
}
