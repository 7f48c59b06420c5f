/*
 * Turns the record of a finished run into the entry that billing charges. The amounts are taken
 * from the run's final cost, and only the token counts and the itemised list are worked out here.
 */
import type { BillingEntry } from '../../src/services/api/records/billing'
import type { RunRecord } from '../../src/services/api/records/runs'
import { finalCostOf } from '../conversation/costs'
import { modelNameOf } from '../settings'

/** The bill of a run that has ended, with the amounts that its turn shows. None for a run that cost nothing. */
export function conversationBill(run: RunRecord): BillingEntry | undefined {
  const { id, model_id, usage } = run
  const cost = finalCostOf(run)
  // Compared as a number, because a zero amount may be written as '0' or '0.0000'.
  if (!usage || Number(cost.amount_compute) === 0) return undefined
  const cacheWrite = usage.cache_write_tokens ?? 0
  // Cache writes are contained in the uncached input, so they are taken out to avoid counting them
  // twice: 1000 uncached tokens with 200 written become 800 input and 200 cacheWrite.
  const tokens = {
    input: (usage.uncached_input_tokens ?? 0) - cacheWrite,
    cacheRead: usage.cache_read_tokens ?? 0,
    cacheWrite,
    output: usage.output_tokens ?? 0,
  }
  // Tools that were not used get no item. Numbering happens after this filter, so a run with
  // fetches but no searches lists the fetch as 1 and the model as 2.
  const toolItems = [
    { kind: 'search', quantity: cost.search_count ?? 0, compute: cost.search_amount_compute ?? undefined },
    { kind: 'fetch', quantity: cost.fetch_count ?? 0, compute: cost.fetch_amount_compute ?? undefined },
  ].filter(item => item.quantity > 0)
  const modelItem = { kind: 'model', usage: tokens, compute: cost.model_amount_compute ?? undefined }
  return {
    kind: 'conversation',
    category: 'conversation',
    run_id: id,
    model_id,
    model_name: modelNameOf(model_id),
    request_count: usage.request_count,
    usage: tokens,
    request_items: [...toolItems, modelItem].map((item, index) => ({ ...item, seq: index + 1 })),
    amount: cost.amount_compute,
    model_amount: cost.model_amount_compute ?? undefined,
    search_count: cost.search_count ?? 0,
    search_amount: cost.search_amount_compute ?? '0',
    fetch_count: cost.fetch_count,
    fetch_amount: cost.fetch_amount_compute,
  }
}
