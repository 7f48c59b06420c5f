import { hasOwn, isRecord, ownValue, type UnknownRecord } from '@/utils/values'

/** What is known of one analysis, backtest or tuning. Never edited: every change makes a new value. */
export type ResearchValue = UnknownRecord

/** Never copied and never followed: through them, data could reach the prototypes of the app's objects. */
export const ForbiddenKeys: readonly string[] = ['__proto__', 'prototype', 'constructor']

const CandidateIdentityFields = ['trial_id', 'id', 'run_id', 'candidate_index', 'index']

function allowedKeys(record: UnknownRecord): string[] {
  return Object.keys(record).filter(key => !ForbiddenKeys.includes(key))
}

/** A deep copy without the forbidden keys. */
export function cleanCopy<T>(value: T): T
export function cleanCopy(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(cleanCopy)
  if (!isRecord(value)) return value

  const copy: UnknownRecord = {}
  for (const key of allowedKeys(value)) copy[key] = cleanCopy(value[key])
  return copy
}

/** The first of the fields that is present and not null. */
export function firstPresent(record: UnknownRecord, fields: readonly string[]): unknown {
  const field = fields.find(name => hasOwn(record, name) && record[name] !== null && record[name] !== undefined)
  return field === undefined ? undefined : record[field]
}

/** Identities are compared as text: trial 7 and trial "7" are the same. */
export function asIdentity(value: unknown): string | null {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : null
}

function candidateIdentity(candidate: UnknownRecord): string | null {
  return asIdentity(firstPresent(candidate, CandidateIdentityFields))
}

/** The arriving list decides which candidates there are and their order; each keeps what was known of it. */
function mergeCandidates(held: readonly unknown[], arriving: readonly unknown[]): unknown[] {
  const known = new Map<string, UnknownRecord>()
  for (const candidate of held.filter(isRecord)) {
    const identity = candidateIdentity(candidate)
    if (identity !== null) known.set(identity, candidate)
  }

  return arriving.map(candidate => {
    if (!isRecord(candidate)) return cleanCopy(candidate)
    const identity = candidateIdentity(candidate)
    const earlier = identity === null ? undefined : known.get(identity)
    return earlier ? mergeResearchValue(earlier, candidate) : cleanCopy(candidate)
  })
}

/** What a field holds once `arriving` is written over `held`. Only candidate lists keep anything. */
export function overwrite(key: string | number, held: unknown, arriving: unknown): unknown {
  const areCandidateLists = key === 'candidates' && Array.isArray(held) && Array.isArray(arriving)
  return areCandidateLists ? mergeCandidates(held, arriving) : cleanCopy(arriving)
}

/** A deep merge: keys that `arriving` lacks stay, and stay shared with `held`. */
export function mergeResearchValue(held: ResearchValue, arriving: ResearchValue): ResearchValue {
  const merged = { ...held }
  for (const key of allowedKeys(arriving)) {
    const before = ownValue(held, key)
    const after = arriving[key]
    merged[key] =
      isRecord(before) && isRecord(after) ? mergeResearchValue(before, after) : overwrite(key, before, after)
  }
  return merged
}
