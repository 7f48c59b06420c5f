import type { RunCostRecord } from '@/services/api/records/costs'
import {
  addDecimalValues,
  compareDecimals,
  decimalToText,
  multiplyDecimals,
  scaleDecimalByCount,
} from '../../amounts/decimals'
import type { MergedTurnRun } from './mergeTurnRuns'

/** Prices are per million tokens. */
const MILLION_DIGITS = 6

function computeRate({ display_pricing, rule_source, cny_to_compute, usd_to_compute }: RunCostRecord) {
  if (display_pricing?.currency === 'CNY') return cny_to_compute
  // Today's exchange rate says nothing about an earlier turn.
  return display_pricing?.currency === 'USD' && rule_source === 'snapshot' ? usd_to_compute : undefined
}

/** The compute of a run's tokens at its bill's display prices; missing unless every figure for it is there. */
export function estimateRunCost({ usage }: MergedTurnRun, record: RunCostRecord): string | undefined {
  const pricing = record.display_pricing
  const rate = computeRate(record)
  if (!pricing || pricing.cache_write_1h != null || compareDecimals(rate, '0') !== 1) return undefined

  const plainInput = (usage.uncached_input_tokens ?? NaN) - (usage.cache_write_tokens ?? NaN)
  const cacheWritePrice = pricing.cache_write_billing === 'included' ? pricing.input : pricing.cache_write
  const sum = addDecimalValues([
    scaleDecimalByCount(pricing.input, plainInput),
    scaleDecimalByCount(pricing.cache_read, usage.cache_read_tokens),
    scaleDecimalByCount(cacheWritePrice, usage.cache_write_tokens),
    scaleDecimalByCount(pricing.output, usage.output_tokens),
  ])
  return sum && multiplyDecimals(decimalToText({ ...sum, scale: sum.scale + MILLION_DIGITS }), rate)
}
