import type { AssetReference, WorkspaceReference } from '../../src/services/api/records/references'
import type { RunEvent, RunRecord } from '../../src/services/api/records/runs'
import type {
  Feedback,
  MessageRecord,
  QueuedMessage,
  SessionContext,
  UserInputRequest,
} from '../../src/services/api/records/sessions'
import { Refusal, type Call } from '../core/routes'

type Listener = (event: string, data: object) => void

/** What a user submits, checked. */
export interface Submission {
  text: string
  modelId: string
  deliveryMode: 'queue' | 'steer'
  workspaceReferences: WorkspaceReference[]
  assetReferences: AssetReference[]
}

export interface Run {
  id: string
  userId: number
  /** What is known of the run before its first event. */
  base: RunRecord
  /** Numbered and stage events in the order sent. Kept whole, for a subscriber may ask from the start. */
  log: RunEvent[]
  seq: number
  hasEnded: boolean
  listeners: Set<Listener>
}

export interface Turn {
  id: string
  messages: MessageRecord[]
  run: Run
  feedback: Feedback[]
}

export interface Session {
  id: string
  /** The order of creation. */
  serial: number
  userId: number
  title: string
  pinned: boolean
  updatedAt: number
  /** Rises with every edit or retry; path id and path revision are made from it. */
  pathNumber: number
  turns: Turn[]
  activeRun: Run | null
  completionSeq: number
  readCompletionSeq: number
  userInputs: UserInputRequest[]
  queue: { id: string; status: QueuedMessage['status']; submission: Submission }[]
  isQueuePaused: boolean
  contextState: SessionContext['state']
  contextRevision: number
  /** The messages with which the next context jobs fail. */
  contextJobFailures: string[]
  revision: number
  listeners: Set<Listener>
}

const TITLE_LENGTH = 24

/** A message's first words, with links reduced to their labels. */
export function titleFrom(text: string): string {
  const plainText = text.replace(/\[([^\]]*)\]\([^)]*\)/g, '$1').replace(/\s+/g, ' ')
  return [...plainText.trim()].slice(0, TITLE_LENGTH).join('') || '新对话'
}

export const pathIdOf = (session: Session) => `${session.id}-path-${session.pathNumber}`
export const pathRevisionOf = (session: Session) => `r${session.pathNumber}`

export class ConversationState {
  readonly sessions = new Map<string, Session>()
  readonly runs = new Map<string, Run>()
  private readonly counters = new Map<string, number>()

  /** Counted per kind, so that the same history gives the same ids. */
  nextId(kind: string): string {
    return `${kind}-${this.nextNumber(kind)}`
  }

  private nextNumber(kind: string): number {
    const count = (this.counters.get(kind) ?? 0) + 1
    this.counters.set(kind, count)
    return count
  }

  createSession(userId: number, title: string, at = Date.now()): Session {
    const serial = this.nextNumber('session')
    const session: Session = {
      id: `session-${serial}`,
      serial,
      userId,
      title,
      pinned: false,
      updatedAt: at,
      pathNumber: 1,
      turns: [],
      activeRun: null,
      completionSeq: 0,
      readCompletionSeq: 0,
      userInputs: [],
      queue: [],
      isQueuePaused: false,
      contextState: 'ready',
      contextRevision: 1,
      contextJobFailures: [],
      revision: 1,
      listeners: new Set(),
    }
    this.sessions.set(session.id, session)
    return session
  }

  /** The latest changed first; of two changed in the same millisecond, the younger. */
  sessionsOf(userId: number): Session[] {
    const own = [...this.sessions.values()].filter(session => session.userId === userId)
    return own.sort((a, b) => b.updatedAt - a.updatedAt || b.serial - a.serial)
  }

  /** Another user's session is refused exactly like one that does not exist. */
  ownSession(userId: number, id: string): Session {
    const session = this.sessions.get(id)
    if (session?.userId !== userId) throw new Refusal(404, 'session_not_found', '会话不存在或已删除')
    return session
  }

  /** The session that a route's `:id` names. */
  sessionOf({ user, params }: Call): Session {
    return this.ownSession(user.id, params.id)
  }

  ownRun(userId: number, id: string): Run {
    const run = this.runs.get(id)
    if (run?.userId !== userId) throw new Refusal(404, 'run_not_found', '运行不存在')
    return run
  }
}
