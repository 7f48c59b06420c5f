import { filledText, hasOwn, isRecord, type UnknownRecord } from '@/utils/values'
import { applyResearchOps, type ResearchOperation } from './researchOps'
import { cleanCopy, firstPresent, mergeResearchValue, type ResearchValue } from './researchValue'

export type { ResearchValue }

const ResearchKinds = ['factor_analysis', 'strategy_backtest', 'factor_tuning', 'strategy_tuning'] as const
const ResearchEventNames = ['snapshot', 'patch', 'reset'] as const
const AttemptFields = ['attempt_id', 'attempt', 'attempts', 'attempt_number', 'generation']

/** What a run is, as opposed to what it found: these fields survive a reset. */
const ResearchIdentityFields = [
  'id',
  'factor_id',
  'strategy_id',
  'tuning_id',
  'title',
  'code',
  'source',
  'source_code',
  'params',
  'parameters',
  'parameters_draft',
  'factor_binding',
  'factor_version_snapshot',
  'source_revision',
  'config_revision',
  'origin',
  'created_at',
]

export type ResearchKind = (typeof ResearchKinds)[number]
export type ResearchEventName = (typeof ResearchEventNames)[number]

export interface ResearchEvent {
  protocol: 2
  id: string
  kind: ResearchKind
  event: ResearchEventName
  /** The version that the value has after this event. */
  cursor: string
  /** The version that a patch applies to. */
  base_cursor: string | null
  value?: ResearchValue
  ops?: ResearchOperation[]
  result_versions?: UnknownRecord
  terminal?: boolean
  source_seq?: number
  /** Added by the client to a snapshot that it applied as a reset. */
  reset?: true
}

interface ResearchMergeResult {
  value: ResearchValue
  cursor: string
  /** The value was rebuilt from its identity fields. */
  reset: boolean
  /** The event was a repeat and changed nothing. */
  ignored: boolean
}

type Envelope = UnknownRecord & Pick<ResearchEvent, 'id' | 'kind' | 'event' | 'cursor' | 'base_cursor'>

export function isResearchEventName(name: unknown): name is ResearchEventName {
  return ResearchEventNames.some(known => known === name)
}

function isEnvelope(event: unknown): event is Envelope {
  return (
    isRecord(event) &&
    event.protocol === 2 &&
    filledText(event.id) !== undefined &&
    filledText(event.cursor) !== undefined &&
    (event.base_cursor === null || typeof event.base_cursor === 'string') &&
    ResearchKinds.some(kind => kind === event.kind) &&
    isResearchEventName(event.event)
  )
}

/** Tells the attempts of one run apart; null when the value names none. */
export function attemptKey(value: unknown): string | null {
  const attempt = isRecord(value) ? firstPresent(value, AttemptFields) : undefined
  if (attempt === undefined) return null
  return typeof attempt === 'object' ? JSON.stringify(attempt) : String(attempt)
}

function isAnotherAttempt(held: ResearchValue, arriving: unknown): boolean {
  const before = attemptKey(held)
  const after = attemptKey(arriving)
  return before !== null && after !== null && before !== after
}

function touchesAttempt(operations: unknown): boolean {
  return (
    Array.isArray(operations) &&
    operations.some(op => isRecord(op) && Array.isArray(op.path) && AttemptFields.includes(op.path[0]))
  )
}

function identityOf(value: ResearchValue): ResearchValue {
  const fields = ResearchIdentityFields.filter(field => hasOwn(value, field))
  return Object.fromEntries(fields.map(field => [field, cleanCopy(value[field])]))
}

function nextValue(held: ResearchValue, event: Envelope, isRebuilt: boolean): ResearchValue | null {
  if (event.event === 'patch' && !isRebuilt) return Array.isArray(event.ops) ? applyResearchOps(held, event.ops) : null
  if (!isRecord(event.value)) return null
  return mergeResearchValue(isRebuilt ? identityOf(held) : held, event.value)
}

/**
 * Applies one event of a research stream to the value held. A snapshot is merged into it; only a reset or a new
 * attempt starts again. Null when the event is malformed, is another stream's, or does not fit the version held.
 */
export function applyResearchEvent(
  held: ResearchValue,
  cursor: string | null | undefined,
  event: unknown,
  channelId?: string,
  channelKind?: ResearchKind,
): ResearchMergeResult | null {
  if (!isEnvelope(event)) return null
  if (channelId !== undefined && event.id !== channelId) return null
  if (channelKind !== undefined && event.kind !== channelKind) return null
  if (event.cursor === cursor) return { value: held, cursor, reset: false, ignored: true }
  if (event.event === 'patch' && (event.base_cursor !== (cursor ?? null) || touchesAttempt(event.ops))) return null

  const isRebuilt = event.event === 'reset' || isAnotherAttempt(held, event.value)
  const value = nextValue(held, event, isRebuilt)
  if (!value) return null

  if (isRecord(event.result_versions)) {
    const kept = !isRebuilt && isRecord(held.result_versions) ? held.result_versions : {}
    value.result_versions = { ...kept, ...cleanCopy(event.result_versions) }
  } else if (isRebuilt) {
    delete value.result_versions
  }
  return { value, cursor: event.cursor, reset: isRebuilt, ignored: false }
}
