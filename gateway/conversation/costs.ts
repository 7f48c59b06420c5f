/** What runs cost. A bill is an estimate while its run works and shortly after, then final, then charged. */
import { multiplyDecimals, sumDecimals } from '../../src/features/conversation/amounts/decimals'
import type { RunCostRecord } from '../../src/services/api/records/costs'
import type { RunRecord } from '../../src/services/api/records/runs'
import type { Area } from './area'
import { pathIdOf, type Run } from './state'
import { reduceRun } from './views'

/**
 * Both limits count from the run's last event: a bill is final from 4 seconds on and charged from
 * 8.
 */
const FINAL_AFTER_MS = 4_000
const CHARGED_AFTER_MS = 8_000

/**
 * Token prices are per million. All amounts are decimal strings, which avoids the rounding of
 * binary fractions.
 */
const Pricing = { currency: 'CNY', input: '2', cache_read: '0.5', cache_write: '2.5', output: '8' }
const COMPUTE_PER_CNY = '100'
const COMPUTE_PER_SEARCH = '0.3'
const COMPUTE_PER_FETCH = '0.1'
/** The bill is not quite the estimate, which knows nothing of discounts. */
const OFF_PEAK_FACTOR = '0.96'

/**
 * A product that can't be worked out becomes '0', and so does everything multiplied onto it.
 */
const times = (...factors: (string | number)[]) =>
  factors.map(String).reduce((product, factor) => multiplyDecimals(product, factor) ?? '0')

function modelCompute({ usage = {} }: RunRecord): string {
  const cacheWrites = usage.cache_write_tokens ?? 0
  // Cache writes are counted within the uncached input, so they are taken out there and billed at
  // their own price. With 1000 uncached tokens, 200 of them cache writes, this gives 800 * 2 + 200
  // * 2.5 = 2100.
  const perMillion = sumDecimals([
    times(Pricing.input, (usage.uncached_input_tokens ?? 0) - cacheWrites),
    times(Pricing.cache_read, usage.cache_read_tokens ?? 0),
    times(Pricing.cache_write, cacheWrites),
    times(Pricing.output, usage.output_tokens ?? 0),
  ])
  // Those 2100 become 2100 * 1e-6 * 100 * 0.96 = 0.2016 compute.
  return times(perMillion ?? '0', '1e-6', COMPUTE_PER_CNY, OFF_PEAK_FACTOR)
}

/**
 * Completed calls alone are billed. A page read that was tried but failed shows as a count of 0,
 * while a run without one has no fetch fields.
 */
function toolCosts({ timeline = [] }: RunRecord): RunCostRecord {
  const callsOf = (name: string) => timeline.filter(block => block.name === name && block.status === 'completed').length
  const searches = callsOf('mirt_web_search')
  const fetches = callsOf('mirt_web_fetch')
  const triedFetch = timeline.some(block => block.name === 'mirt_web_fetch')
  return {
    search_count: searches,
    search_amount_compute: times(COMPUTE_PER_SEARCH, searches),
    ...(triedFetch && { fetch_count: fetches, fetch_amount_compute: times(COMPUTE_PER_FETCH, fetches) }),
  }
}

/** What a run is charged in the end, with the model's, the searches' and the page reads' share. */
export function finalCostOf(record: RunRecord): RunCostRecord & { amount_compute: string } {
  const tools = toolCosts(record)
  const model = modelCompute(record)
  const total = sumDecimals([model, tools.search_amount_compute, tools.fetch_amount_compute ?? '0'])
  return { ...tools, model_amount_compute: model, amount_compute: total ?? '0' }
}

function costRecord(run: Run, now: number): RunCostRecord {
  const record = reduceRun(run)
  // A run still at work counts as 0 ms past its end, which keeps its bill an estimate.
  const sinceEndMs = run.hasEnded ? now - Date.parse(run.log[run.log.length - 1].at ?? '') : 0
  const bill = {
    run_id: run.id,
    root_turn_id: record.root_turn_id,
    billing_mode: 'enforce',
    billing_state: 'pending',
    rule_source: 'snapshot',
    display_pricing: Pricing,
    cny_to_compute: COMPUTE_PER_CNY,
  }
  // The estimate carries the tool amounts but no model amount or total; the reader has to work
  // those out from `display_pricing`.
  if (sinceEndMs < FINAL_AFTER_MS) return { ...bill, ...toolCosts(record), billing_complete: false }

  const final = { ...bill, ...finalCostOf(record), billing_complete: true }
  if (sinceEndMs < CHARGED_AFTER_MS) return final
  return { ...final, billing_state: 'settled', settled_amount_compute: final.amount_compute }
}

export function serveCosts({ routes, state }: Area): void {
  routes.add('GET', 'sessions/:id/costs', call => {
    const session = state.sessionOf(call)
    const runs = session.turns.map(turn => costRecord(turn.run, Date.now()))
    return { session_id: session.id, current_path_id: pathIdOf(session), runs }
  })
}
