/** One bill for each time a sandbox is up: it opens with the first run, grows with each, and is paid at the stop. */
import type { Billing } from '../billing'
import { amountOf, unitsOf } from '../billing/amounts'
import { MachineSize, MinuteBilling, type Machine } from './machine'

const TICK_MS = 1000

export function createMeter(billing: Billing, machineOf: (userId: number) => Machine, clock: () => number) {
  const openBills = new Map<number, ReturnType<Billing['charge']>>()

  function useOf(userId: number) {
    const { active_ms, billed_minutes } = machineOf(userId).useAt(clock())
    const amount = amountOf((billed_minutes ?? 0) * unitsOf(MinuteBilling.rate_per_minute))
    return { active_ms, billed_minutes, amount }
  }

  // Brings the open bill up to the present use, or opens one, so it belongs after the machine has
  // registered the run.
  function read(userId: number): void {
    const amend = openBills.get(userId)
    if (amend) return amend(useOf(userId))

    const terms = { kind: 'sandbox', category: 'sandbox', sandbox_configuration: MachineSize, ...MinuteBilling }
    openBills.set(userId, billing.charge(userId, { ...terms, ...useOf(userId), state: 'active' }))
  }

  // Must run before a stopped machine is woken, because `useOf` reads active time that waking
  // resets. Deleting from a Map while looping over it is allowed.
  function closeStopped(): void {
    for (const [userId, amend] of openBills) {
      if (machineOf(userId).isUp(clock())) continue
      amend({ state: 'stopped', settled_amount: useOf(userId).amount })
      openBills.delete(userId)
    }
  }

  // `unref` keeps this timer from holding the process open.
  const ticker = setInterval(closeStopped, TICK_MS).unref()
  return { read, closeStopped, close: () => clearInterval(ticker) }
}
