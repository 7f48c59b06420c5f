/*
 * Puts a turn's bill into the texts of a cost view: rows, total, status line and note. Once a
 * summary has been read it decides everything, and the run's timeline is consulted only before
 * that, to choose which tool rows appear. Model and tool rows tag an undefined amount as unknown
 * or undetermined, so that it cannot pass for zero. A failed read adds its error beside the
 * figures kept from the last good one.
 */
import { formatComputeAmount } from '../amounts/computeAmount'
import { formatCount } from '../amounts/counts'
import { usedWebFetch, usedWebSearch, type MergedTurnRun } from './billing/mergeTurnRuns'
import { CHARGED_STATUS, STATUS_SEPARATOR, type RunBilling, type TurnBilling } from './billing/summary'

/** What is known of a turn's bill. */
export interface CostReading {
  hasSession: boolean
  isLoading: boolean
  /** The last one that was read; it outlasts a failed read. */
  summary?: TurnBilling
  error: string
}

interface CostRow {
  label: string
  amount: string
  /** A word or an amount beside the figure. */
  tag: string
}

export interface CostsView {
  breakdown: CostRow[]
  /** One for each run, when the turn has several. */
  parts: CostRow[]
  total: string
  status: string
  note: string
}

/**
 * Callers can write conditions inline, as false, undefined and empty entries drop out and a
 * repeated word is kept once, at its first place.
 */
function joinStatuses(statuses: readonly (string | false | undefined)[]): string {
  return [...new Set(statuses)].filter(Boolean).join(STATUS_SEPARATOR)
}

function modelRow(summary?: TurnBilling): CostRow {
  const amount = summary?.modelAmountCompute
  const tag = joinStatuses([summary?.modelEstimated && '估算', amount === undefined && '未知'])
  return { label: '模型费用', amount: formatComputeAmount(amount), tag }
}

/**
 * A count of zero is left out of the label just like a missing one, but an amount of '0' counts as
 * determined and gets no tag.
 */
function toolRow(name: string, amount?: string, count?: number): CostRow {
  const label = count ? `${name} · ${formatCount(count)} 次` : name
  return { label, amount: formatComputeAmount(amount), tag: amount === undefined ? '未确定' : '' }
}

/**
 * The word for an estimate is added only where the status does not contain it already. For a
 * partial bill the tag shows what has been charged so far, beside the full amount.
 */
function partRow({ kind, status, estimated, complete, amountCompute, settledAmountCompute }: RunBilling): CostRow {
  return {
    label: joinStatuses([status, estimated && !status.includes('估算') && '估算', !complete && '费用不完整']),
    amount: formatComputeAmount(amountCompute),
    tag: kind === 'partial' && settledAmountCompute ? `已扣 ${formatComputeAmount(settledAmountCompute)}` : '',
  }
}

function statusLine({ summary, error }: CostReading): string {
  // A turn's status is its parts' statuses joined by the separator, so splitting on the same text
  // allows the charged status to be left out: '已扣 · 网页读取费用未知' becomes '网页读取费用未知'.
  return joinStatuses([
    ...(summary?.status.split(STATUS_SEPARATOR).filter(status => status !== CHARGED_STATUS) ?? []),
    error && '暂不可用',
    summary?.estimated && '含估算',
    summary && !summary.complete && '费用不完整',
  ])
}

function noteLine({ hasSession, isLoading, summary, error }: CostReading): string {
  // A summary comes before every other case, so reloading does not hide its note and an error is
  // merely put in front of it.
  if (summary) return [error && `${error} 已保留上次读取的数据。`, summary.note.trim()].filter(Boolean).join(' ')
  if (!hasSession) return '当前没有可用的会话账单范围。'
  if (isLoading) return '正在读取算力账单。'
  return error ? `${error} 算力暂不可用。` : '暂无账单记录，算力未知。'
}

export function describeCosts(run: MergedTurnRun, reading: CostReading): CostsView {
  const { summary } = reading
  const breakdown = [modelRow(summary)]
  if (summary ? summary.searchUsed : usedWebSearch(run)) {
    breakdown.push(toolRow('联网搜索费用', summary?.searchAmountCompute, summary?.searchCount))
  }
  if (summary ? summary.fetchUsed : usedWebFetch(run)) {
    breakdown.push(toolRow('网页读取费用', summary?.fetchAmountCompute, summary?.fetchCount))
  }
  return {
    breakdown,
    parts: summary && summary.parts.length > 1 ? summary.parts.map(partRow) : [],
    total: formatComputeAmount(summary?.amountCompute),
    status: statusLine(reading),
    note: noteLine(reading),
  }
}
