/*
 * Pins down how research events and patch operations change a held value. An event yields the next
 * value and cursor with flags for a reset and for an ignored repeat, or null when it is rejected.
 * Operations are also tested directly, where one that cannot be applied makes the whole result
 * null. The held values are frozen, so a change has to come back as a new value.
 */
import { describe, expect, it } from 'vitest'
import { applyResearchEvent, type ResearchValue } from './researchMerge'
import { applyResearchOps } from './researchOps'

/** Frozen throughout, so that any write into an input throws. */
function frozen<T>(value: T): T {
  // Object.freeze reaches one level only, hence the recursion. Primitives are returned as they
  // are.
  if (typeof value === 'object' && value !== null) Object.values(Object.freeze(value)).forEach(frozen)
  return value
}

/**
 * By default the value is held at c1 and the event leads to c2. The fields of the event are spread
 * last and so override the envelope.
 */
function apply(held: ResearchValue, event: object, cursor: string | null = 'c1') {
  const envelope = {
    protocol: 2,
    id: 'b',
    kind: 'strategy_backtest',
    event: 'snapshot',
    cursor: 'c2',
    base_cursor: null,
  }
  return applyResearchEvent(frozen(held), cursor, frozen({ ...envelope, ...event }), 'b', 'strategy_backtest')
}

/**
 * Its base is the cursor that apply holds by default, so the patch fits unless a row overrides the
 * base.
 */
const patch = (...ops: object[]) => ({ event: 'patch', base_cursor: 'c1', ops })

describe('events', () => {
  const held = { title: 'A', attempt: 1, progress: { done: 1, of: 4 }, result_versions: { curve: 1, trades: 1 } }

  // The test adds an empty value, which makes the plain envelope a valid snapshot, so a row is
  // rejected for what it changes. A base_cursor of undefined counts as absent, unlike null.
  it.each([
    ['another protocol', { protocol: 1 }],
    ['another id', { id: 'x' }],
    ['another kind', { kind: 'factor_tuning' }],
    ['an unknown event', { event: 'delta' }],
    ['no cursor', { cursor: '' }],
    ['no base_cursor field', { base_cursor: undefined }],
    ['a snapshot that is no object', { value: [] }],
    ['a patch for another version', { ...patch(), base_cursor: null }],
    ['a patch without operations', { ...patch(), ops: undefined }],
    ['a patch of the attempt', patch({ op: 'set', path: ['attempt'], value: 2 })],
  ])('rejects %s', (_name, change) => {
    expect(apply(held, { value: {}, ...change })).toBeNull()
  })

  // The event carries the cursor already held. That alone decides: not even a reset is carried
  // out.
  it('ignores a repeat, whatever it carries', () => {
    expect(apply(held, { event: 'reset', cursor: 'c1' })).toEqual({
      value: held,
      cursor: 'c1',
      reset: false,
      ignored: true,
    })
  })

  // Null is passed explicitly because leaving the cursor out would select the default c1. A null
  // base then matches the null cursor.
  it('applies a patch without base to a value without cursor', () => {
    const event = { ...patch({ op: 'set', path: ['a'], value: 1 }), base_cursor: null }
    expect(apply({}, event, null)?.value).toEqual({ a: 1 })
  })

  const versions = { result_versions: { curve: 2 } }
  // Overlaying raises curve from 1 to 2 and keeps trades, which the event does not mention.
  const overlaid = { ...held, result_versions: { curve: 2, trades: 1 } }

  // The columns after the event are the resulting value and the reset flag. A reset keeps the
  // title but drops the progress and the old versions; versions inside its value are dropped too,
  // and only those beside the value count. Attempts 1 and '1' are the same, so no reset follows,
  // yet the new spelling is stored. A patch may bring a new attempt in its value, though not
  // through an operation.
  it.each([
    ['a snapshot merges', { value: { progress: { done: 2 } } }, { ...held, progress: { done: 2, of: 4 } }, false],
    ['null replaces', { value: { progress: null } }, { ...held, progress: null }, false],
    ['a reset keeps the identity', { event: 'reset', value: { a: 1, ...versions } }, { title: 'A', a: 1 }, true],
    ['a new attempt resets', { value: { attempt: 2 } }, { title: 'A', attempt: 2 }, true],
    ['also in a patch', { ...patch(), value: { attempt: 2 } }, { title: 'A', attempt: 2 }, true],
    ['the same attempt as text does not', { value: { attempt: '1' } }, { ...held, attempt: '1' }, false],
    ['a snapshot overlays versions', { value: {}, ...versions }, overlaid, false],
    ['a patch overlays versions', { ...patch(), ...versions }, overlaid, false],
    ['a reset replaces versions', { event: 'reset', value: {}, ...versions }, { title: 'A', ...versions }, true],
  ])('%s', (_name, event, value, reset) => {
    expect(apply(held, event)).toEqual({ value, cursor: 'c2', reset, ignored: false })
  })

  it('lets no forbidden key in, by any way', () => {
    // JSON.parse makes "__proto__" an ordinary own key; in an object literal it would set the
    // prototype instead.
    const hostile = JSON.parse('{"id":"n","__proto__":{"admin":1},"constructor":1,"deep":[{"prototype":1}]}')
    const clean = { id: 'n', deep: [{}] }
    // The same object enters through a merge into the root, a set, an append and a keyed insert,
    // and below also as the versions.
    const event = patch(
      { op: 'set', path: [], value: hostile },
      { op: 'set', path: ['set'], value: hostile },
      { op: 'append', path: ['list'], offset: 0, items: [hostile] },
      { op: 'keyed', path: ['rows'], key: 'id', updates: [], inserts: [hostile], remove: [] },
    )
    const value = apply({ rows: [] }, { ...event, result_versions: hostile })?.value

    expect(value).toStrictEqual({ ...clean, set: clean, list: [clean], rows: [clean], result_versions: clean })
    // This read follows the prototype chain, so it would also find an admin that had arrived
    // through a replaced prototype.
    expect(value?.admin).toBeUndefined()
  })
})

describe('operations', () => {
  // One id is a number on purpose: keyed operations name rows by text, so '3' finds it.
  const [a, b, c] = [{ id: 'a' }, { id: 'b', n: 1 }, { id: 3 }]
  const held = frozen({
    list: [1, 2, 3],
    box: { x: 1 },
    none: null,
    rows: [a, b, c],
    candidates: [{ trial_id: 7, score: 1 }, { trial_id: 8 }],
  })
  // Without an edit this operation changes nothing, so a row shows just the part it tests.
  const keyed = (edit: object) => ({
    op: 'keyed',
    path: ['rows'],
    key: 'id',
    updates: [],
    inserts: [],
    remove: [],
    ...edit,
  })

  // The second column holds only the fields that differ. The operation's name may stand in op,
  // type or kind, and an empty op is passed over. Setting the root merges, while setting a box
  // replaces it. Setting candidates matches rows by trial_id: '7' finds 7 and keeps its score, and
  // the unlisted 8 goes. Removing a list index closes the gap. An order skips ids that are not
  // there and puts unnamed rows last, and inserting a known id merges into its row.
  it.each([
    [{ op: 'set', path: ['box'], value: { y: 2 } }, { box: { y: 2 } }],
    [{ op: 'set', path: [], value: { box: { y: 2 } } }, { box: { x: 1, y: 2 } }],
    [{ type: 'set', path: ['rows', 1, 'n'], value: 2 }, { rows: [a, { id: 'b', n: 2 }, c] }],
    [
      { op: 'set', path: ['candidates'], value: [{ trial_id: 9 }, { trial_id: '7', rank: 2 }] },
      { candidates: [{ trial_id: 9 }, { trial_id: '7', score: 1, rank: 2 }] },
    ],
    [{ op: '', kind: 'unset', path: ['box', 'x'] }, { box: {} }],
    [{ op: 'unset', path: ['list', 0] }, { list: [2, 3] }],
    [{ op: 'unset', path: [] }, {}],
    [{ op: 'append', path: ['list'], offset: 3, items: [[4, 5]] }, { list: [1, 2, 3, [4, 5]] }],
    [{ op: 'append', path: ['valueOf'], offset: 0, items: [1] }, { valueOf: [1] }],
    [{ op: 'trim', path: ['list'], count: 2 }, { list: [3] }],
    [{ op: 'trim', path: ['list'], count: 3 }, { list: [] }],
    [keyed({ order: ['b', 'gone', 'a'] }), { rows: [b, a, c] }],
    [keyed({ remove: ['3'], inserts: [{ id: 'd' }, { id: 'b', m: 2 }] }), { rows: [a, { ...b, m: 2 }, { id: 'd' }] }],
    [keyed({ updates: [{ id: 'b', ops: [{ op: 'unset', path: ['n'] }] }] }), { rows: [a, { id: 'b' }, c] }],
  ])('applies %j', (operation, change) => {
    // An empty change therefore expects the held value as it was, as for an unset of the root.
    expect(applyResearchOps(held, [operation])).toEqual({ ...held, ...change })
  })

  // An append must start at the list's current length, here 3, so offset 2 is refused. A trim may
  // take at most what is there. A path needs an existing parent, an update needs an existing row,
  // and ids to remove must be text.
  it.each([
    { op: 'toString', path: [] },
    { op: 'set', path: ['absent', 'b'], value: 1 },
    { op: 'set', path: ['box', 'constructor'], value: 1 },
    { op: 'set', path: ['list', -1], value: 1 },
    { op: 'set', path: ['list', 4_000_000_000], value: 1 },
    { op: 'set', path: ['list', 'length'], value: 0 },
    { op: 'set', path: [], value: [] },
    { op: 'append', path: ['list'], offset: 2, items: [4] },
    { op: 'append', path: ['none'], offset: 0, items: [4] },
    { op: 'trim', path: ['list'], count: 4 },
    keyed({ updates: [{ id: 'gone', ops: [] }] }),
    keyed({ updates: [{ id: 'a', ops: [{ op: 'trim', path: ['n'], count: 0 }] }] }),
    keyed({ inserts: [{ name: 'no id' }] }),
    keyed({ remove: [3] }),
  ])('voids the whole patch for %j', operation => {
    // The first operation is valid by itself, so null shows that no part of a patch is kept when a
    // later operation fails.
    expect(applyResearchOps(held, [{ op: 'set', path: ['box', 'x'], value: 2 }, operation])).toBeNull()
  })

  it('shares everything beside the path with the previous value', () => {
    // The path runs through rows and its second row, so only these and the root need new objects.
    const patched = applyResearchOps(held, [{ op: 'set', path: ['rows', 1, 'n'], value: 2 }]) as typeof held
    // toBe compares identity; toEqual would also accept a copy.
    expect(patched.list).toBe(held.list)
    expect(patched.rows[0]).toBe(a)
  })
})
