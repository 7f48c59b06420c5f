/** The gateway reckons in whole ten-thousandths of a compute unit. */

export const unitsOf = (amount?: string | null) => Math.round(Number(amount ?? 0) * 10_000)
export const amountOf = (units: number) => (units / 10_000).toFixed(4)
export const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

/** The day in China, by which bills are filtered and counted. */
export function dayOf(instant: string | number): string {
  return new Date(new Date(instant).getTime() + 8 * 3_600_000).toISOString().slice(0, 10)
}
