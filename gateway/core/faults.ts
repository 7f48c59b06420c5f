/** Ways in which a test makes the gateway misbehave, and its view of what was asked. */
import type { IncomingHttpHeaders } from 'node:http'
import { matchPath } from './router'

/** A method and a route, such as "POST sessions/:id/messages" or "GET /velmoApi/user/info"; "*" is every call. */
export type Match = string

export interface LoggedRequest {
  method: string
  path: string
  query: Record<string, string>
  headers: IncomingHttpHeaders
  /** Undefined when no data was sent. */
  body: unknown
}

export type Fault =
  | { kind: 'lose-reply' }
  | { kind: 'refuse-connection' }
  | { kind: 'answer'; status: number; body: unknown }
  | { kind: 'wait'; until: () => Promise<unknown>; afterActing: boolean }

interface FaultOptions {
  /** How many calls it strikes: one by default, `Infinity` until cleared. */
  times?: number
}

export interface HeldCall {
  /** Resolves when a call has reached the hold. */
  arrived: Promise<void>
  release(): void
}

export function matches(match: Match, request: Pick<LoggedRequest, 'method' | 'path'>): boolean {
  const [method, pattern] = match.split(' ')
  return match === '*' || (method === request.method && matchPath(pattern, request.path) !== undefined)
}

export function createFaults() {
  let planned: { match: Match; fault: Fault; left: number }[] = []

  function plan(match: Match, fault: Fault, { times = 1 }: FaultOptions = {}): void {
    planned.push({ match, fault, left: times })
  }

  function wait(match: Match, until: () => Promise<unknown>, options?: FaultOptions, afterActing = false): void {
    plan(match, { kind: 'wait', until, afterActing }, options)
  }

  function holdCall(match: Match, afterActing: boolean, options?: FaultOptions): HeldCall {
    let arrive!: () => void
    let release!: () => void
    const arrived = new Promise<void>(resolve => (arrive = resolve))
    const released = new Promise<void>(resolve => (release = resolve))
    const until = () => {
      arrive()
      return released
    }
    wait(match, until, options, afterActing)
    return { arrived, release }
  }

  return {
    /** Acts, then cuts the connection in the middle of the reply. */
    loseReply: (match: Match, options?: FaultOptions) => plan(match, { kind: 'lose-reply' }, options),
    /** Fails the connection without acting. */
    refuseConnection: (match: Match, options?: FaultOptions) => plan(match, { kind: 'refuse-connection' }, options),
    /** Answers so without acting. A text is sent as it stands, anything else as JSON. */
    answer: (match: Match, status: number, body: unknown = {}, options?: FaultOptions) =>
      plan(match, { kind: 'answer', status, body }, options),
    delay: (match: Match, ms: number, options?: FaultOptions) =>
      wait(match, () => new Promise(resolve => setTimeout(resolve, ms).unref()), options),
    /** Neither acts nor answers. */
    hang: (match: Match, options?: FaultOptions) => wait(match, () => new Promise(() => {}), options),
    /** Acts at once and keeps the reply back until released, so that it arrives out of date. */
    hold: (match: Match, options?: FaultOptions) => holdCall(match, true, options),
    /** Acts only when released. */
    holdBeforeActing: (match: Match, options?: FaultOptions) => holdCall(match, false, options),
    clear: () => void (planned = []),

    /** For the server: the fault that strikes this request, if any. */
    take(request: LoggedRequest): Fault | undefined {
      const entry = planned.find(({ match, left }) => left > 0 && matches(match, request))
      if (entry) entry.left -= 1
      return entry?.fault
    },
  }
}

export type Faults = ReturnType<typeof createFaults>
