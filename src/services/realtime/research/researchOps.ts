/*
 * Turns a list of patch operations into a new research value. applyResearchOps makes a shallow
 * copy as the working root, finds an edit by its name and lets it change that root through copies
 * of the containers on its path, so later operations see earlier results. One refused edit
 * discards the whole working root and yields null. Keyed edits call applyResearchOps again on
 * single list entries, so nested operations obey the same rules.
 */
import { isCount, isRecord, ownValue, type UnknownRecord } from '@/utils/values'
import { cloneAlongPath, isResearchPath, readPath, removeSlot, writeSlot, type ResearchPath } from './researchPath'
import { asIdentity, cleanCopy, mergeResearchValue, overwrite, type ResearchValue } from './researchValue'

export type ResearchOperation = { path: ResearchPath } & (
  | { op: 'set'; value: unknown }
  | { op: 'unset' }
  | { op: 'append'; items: unknown[]; offset: number }
  | { op: 'trim'; count: number }
  | ({ op: 'keyed' } & KeyedEdit)
)

interface KeyedEdit {
  key: string
  updates: KeyedUpdate[]
  inserts: UnknownRecord[]
  remove: string[]
  order?: string[]
}

interface KeyedUpdate {
  id: string | number
  ops: unknown[]
}

/** Edits the working root and tells whether the operation was valid. */
type Edit = (root: ResearchValue, path: ResearchPath, operation: UnknownRecord) => boolean

function write(root: ResearchValue, path: ResearchPath, value: unknown): boolean {
  const slot = cloneAlongPath(root, path)
  return slot !== null && writeSlot(slot, value)
}

const set: Edit = (root, path, { value }) => {
  // The last segment serves as the key, so a list set at a path ending in 'candidates' takes over
  // held fields of candidates it shares with the old list.
  if (path.length > 0) return write(root, path, overwrite(path[path.length - 1], readPath(root, path), value))
  if (!isRecord(value)) return false
  // The merged fields are copied into root itself because the caller goes on with this reference;
  // assigning a new object here would lose the change.
  Object.assign(root, mergeResearchValue(root, value))
  return true
}

const unset: Edit = (root, path) => {
  if (path.length === 0) return true
  const slot = cloneAlongPath(root, path)
  if (slot) removeSlot(slot)
  return slot !== null
}

/** The offset makes a repeated or skipped append fail instead of doubling or losing items. */
const append: Edit = (root, path, { items, offset }) => {
  const held = readPath(root, path)
  // A missing list counts as empty, so offset 0 creates it. With three items held, offset 3 fits
  // and 2 or 4 fails.
  const list = held === undefined ? [] : held
  if (!Array.isArray(items) || !Array.isArray(list) || list.length !== offset) return false
  return write(root, path, list.concat(cleanCopy(items)))
}

const trim: Edit = (root, path, { count }) => {
  const list = readPath(root, path)
  if (!Array.isArray(list) || !isCount(count) || count > list.length) return false
  // Items leave from the front: count 2 turns [a, b, c] into [c]. Zero succeeds without copying
  // anything.
  return count === 0 || write(root, path, list.slice(count))
}

const keyed: Edit = (root, path, operation) => {
  const list = readPath(root, path)
  if (!Array.isArray(list) || !isKeyedEdit(operation)) return false
  const edited = editKeyedList(list, operation)
  return edited !== null && write(root, path, edited)
}

const Edits: Record<ResearchOperation['op'], Edit> = { set, unset, append, trim, keyed }

function isListOf(value: unknown, isItem: (item: unknown) => boolean): boolean {
  return Array.isArray(value) && value.every(isItem)
}

function isKeyedEdit(operation: UnknownRecord): operation is UnknownRecord & KeyedEdit {
  const isText = (item: unknown) => typeof item === 'string'
  const isUpdate = (item: unknown) => isRecord(item) && asIdentity(item.id) !== null && Array.isArray(item.ops)
  return (
    isText(operation.key) &&
    isListOf(operation.updates, isUpdate) &&
    isListOf(operation.inserts, isRecord) &&
    isListOf(operation.remove, isText) &&
    (operation.order === undefined || isListOf(operation.order, isText))
  )
}

function editKeyedList(list: unknown[], { key, updates, inserts, remove, order = [] }: KeyedEdit): unknown[] | null {
  const identityOf = (item: UnknownRecord) => asIdentity(ownValue(item, key))
  const entries = new Map<string, UnknownRecord>()
  // Items that are not records, or have no text or number under the key, do not enter the map and
  // so are absent from the result.
  for (const item of list.filter(isRecord)) {
    const identity = identityOf(item)
    if (identity !== null) entries.set(identity, item)
  }

  // Removals come first, so an identity both removed and inserted starts from an empty object.
  // Updates come last and may therefore target an entry that was just inserted.
  for (const identity of remove) entries.delete(identity)
  for (const insert of inserts) {
    const identity = identityOf(insert)
    if (identity === null) return null
    entries.set(identity, mergeResearchValue(entries.get(identity) ?? {}, insert))
  }
  for (const { id, ops } of updates) {
    const entry = entries.get(String(id))
    const updated = entry && applyResearchOps(entry, ops)
    if (!updated) return null
    entries.set(String(id), updated)
  }

  // A Set keeps the first position of a repeated identity: order [c, a] over entries a, b, c gives
  // c, a, b. Ordered identities without an entry are filtered out below.
  const listedFirst = new Set([...order, ...entries.keys()])
  return [...listedFirst].map(identity => entries.get(identity)).filter(isRecord)
}

/** The value after all operations, or null when one of them is invalid. `value` is left as it was. */
export function applyResearchOps(value: ResearchValue, operations: readonly unknown[]): ResearchValue | null {
  const root = { ...value }
  for (const operation of operations) {
    if (!isRecord(operation) || !isResearchPath(operation.path)) return null
    const name = operation.op || operation.type || operation.kind
    const edit = typeof name === 'string' ? ownValue<Edit>(Edits, name) : undefined
    if (!edit?.(root, operation.path, operation)) return null
  }
  return root
}
