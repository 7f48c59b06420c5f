import { isRecord } from './values'

/** Whether two values would be the same as JSON, whatever the order of their fields. */
export function isSameData(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => isSameData(item, b[index]))
  }
  if (!isRecord(a) || !isRecord(b)) return false
  return Object.keys({ ...a, ...b }).every(key => isSameData(a[key], b[key]))
}
