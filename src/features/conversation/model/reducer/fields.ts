/** Reading the fields of events, where a malformed value counts as absent, and writing those of records. */
import { asCount, filledText, isRecord } from '@/utils/values'

export function idOf(value: unknown): string | undefined {
  return typeof value === 'number' ? String(value) : filledText(value)
}

/** Exactly the named counts of an object, or nothing when one of them is missing or malformed. */
export function parseCounts<Name extends string>(
  value: unknown,
  names: readonly Name[],
): Record<Name, number> | undefined {
  if (!isRecord(value)) return undefined
  const counts = {} as Record<Name, number>
  for (const name of names) {
    const count = asCount(value[name])
    if (count === undefined) return undefined
    counts[name] = count
  }
  return counts
}

/** Milliseconds since the epoch, or NaN. */
export function timeOf(at: unknown): number {
  return typeof at === 'string' ? Date.parse(at) : NaN
}

export function elapsedMs(from: unknown, to: unknown): number | null {
  const elapsed = timeOf(to) - timeOf(from)
  return Number.isNaN(elapsed) ? null : Math.max(0, elapsed)
}

/**
 * Like `Object.assign`, but an undefined value removes its field. Records are laid over each other later, where a
 * field holding undefined would wipe out the other record's value.
 */
export function assignFields<Target extends object>(target: Target, fields: Partial<Target>): Target {
  for (const name in fields) {
    const value = fields[name]
    if (value !== undefined) target[name] = value
    else if (name in target) delete target[name]
  }
  return target
}

/** A copy with some fields set or, where undefined, removed. */
export function withFields<Source extends object>(source: Source, fields: Partial<Source>): Source {
  return assignFields({ ...source }, fields)
}
