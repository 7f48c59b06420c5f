/** Token arithmetic. A figure that was not reported is null, and so is every sum it is a part of. */
import type { ModelUsage, RunUsage, SessionTokens, SummaryUsage } from '@/services/api/records/runs'
import { asCount, type UnknownRecord } from '@/utils/values'
import { parseCounts } from './reducer/fields'

export { parseSessionStats, summarizeNativeStats, type NativeStatsSummary } from './sessionStats'

export const NoUsage: Readonly<RunUsage> = Object.freeze({
  input_tokens: null,
  uncached_input_tokens: null,
  cache_read_tokens: null,
  cache_write_tokens: null,
  output_tokens: null,
  total_tokens: null,
  request_count: 0,
})

function sumOrNull(...parts: (number | null)[]): number | null {
  let sum = 0
  for (const part of parts) {
    if (typeof part !== 'number') return null
    sum += part
  }
  return sum
}

function usageOfRequest(usage: ModelUsage | UnknownRecord): RunUsage {
  const input = asCount(usage.input) ?? null
  const cacheRead = asCount(usage.cacheRead) ?? null
  const cacheWrite = asCount(usage.cacheWrite) ?? null
  const output = asCount(usage.output) ?? null
  return {
    input_tokens: sumOrNull(input, cacheRead, cacheWrite),
    uncached_input_tokens: sumOrNull(input, cacheWrite),
    cache_read_tokens: cacheRead,
    cache_write_tokens: cacheWrite,
    output_tokens: output,
    total_tokens: sumOrNull(input, cacheRead, cacheWrite, output) ?? asCount(usage.totalTokens) ?? null,
    request_count: 1,
  }
}

function addUsage(a: RunUsage, b: RunUsage): RunUsage {
  return {
    input_tokens: sumOrNull(a.input_tokens, b.input_tokens),
    uncached_input_tokens: sumOrNull(a.uncached_input_tokens, b.uncached_input_tokens),
    cache_read_tokens: sumOrNull(a.cache_read_tokens, b.cache_read_tokens),
    cache_write_tokens: sumOrNull(a.cache_write_tokens, b.cache_write_tokens),
    output_tokens: sumOrNull(a.output_tokens, b.output_tokens),
    total_tokens: sumOrNull(a.total_tokens, b.total_tokens),
    request_count: a.request_count + b.request_count,
  }
}

/** The totals with one more request of the model. */
export function accumulateUsage(usage: ModelUsage | UnknownRecord, totals: RunUsage = NoUsage): RunUsage {
  const request = usageOfRequest(usage)
  return totals.request_count === 0 ? request : addUsage(totals, request)
}

/** The usage with the closing summary as one more request. */
export function addSummaryUsage(usage: RunUsage, summary: SummaryUsage): RunUsage {
  return addUsage(usage, usageOfRequest(summary))
}

/** The runtime counts tokens but not requests, so their number comes from the model's reports. */
export function usageOfTokens(tokens: SessionTokens, requestCount: number): RunUsage {
  return { ...usageOfRequest(tokens), total_tokens: tokens.total, request_count: requestCount }
}

/** Nothing unless all four counts are there. */
export function parseSummaryUsage(value: unknown): SummaryUsage | undefined {
  return parseCounts(value, ['input', 'output', 'cacheRead', 'cacheWrite'])
}
