import { isCount, isRecord, ownValue, type UnknownRecord } from '@/utils/values'
import { ForbiddenKeys } from './researchValue'

/** A number indexes a list, a text names a key of an object. The empty path names the whole value. */
export type ResearchPath = readonly (string | number)[]

/** A place in a container that may be written. */
type Slot = { list: unknown[]; index: number } | { record: UnknownRecord; key: string }

export function isResearchPath(path: unknown): path is ResearchPath {
  return (
    Array.isArray(path) &&
    path.every(segment => (typeof segment === 'string' ? !ForbiddenKeys.includes(segment) : isCount(segment)))
  )
}

function slotOf(container: unknown, segment: string | number): Slot | null {
  if (typeof segment === 'number') return Array.isArray(container) ? { list: container, index: segment } : null
  return isRecord(container) ? { record: container, key: segment } : null
}

function readSlot(slot: Slot | null): unknown {
  if (!slot) return undefined
  return 'list' in slot ? slot.list[slot.index] : ownValue(slot.record, slot.key)
}

/** False for an index that would leave a hole in its list. */
export function writeSlot(slot: Slot, value: unknown): boolean {
  if ('record' in slot) slot.record[slot.key] = value
  else if (slot.index <= slot.list.length) slot.list[slot.index] = value
  else return false
  return true
}

export function removeSlot(slot: Slot): void {
  if ('list' in slot) slot.list.splice(slot.index, 1)
  else delete slot.record[slot.key]
}

export function readPath(value: unknown, path: ResearchPath): unknown {
  return path.reduce((container, segment) => readSlot(slotOf(container, segment)), value)
}

function shallowCopy(container: unknown): unknown[] | UnknownRecord | null {
  if (Array.isArray(container)) return [...container]
  return isRecord(container) ? { ...container } : null
}

/**
 * Prepares a write at a non-empty path by replacing the containers on the way with copies; everything beside
 * the path stays shared. `root` is changed, so it must be a copy itself. Null when the path leads nowhere.
 */
export function cloneAlongPath(root: UnknownRecord, path: ResearchPath): Slot | null {
  let slot = slotOf(root, path[0])
  for (const segment of path.slice(1)) {
    const child = shallowCopy(readSlot(slot))
    if (!slot || !child) return null
    writeSlot(slot, child)
    slot = slotOf(child, segment)
  }
  return slot
}
