import { isSameData } from '@/utils/sameData'
import { isRecord, type UnknownRecord } from '@/utils/values'
import { entriesOf, type ChartOption } from '../chartOption'

const hasId = (entry: unknown): entry is UnknownRecord => isRecord(entry) && entry.id !== undefined

function changedFields(before: UnknownRecord, after: UnknownRecord) {
  return Object.entries(after).filter(([key, value]) => !isSameData(before[key], value))
}

function changedEntries(before: UnknownRecord[], after: UnknownRecord[]): UnknownRecord[] {
  return after.flatMap(entry => {
    const fields = changedFields(before.find(({ id }) => id === entry.id) ?? {}, entry)
    return fields.length > 0 ? [{ id: entry.id, ...Object.fromEntries(fields) }] : []
  })
}

/**
 * The least that turns a chart with the option `before` into one with `after` when it is merged in. Of series and axes
 * that have an id it holds only the fields that differ.
 */
export function optionChanges(before: ChartOption, after: ChartOption): ChartOption {
  const changes = changedFields(before, after).map(([key, value]) => [
    key,
    Array.isArray(value) && value.every(hasId) ? changedEntries(entriesOf(before[key]), value) : value,
  ])
  return Object.fromEntries(changes)
}
