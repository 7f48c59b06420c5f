import { Refusal, type Routes } from '../core/routes'
import type { Realtime, Subscription } from '../realtime'
import { applyOps, type PatchOp } from './patches'
import { SampleFactors, SampleResearch, SampleStrategies } from './samples'

export type { PatchOp }

const SAMPLE_OWNER = 1001

const LookUpPaths = {
  factor_analysis: 'factor-analyses',
  strategy_backtest: 'strategy-backtests',
  factor_tuning: 'factor-tunings',
  strategy_tuning: 'strategy-tunings',
  factor_version: 'factor-versions',
}

const StreamKinds = {
  'factor-analysis': 'factor_analysis',
  'strategy-backtest': 'strategy_backtest',
  'factor-tuning': 'factor_tuning',
  'strategy-tuning': 'strategy_tuning',
} as const

export type ResearchKind = keyof typeof LookUpPaths
type Value = Record<string, unknown>

interface PublishOptions {
  /** Marks the stream's last event. */
  terminal?: boolean
}

/** Analyses, backtests, tunings and versions. Ids are unique across kinds; the samples are in `./samples`. */
export interface ResearchControls {
  /** Stores a record, which should name its `factor_id` or `strategy_id`, and returns its id. */
  create(userId: number, kind: ResearchKind, value: Value): string
  /** Lays the fields over the record and sends the whole of it. */
  publishSnapshot(id: string, fields: Value, options?: PublishOptions): void
  /** Replaces the record, as a new attempt does. */
  publishReset(id: string, value: Value, options?: PublishOptions): void
  publishPatch(id: string, ops: PatchOp[], options?: PublishOptions): void
  /** Forgets the events so far, so that a subscriber with an earlier cursor gets a reset. */
  forgetHistory(id: string): void
  /** The record as it stands after everything published. */
  valueOf(id: string): Value
  titleOf(userId: number, id: string): string | undefined
}

interface Entry {
  id: string
  userId: number
  kind: ResearchKind
  value: Value
  /** The number of changes; cursors are made from it. */
  version: number
  isTerminal: boolean
  history: { from: string; event: string; data: Value }[]
  subscribers: Set<Subscription['send']>
}

const cursorOf = (entry: Entry) => `c${entry.version}`

function eventData(entry: Entry, fields: Value): Value {
  const { id, kind, version, isTerminal } = entry
  const head = { protocol: 2, id, kind, cursor: cursorOf(entry), base_cursor: null }
  return structuredClone({ ...head, source_seq: version, terminal: isTerminal, ...fields })
}

function publish(entry: Entry, event: string, fields: Value, { terminal = false }: PublishOptions = {}): void {
  const from = cursorOf(entry)
  entry.version += 1
  entry.isTerminal = terminal
  const data = eventData(entry, fields)
  entry.history.push({ from, event, data })
  for (const send of entry.subscribers) send(event, data)
}

function catchUp(entry: Entry, { cursor, send }: Subscription): void {
  if (cursor === cursorOf(entry)) return
  const firstMissed = entry.history.findIndex(change => change.from === cursor)
  if (firstMissed < 0) return send(cursor ? 'reset' : 'snapshot', eventData(entry, { value: entry.value }))
  for (const { event, data } of entry.history.slice(firstMissed)) send(event, data)
}

export function createResearch({ routes, realtime }: { routes: Routes; realtime: Realtime }): ResearchControls {
  const entries = new Map<string, Entry>()

  function create(userId: number, kind: ResearchKind, value: Value): string {
    const id = typeof value.id === 'string' ? value.id : `c0${(entries.size + 1).toString(16).padStart(22, '0')}`
    const record = { ...structuredClone(value), id }
    const isTerminal = value.status === 'succeeded'
    entries.set(id, { id, userId, kind, value: record, version: 1, isTerminal, history: [], subscribers: new Set() })
    return id
  }

  function entryOf(id: string): Entry {
    const entry = entries.get(id)
    if (!entry) throw new Error(`No research record ${id}`)
    return entry
  }

  function ownEntry(userId: number, kind: string, id: string): Entry {
    const entry = entries.get(id)
    if (entry?.userId !== userId || entry.kind !== kind) throw new Refusal(404, 'not_found', '研究记录不存在')
    return entry
  }

  for (const [kind, value] of Object.entries(SampleResearch)) create(SAMPLE_OWNER, kind as ResearchKind, value)

  for (const [kind, path] of Object.entries(LookUpPaths)) {
    routes.add('GET', `${path}/:id`, ({ user, params }) => ownEntry(user.id, kind, params.id).value)
  }

  for (const [family, kind] of Object.entries(StreamKinds)) {
    realtime.serve(family as keyof typeof StreamKinds, subscription => {
      const entry = ownEntry(subscription.user.id, kind, subscription.id)
      catchUp(entry, subscription)
      entry.subscribers.add(subscription.send)
      return () => entry.subscribers.delete(subscription.send)
    })
  }

  return {
    create,
    publishSnapshot(id, fields, options) {
      const entry = entryOf(id)
      Object.assign(entry.value, structuredClone(fields))
      publish(entry, 'snapshot', { value: entry.value }, options)
    },
    publishReset(id, value, options) {
      const entry = entryOf(id)
      const { factor_id, strategy_id } = entry.value
      entry.value = { factor_id, strategy_id, ...structuredClone(value), id }
      publish(entry, 'reset', { value: entry.value }, options)
    },
    publishPatch(id, ops, options) {
      const entry = entryOf(id)
      applyOps(entry.value, structuredClone(ops))
      publish(entry, 'patch', { base_cursor: cursorOf(entry), ops }, options)
    },
    forgetHistory(id) {
      entryOf(id).history = []
    },
    valueOf: id => structuredClone(entryOf(id).value),
    titleOf(userId, id) {
      const entry = entries.get(id)
      if (entry?.userId === userId && typeof entry.value.title === 'string') return entry.value.title
      return [...Object.values(SampleFactors), ...Object.values(SampleStrategies)].find(asset => asset.id === id)?.title
    },
  }
}
