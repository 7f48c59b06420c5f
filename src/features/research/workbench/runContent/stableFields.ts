/**
 * A live run is a new record several times a second, mostly for its progress alone. What is costly to derive reads
 * the run through these, and is left alone while its own fields are the same objects.
 */
import { computed, type ComputedRef } from 'vue'
import type { UnknownRecord } from '@/utils/values'
import { ProgressFields } from './runState'

/** No figure depends on these. */
const StreamFields = [...ProgressFields, 'result_versions']

export function haveSameFields(first: UnknownRecord, second: UnknownRecord): boolean {
  return Object.keys({ ...first, ...second }).every(key => Object.is(first[key], second[key]))
}

/** Keeps its value, and triggers no dependants, while a new one would be equal. */
export function stableComputed<Value>(
  read: () => Value,
  isSame: (previous: Value, next: Value) => boolean,
): ComputedRef<Value> {
  return computed<Value>(previous => {
    const next = read()
    return previous !== undefined && isSame(previous, next) ? previous : next
  })
}

export function useRunFields(run: () => UnknownRecord, names: readonly string[]): ComputedRef<UnknownRecord> {
  return stableComputed(() => Object.fromEntries(names.map(name => [name, run()[name]])), haveSameFields)
}

/** For the readers of figures, which look for them all over the record. */
export function useRunFigures(run: () => UnknownRecord): ComputedRef<UnknownRecord> {
  const read = () => Object.fromEntries(Object.entries(run()).filter(([name]) => !StreamFields.includes(name)))
  return stableComputed<UnknownRecord>(read, haveSameFields)
}
