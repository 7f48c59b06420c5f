import type { UserInputRequest, UserInputs } from '@/services/api/records/sessions'
import type { SessionPath } from '../scope'
import { markAnswerConsumed, type AnswerCache, type AnswerEntry } from './answerCache'
import { hasKnownStatus, inputBelongsToPath, isUserInputDeliveryPending } from './userInputs'

/**
 * "fresh": the questions have not changed here since the fetch left. "overtaken": they have.
 * "unknown": the snapshot was pushed, or is of another path than the fetch was started on.
 */
export type FetchAge = 'fresh' | 'overtaken' | 'unknown'

interface Arrival {
  scope: string
  path: SessionPath
  age: FetchAge
  incoming: UserInputs | undefined
  /** The questions on screen, when they are of the same path. */
  shown: UserInputs | undefined
}

interface Reconciled {
  userInputs: UserInputs
  /** An answer is on its way and the gateway says nothing of it. */
  wantsRefresh: boolean
}

/** The copy of a listed request to show, or null for a question that is over although it says "pending". */
function resolveListed(cache: AnswerCache, arrival: Arrival, request: UserInputRequest): UserInputRequest | null {
  const { scope, shown } = arrival
  if (!hasKnownStatus(request)) {
    const entry = cache.get(scope, request)
    if (entry && !entry.settled) return entry.request
    return shown?.requests.find(({ id, version }) => id === request.id && version === request.version) ?? request
  }

  const entry = cache.settle(scope, request) ?? cache.get(scope, request)
  if (!entry) return request
  if (request.status === 'pending') return entry.settled ? null : entry.request
  return entry.request
}

/** Answers on their way that the question set does not list. */
function unlistedAnswers(cache: AnswerCache, scope: string, listed: UserInputRequest[]): AnswerEntry[] {
  const seen = new Set(listed.map(request => cache.get(scope, request)))
  return cache.entriesOf(scope).filter(entry => !entry.settled && !seen.has(entry))
}

/** Joins the questions of a snapshot with the answers given here, whichever of the two is newer. */
export function reconcileUserInputs(cache: AnswerCache, arrival: Arrival): Reconciled {
  const { scope, path, age, incoming, shown } = arrival
  const source = age === 'overtaken' && shown ? shown : incoming
  const listed = source?.requests ?? []
  const ofThisPath = listed.filter(request => inputBelongsToPath(request, path))
  const allSettled =
    listed.length > 0 &&
    ofThisPath.length === listed.length &&
    listed.every(request => cache.get(scope, request)?.settled)

  const requests = ofThisPath.flatMap(request => resolveListed(cache, arrival, request) ?? [])

  const gatewayHasSpoken = source?.blocked === false || listed.length > 0
  let wantsRefresh = false
  for (const entry of unlistedAnswers(cache, scope, ofThisPath)) {
    if (age === 'fresh' && gatewayHasSpoken) {
      markAnswerConsumed(entry)
      continue
    }
    requests.push(entry.request)
    if (listed.length === 0 && !entry.refreshRequested) {
      entry.refreshRequested = true
      wantsRefresh = true
    }
  }

  const blocked = (!allSettled && source?.blocked === true) || requests.some(isUserInputDeliveryPending)
  return { userInputs: { requests, blocked }, wantsRefresh }
}

interface AnnouncedQuestion {
  /** The copy that the run's events keep. */
  request: UserInputRequest
  /** False for a late copy, which must not change the questions on screen. */
  isNews: boolean
}

/** Joins the question of a run event with the answers given here. */
export function reconcileAnnounced(cache: AnswerCache, scope: string, request: UserInputRequest): AnnouncedQuestion {
  if (!hasKnownStatus(request)) return { request, isNews: false }

  const entry = cache.settle(scope, request) ?? cache.get(scope, request)
  if (!entry) return { request, isNews: true }
  if (!entry.settled || !isUserInputDeliveryPending(request)) return { request: entry.request, isNews: true }

  const isReplayedQuestion = request.status === 'pending' && entry.request.status === 'answered'
  return {
    request: isReplayedQuestion ? { ...entry.request, delivery_state: 'consumed' } : entry.request,
    isNews: false,
  }
}
