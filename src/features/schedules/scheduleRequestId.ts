/**
 * Makes request ids from the current milliseconds and seven random base-36 digits, so that two
 * made at the same moment hardly ever clash.
 */
const RANDOM_DIGITS = 7

export function newScheduleRequestId(): string {
  const digits = Array.from({ length: RANDOM_DIGITS }, () => Math.floor(Math.random() * 36).toString(36))
  return `mobile-schedule-${Date.now()}-${digits.join('')}`
}
