/** A year of bills: busier on working days and towards the present, and ending with one of every kind. */
import type { BillingEntry, BillingRequestItem } from '../../src/services/api/records/billing'
import { sum } from '../core/statistics'
import { DAY_MS, isoTime, MINUTE_MS } from '../core/time'
import type { StoredBill } from './activity'
import { amountOf, unitsOf } from './amounts'

type Sample = Omit<StoredBill, 'created_at'>
type Random = () => number

const GIB = 1024 ** 3
/**
 * In ten-thousandths, so a minute costs 0.0500 compute units.
 */
const UNITS_PER_MINUTE = 500

/**
 * Both ends are included: for 1 to 4 the product lies between 0 and 4, is cut to 0 to 3, and gives
 * 1 to 4.
 */
const between = (random: Random, min: number, max: number) => min + Math.floor(random() * (max - min + 1))
const paid = (units: number) => ({ state: 'settled', amount: amountOf(units), settled_amount: amountOf(units) })

/**
 * A multiplicative generator whose results lie strictly between 0 and 1. The seed must not be 0,
 * or it would stay 0. The products remain below 2^53, so they are exact. Because all samples draw
 * from one series, an added or removed draw changes every bill after it.
 */
function seededRandom(seed: number): Random {
  return () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647
}

function conversation(random: Random): Sample {
  const calls = Array.from({ length: between(random, 1, 4) }, () => {
    const usage = {
      input: between(random, 800, 6000),
      cacheRead: between(random, 0, 24_000),
      cacheWrite: 0,
      output: between(random, 300, 2400),
    }
    // The weights give ten-thousandths per token: 1000 input, 10,000 cached and 1000 output tokens
    // cost 216 + 216 + 1080 = 1512 units, written as 0.1512.
    return {
      kind: 'model',
      usage,
      compute: amountOf(Math.round(usage.input * 0.216 + usage.cacheRead * 0.0216 + usage.output * 1.08)),
    }
  })
  const searches: BillingRequestItem[] = Array.from({ length: between(random, 0, 2) }, () => ({
    kind: 'search',
    quantity: 1,
    compute: '0.1000',
  }))
  // Adds up the written amounts of the items, so the totals on the bill agree with its lines to
  // the last digit.
  const cost = (items: BillingRequestItem[]) => sum(items.map(item => unitsOf(item.compute)))
  const tokens = (kind: 'input' | 'cacheRead' | 'output') => sum(calls.map(call => call.usage[kind]))
  // The searches are placed after the first model call, which always exists, and before any
  // further calls.
  return {
    kind: 'conversation',
    category: 'conversation',
    ...paid(cost(calls) + cost(searches)),
    model_name: random() < 0.7 ? 'GLM Test' : '自有模型',
    request_count: calls.length,
    usage: { input: tokens('input'), cacheRead: tokens('cacheRead'), cacheWrite: 0, output: tokens('output') },
    model_amount: amountOf(cost(calls)),
    search_count: searches.length,
    search_amount: amountOf(cost(searches)),
    display: { web_search_unit_cny: '0.10' },
    request_items: [calls[0], ...searches, ...calls.slice(1)].map((item, index) => ({ ...item, seq: index + 1 })),
    facts: { thinkingLevel: random() < 0.6 ? 'low' : 'high' },
  }
}

function researchRun(random: Random, category: string): Sample {
  const runtime_ms = between(random, 40, 1200) * 1000
  // A started minute is charged in full: 61 seconds are billed as 2 minutes, or 0.1000.
  const billed_minutes = Math.ceil(runtime_ms / MINUTE_MS)
  return {
    category,
    ...paid(billed_minutes * UNITS_PER_MINUTE),
    runtime_ms,
    billed_minutes,
    rate_per_minute: amountOf(UNITS_PER_MINUTE),
    peak_rss_bytes: Math.round((0.6 + 2.4 * random()) * GIB),
    facts: { totalReturn: random() * 0.7 - 0.25, savedAsVersion: random() < 0.15 },
  }
}

function tuningBatch(random: Random): Sample {
  const children = [0, 1, 2].map((candidate_index): BillingEntry => {
    // The facts are dropped because `sentForm` removes them from the outer bill only; left on a
    // child they would be sent along.
    const { facts, ...run } = researchRun(random, 'strategy_backtest')
    const number = candidate_index + 1
    const transactions_tail = [{ type: 'charge', minute: run.billed_minutes, transaction_id: `tx_${number}` }]
    return {
      ...run,
      id: `candidate-${number}`,
      candidate_index,
      run_id: `bt_c${number}`,
      transaction_count: 1,
      transactions_tail,
    }
  })
  children[2].tuning_phase = 'validation'
  // The totals are the sums of the children, so the batch is paid once as a whole, while the
  // activity counts its children as runs.
  return {
    kind: 'strategy_parameter_tuning',
    category: 'strategy_backtest',
    ...paid(sum(children.map(child => unitsOf(child.amount)))),
    runtime_ms: sum(children.map(child => child.runtime_ms!)),
    billed_minutes: sum(children.map(child => child.billed_minutes!)),
    child_count: children.length,
    completed_child_count: children.length,
    children,
  }
}

function sandbox(random: Random): Sample {
  const active_ms = between(random, 90, 1800) * 1000
  const billed_minutes = Math.ceil(active_ms / MINUTE_MS)
  // The state follows the spread and replaces 'settled' with 'stopped', which billing also treats
  // as final.
  return {
    kind: 'sandbox',
    category: 'sandbox',
    ...paid(billed_minutes * 100),
    state: 'stopped',
    minute_billing_policy: 'active_minute_v1',
    active_ms,
    billed_minutes,
    sandbox_configuration: { cpu_cores: 2, memory_bytes: 4 * GIB },
  }
}

function anyBill(random: Random): Sample {
  // One draw decides the kind: half are conversations, a tenth sandboxes, and a fifth each factor
  // and strategy backtests.
  const choice = random()
  if (choice < 0.5) return conversation(random)
  if (choice < 0.6) return sandbox(random)
  return researchRun(random, choice < 0.8 ? 'factor_backtest' : 'strategy_backtest')
}

/** Oldest first. */
export function sampleBills(now: number): StoredBill[] {
  const random = seededRandom(20_240_515)
  const bills: StoredBill[] = []
  const add = (bill: Sample, at: number) => bills.push({ ...bill, created_at: isoTime(at) })

  // Starts 400 days back, beyond the 365 days of the activity, so that lifetime and yearly figures
  // can differ.
  for (let age = 400; age >= 1; age--) {
    const day = now - age * DAY_MS
    const isWeekend = [0, 6].includes(new Date(day).getUTCDay())
    // On a working day the chance of any bills rises from 0.4 at 400 days to about 0.9 yesterday;
    // at weekends it stays at 0.2. Up to six bills are possible in the last 120 days, three before
    // that.
    const count = random() < (isWeekend ? 0.2 : 0.9 - age / 800) ? between(random, 1, age < 120 ? 6 : 3) : 0
    // Counts down because a higher index lies further back: with two bills the first falls 60 to
    // 89 minutes before the day's mark, the second 30 to 59. The slots do not overlap, which keeps
    // the list oldest first.
    for (let index = count; index > 0; index--)
      add(anyBill(random), day - between(random, index * 30, index * 30 + 29) * MINUTE_MS)
  }

  const latest: Sample[] = [
    {
      ...researchRun(random, 'factor_backtest'),
      state: 'no_charge',
      settled_amount: '0',
      failure_category: 'platform',
      usage_complete: false,
    },
    sandbox(random),
    tuningBatch(random),
    conversation(random),
    { ...sandbox(random), state: 'closing', settled_amount: '0' },
  ]
  // Five bills at 85, 68, 51, 34 and 17 minutes before now, later than anything from the loop
  // above, whose last day is yesterday.
  latest.forEach((bill, index) => add(bill, now - (latest.length - index) * 17 * MINUTE_MS))
  return bills
}
