import type { UserInputRequest } from '@/services/api/records/sessions'
import { hasKnownStatus, isUserInputDeliveryPending } from './userInputs'

export interface AnswerEntry {
  scope: string
  /** The request as the store shows it. */
  request: UserInputRequest
  /** False while the answer is on its way to the run. */
  settled: boolean
  /** A reload has been asked for to learn what became of the answer. */
  refreshRequested: boolean
}

/**
 * The questions known to be resolved. Snapshots and run events arrive in any order;
 * this is what keeps a late copy from asking the user again.
 */
export interface AnswerCache {
  get(scope: string, request: UserInputRequest): AnswerEntry | undefined
  entriesOf(scope: string): AnswerEntry[]
  /** Records a request that is no longer pending. A late copy does not undo a finished delivery. */
  settle(scope: string, request: UserInputRequest): AnswerEntry | undefined
  clear(): void
}

function answerCacheKey(scope: string, request: UserInputRequest): string {
  return JSON.stringify([scope, request.id, request.version, request.fingerprint ?? null])
}

export function createAnswerCache(): AnswerCache {
  const entries = new Map<string, AnswerEntry>()

  function settle(scope: string, request: UserInputRequest): AnswerEntry | undefined {
    if (request.status === 'pending' || !hasKnownStatus(request)) return undefined

    const key = answerCacheKey(scope, request)
    const held = entries.get(key)
    const settled = !isUserInputDeliveryPending(request)
    if (held?.settled && !settled) return held

    const entry = { scope, request, settled, refreshRequested: false }
    entries.set(key, entry)
    return entry
  }

  return {
    get: (scope, request) => entries.get(answerCacheKey(scope, request)),
    entriesOf: scope => [...entries.values()].filter(entry => entry.scope === scope),
    settle,
    clear: () => entries.clear(),
  }
}

export function markAnswerConsumed(entry: AnswerEntry): void {
  entry.settled = true
  entry.request = { ...entry.request, delivery_state: 'consumed' }
}

export function awaitsRefresh(cache: AnswerCache, scope: string): boolean {
  return cache.entriesOf(scope).some(entry => entry.refreshRequested && !entry.settled)
}

export function forgetRefreshRequests(cache: AnswerCache, scope: string): void {
  for (const entry of cache.entriesOf(scope)) entry.refreshRequested = false
}
