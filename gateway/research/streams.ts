/** The channels on which runs and tunings tell of their changes. */
import type { Fields } from '../core/body'
import type { Realtime, Subscription } from '../realtime'
import { applyOps, type PatchOp } from './patches'
import { valueOf, type Entry, type ResearchState } from './state'

const StreamKinds = {
  'factor-analysis': 'factor_analysis',
  'strategy-backtest': 'strategy_backtest',
  'factor-tuning': 'factor_tuning',
  'strategy-tuning': 'strategy_tuning',
} as const

export interface PublishOptions {
  /** Marks the stream's last event. */
  terminal?: boolean
}

const cursorOf = (entry: Entry) => `c${entry.version}`

/**
 * Cloned, so an event already in the history stays as it was when later changes touch the entry.
 * `fields` is spread last, which lets a patch put its own `base_cursor` over the null.
 */
function eventData(entry: Entry, fields: Fields): Fields {
  const { id, kind, version, isTerminal } = entry
  const head = { protocol: 2, id, kind, cursor: cursorOf(entry), base_cursor: null }
  return structuredClone({ ...head, source_seq: version, terminal: isTerminal, ...fields })
}

/**
 * `from` is read before the version rises, so each stored change names the cursor it follows: an
 * entry at version 3 stores `from: 'c3'` with data whose cursor is `c4`. `catchUp` relies on this
 * chain.
 */
function publish(entry: Entry, event: string, fields: Fields, { terminal = false }: PublishOptions = {}): void {
  const from = cursorOf(entry)
  entry.version += 1
  entry.isTerminal = terminal
  const data = eventData(entry, fields)
  entry.history.push({ from, event, data })
  for (const send of entry.subscribers) send(event, data)
}

export function publishSnapshot(entry: Entry, fields: Fields, options?: PublishOptions): void {
  publish(entry, 'snapshot', { value: Object.assign(valueOf(entry), structuredClone(fields)) }, options)
}

/**
 * Replaces the whole value. The owner ids carry over unless the new value brings its own, and `id`
 * comes last so that it can't be changed. Results still pending belong to the old value and are
 * dropped.
 */
export function publishReset(entry: Entry, value: Fields): void {
  const { factor_id, strategy_id } = entry.value
  entry.value = { factor_id, strategy_id, ...structuredClone(value), id: entry.id }
  entry.pendingResults = undefined
  publish(entry, 'reset', { value: entry.value })
}

/**
 * The cursor in the call is read before `publish` raises the version, so it names the state to
 * which the ops apply.
 */
export function publishPatch(entry: Entry, ops: PatchOp[], options?: PublishOptions): void {
  applyOps(valueOf(entry), structuredClone(ops))
  publish(entry, 'patch', { base_cursor: cursorOf(entry), ops }, options)
}

function setOps(fields: Fields): PatchOp[] {
  return Object.entries(fields).map(([name, value]) => ({ op: 'set', path: [name], value }))
}

/** A patch that sets members of the record. Setting `terminal` also ends the stream. */
export function publishFields(entry: Entry, fields: Fields, moreOps: PatchOp[] = []): void {
  // Once ended, an entry stays ended through later patches, such as the mark that a tuning was
  // applied.
  const terminal = fields.terminal === true || entry.isTerminal
  publishPatch(entry, [...setOps(fields), ...moreOps], { terminal })
}

/**
 * A subscriber with the current cursor gets nothing; one whose cursor is in the history gets the
 * changes from there on. With an unknown cursor it gets the whole value as a reset, with none as a
 * snapshot.
 */
function catchUp(entry: Entry, { cursor, send }: Subscription): void {
  if (cursor === cursorOf(entry)) return
  const firstMissed = entry.history.findIndex(change => change.from === cursor)
  if (firstMissed < 0) return send(cursor ? 'reset' : 'snapshot', eventData(entry, { value: valueOf(entry) }))
  for (const { event, data } of entry.history.slice(firstMissed)) send(event, data)
}

export function serveStreams(realtime: Realtime, state: ResearchState): void {
  for (const [family, kind] of Object.entries(StreamKinds)) {
    realtime.serve(family as keyof typeof StreamKinds, subscription => {
      const entry = state.ownEntry(subscription.user.id, kind, subscription.id)
      // Catching up and subscribing happen in one synchronous stretch, so no change can fall
      // between them or arrive twice.
      catchUp(entry, subscription)
      entry.subscribers.add(subscription.send)
      return () => entry.subscribers.delete(subscription.send)
    })
  }
}
