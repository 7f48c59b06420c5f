import type { RunEvent, RunRecord } from '../../src/services/api/records/runs'
import type {
  SessionContext,
  SessionRecord,
  SessionSnapshot,
  TurnRecord,
} from '../../src/services/api/records/sessions'
import type { ResearchControls } from '../research'
import type { Script, ScriptEvent } from './script'

export interface SessionSeed {
  /** The owner; 1001 unless given. */
  userId?: number
  /** The start of the first message unless given. */
  title?: string
  /** Played at once, oldest first. A turn whose script asks a question stays waiting, so it has to be the last. */
  turns?: (string | { text: string; script: Script })[]
  pinned?: boolean
  /** Leaves the last finished run unread. */
  unread?: boolean
  /** How long ago the last turn began; just now unless given. */
  ageMs?: number
}

/** Something the gateway really did for a request. A repeated or refused request adds none. */
export interface Effect {
  requestId: string
  kind: 'start' | 'send' | 'queue' | 'steer' | 'resend' | 'retry' | 'answer' | 'clone' | 'fork'
  sessionId: string
  runId?: string
  text?: string
}

/** What tests can do to the conversations and the agent. Ids are unique across users, so few calls need a user. */
export interface ConversationControls {
  /** Milliseconds between two events of a run; 0 plays them as fast as possible. */
  setPace(paceMs: number): void
  /** Stops every run, also those started later, until `resume()`. Calls are still answered. */
  pause(): void
  resume(): void
  /** Plays the next `count` numbered events of every live run at once. Meant for use while paused. */
  step(count?: number): void
  /** Plays every live run up to and including its next event of this type; throws when none came. */
  stepUntil(type: string): void
  /** Lets runs play everything but their last event, until the returned function is called. */
  holdBeforeEnd(): () => void
  /** Resolves when no run can go on by itself: all have ended, wait for an answer, or are paused or held. */
  whenIdle(): Promise<void>
  /** For the other areas: hears of every run that starts from now on. */
  onRunStart(listener: (userId: number, runId: string) => void): void
  /** For the other areas: hears of every run that ends from now on. */
  onRunEnd(listener: (userId: number, run: RunRecord) => void): void

  /**
   * The next run (also a clone or fork) plays this script, built from the pieces of `./script`. Calls line up.
   * A script without a terminal event ends "completed".
   */
  scriptNextRun(script: Script): void
  /** Sends one event on the session's live run now, outside its script. A terminal type ends the run. */
  emit(sessionId: string, event: ScriptEvent): void

  /** Creates a session with a finished history and returns its id. */
  seedSession(seed?: SessionSeed): string
  /** Sends a message as another device of the same user would. Returns the run's id unless it was queued. */
  sendFromElsewhere(sessionId: string, text: string): string | undefined
  /** Pushes the snapshot under a new revision. `fields` are laid over this one push and are not stored. */
  pushSnapshot(sessionId: string, fields?: Partial<SessionSnapshot>): void
  setContextState(sessionId: string, state: SessionContext['state']): void
  /** The session's next ensure or restore job ends "failed" with this message. */
  failNextContextJob(sessionId: string, message: string): void
  /** Only an ensure job tells whether the message that began the last turn can be edited; with a reason, it cannot. */
  unverifyLastMessage(sessionId: string, reason?: string): void

  /** The sessions of a user (1001 unless given), the latest changed first. */
  sessions(userId?: number): SessionRecord[]
  snapshot(sessionId: string): SessionSnapshot
  /** Every turn of the current path, as the turns pages deliver them. */
  turns(sessionId: string): TurnRecord[]
  /** The texts the user said on the current path, in order. Queued messages are in the snapshot. */
  messages(sessionId: string): string[]
  /** The numbered events a run has sent so far. */
  runEvents(runId: string): RunEvent[]
  /** The effects of one request id, or all of them, in order. */
  effects(requestId?: string): Effect[]

  /** Publishes snapshots and patches on the research streams. */
  research: ResearchControls

  close(): void
}
