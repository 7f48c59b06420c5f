/**
 * Applies patch operations to a nested record, in the order of the list. Each path is walked to
 * the container of its last key, where the value is replaced or deleted. Keyed operations match
 * the rows of a list by an id field and apply nested operations to them.
 */
type Path = (string | number)[]
type Container = Record<string | number, unknown>

export type PatchOp =
  | { op: 'set'; path: Path; value: unknown }
  | { op: 'unset'; path: Path }
  | { op: 'append'; path: Path; items: unknown[]; offset: number }
  | { op: 'trim'; path: Path; count: number }
  | KeyedOp

interface KeyedOp {
  op: 'keyed'
  path: Path
  key: string
  updates: { id: unknown; ops: PatchOp[] }[]
  inserts: Container[]
  remove: unknown[]
  order?: unknown[]
}

/** Changes `value` in place, so that the gateway's record stays what its stream has told. */
export function applyOps(value: Container, ops: PatchOp[]): void {
  for (const op of ops) {
    // Every container on the way must exist already. For ['a', 'b', 0] the walk ends at value.a.b,
    // and 0 is the key that changes.
    const parent = op.path.slice(0, -1).reduce((container, key) => container[key] as Container, value)
    const key = op.path[op.path.length - 1]
    if (op.op === 'unset') delete parent[key]
    else parent[key] = changedValue(parent[key], op)
  }
}

function changedValue(held: unknown, op: Exclude<PatchOp, { op: 'unset' }>): unknown {
  switch (op.op) {
    case 'set':
      return op.value
    case 'append':
      return [...(held as unknown[]), ...op.items]
    case 'trim':
      return (held as unknown[]).slice(op.count)
    case 'keyed':
      return changedRows(held as Container[], op)
  }
}

function changedRows(held: Container[], { key, updates, inserts, remove, order }: KeyedOp): Container[] {
  // Inserts come before updates, so an update can reach a row that the same operation inserted.
  const rows = [...held.filter(row => !remove.includes(row[key])), ...inserts]
  for (const update of updates) {
    const row = rows.find(candidate => candidate[key] === update.id)
    if (row) applyOps(row, update.ops)
  }
  return order ? rows.sort((a, b) => order.indexOf(a[key]) - order.indexOf(b[key])) : rows
}
