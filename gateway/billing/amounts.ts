/** The gateway reckons in whole ten-thousandths of a compute unit. */
import { marketDay } from '../core/time'

export const unitsOf = (amount?: string | null) => Math.round(Number(amount ?? 0) * 10_000)
export const amountOf = (units: number) => (units / 10_000).toFixed(4)

/** The day in China, by which bills are filtered and counted. */
export function dayOf(instant: string | number): string {
  return marketDay(new Date(instant).getTime())
}
