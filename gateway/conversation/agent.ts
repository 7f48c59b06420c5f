/*
 * Plays scripted answers as if an agent were producing them. Starting a turn or an operation
 * creates a run and a playback, and the pacer's beats then take events from the script one by one.
 * Each event goes through `send`, which numbers it, logs it and passes it to the run's listeners.
 * A terminal event stores the answer, frees the session and starts the next queued message. A
 * session has at most one live run, and whatever changes which playbacks can go on must call
 * `pacer.update` afterwards.
 */
import { isTerminalRunStatus, type RunEvent, type RunRecord } from '../../src/services/api/records/runs'
import type { UserInputRequest } from '../../src/services/api/records/sessions'
import { isRecord } from '../../src/utils/values'
import { Pacer } from '../core/pacer'
import { isoTime } from '../core/time'
import type { ResearchControls } from '../research'
import type { WorkspaceControls } from '../workspace'
import { Playback } from './playback'
import type { Script, ScriptContext, ScriptEvent, ScriptStep } from './script'
import { chooseScript, isCompactCommand } from './scripts'
import { pathIdOf, type ConversationState, type Run, type Session, type Submission } from './state'
import { answerTextOf, isUndelivered, pushSnapshot, reduceRun } from './views'

/**
 * `at` dates the turn, so that history can be made in the past, and `script` takes precedence over
 * both the prepared scripts and the choice by text.
 */
interface TurnOptions {
  at?: number
  script?: Script
  isRetry?: boolean
}

/** Starts runs, plays their scripts, and keeps the sessions in step with what the runs report. */
export class Agent {
  readonly pacer: Pacer
  /** Scripts that the next runs play in place of their own. */
  readonly nextScripts: Script[] = []
  readonly startListeners: ((userId: number, runId: string) => void)[] = []
  /**
   * Called with the finished record once the session is free again, but before the next queued
   * message starts.
   */
  readonly endListeners: ((userId: number, run: RunRecord) => void)[] = []
  /**
   * Holds a playback from `begin` until `finish`. Being keyed by session, a second run would
   * displace the first, so callers start one only when the session is idle.
   */
  private readonly live = new Map<Session, Playback>()
  /**
   * One symbol for each hold, so that several can overlap and the ends stay blocked until the last
   * is released.
   */
  private readonly endHolds = new Set<symbol>()

  constructor(
    private readonly state: ConversationState,
    private readonly research: ResearchControls,
    private readonly workspace: WorkspaceControls,
    paceMs: number,
  ) {
    this.pacer = new Pacer(paceMs, { isPending: () => this.playable().length > 0, beat: () => this.beat() })
  }

  startTurn(session: Session, submission: Submission, options: TurnOptions = {}): Run {
    const { at = Date.now(), isRetry = false } = options
    const { text, modelId } = submission
    const turnId = this.state.nextId('turn')
    const command = isCompactCommand(text) ? 'compact' : undefined
    const run = this.createRun(session, { root_turn_id: turnId, model_id: modelId, command }, at)
    const message = { ...this.userMessage(submission, run, at), delivery_mode: 'queue' as const, can_edit: true }
    // A prepared script is used up only if the options name none, because shift runs only when the
    // left side is missing.
    const script = options.script ?? this.nextScripts.shift() ?? chooseScript(text, isRetry)
    // Built before the turn is added, so `earlierTurns` does not count the turn that is starting.
    const context = { ...this.scriptContext(session, run, text, at), assetReferences: submission.assetReferences }
    // The turn must be in place before `begin`, which sends a snapshot, and before the run can
    // end, since the answer is stored in the turn that holds the run.
    session.turns.push({ id: turnId, messages: [message], run, feedback: [] })
    this.begin(session, run, typeof script === 'function' ? script(context) : script, at)
    return run
  }

  /** A run that belongs to no turn: a clone or a fork. */
  startOperation(session: Session, fields: RunRecord, ownScript: Script): Run {
    const at = Date.now()
    const run = this.createRun(session, { ...fields, session_operation: true }, at)
    // Operations draw from the same prepared scripts as turns, so a script meant for the next turn
    // is used up by a clone or fork that comes first.
    const script = this.nextScripts.shift() ?? ownScript
    const context = this.scriptContext(session, run, '', at)
    this.begin(session, run, typeof script === 'function' ? script(context) : script, at)
    return run
  }

  /** Starts a turn in an idle session; otherwise the message waits in the queue. */
  startOrQueue(session: Session, submission: Submission): Run | undefined {
    if (!session.activeRun) return this.startTurn(session, submission)
    session.queue.push({ id: this.state.nextId('queued'), status: 'pending', submission })
    pushSnapshot(session)
    return undefined
  }

  /** Hands a message to the turn that is being answered. */
  steer(session: Session, run: Run, submission: Submission): void {
    const message = this.userMessage(submission, run, Date.now())
    const turn = session.turns[session.turns.length - 1]
    // `event_seq` records how far the run had got, so the message can be placed between the events
    // before and after it.
    turn.messages.push({ ...message, delivery_mode: 'steer', event_seq: run.seq, can_edit: false })
    session.updatedAt = Date.now()
    pushSnapshot(session)
  }

  /**
   * Sends out a single message; the following ones go when that run has ended and `finish` calls
   * this again.
   */
  dispatchQueue(session: Session): void {
    const [next] = session.queue
    if (!next || session.activeRun || session.isQueuePaused) return
    next.status = 'dispatching'
    // Snapshots go out with the message marked as dispatching and, from `startTurn`, with the
    // message in its turn. It leaves the queue in between, so the second one does not show it
    // twice.
    pushSnapshot(session)
    session.queue.shift()
    this.startTurn(session, next.submission)
  }

  /** Sends an event on the session's live run, whatever its script says. */
  emit(session: Session, event: ScriptEvent): void {
    // Ignores the script's delays, a pending question and any hold on the end. Without a live run
    // there is nothing to send on, which is an error of the caller.
    const playback = this.live.get(session)
    if (!playback) throw new Error(`${session.id} has no live run`)
    this.send(playback, event, Date.now())
    this.pacer.update()
  }

  /** Plays a run as far as it goes without waiting, on a clock of its own. */
  playAtOnce(session: Session, startAt: number, beatMs: number): void {
    const playback = this.live.get(session)
    let at = startAt
    while (playback && !playback.run.hasEnded && !playback.isWaitingForAnswer) {
      const event = playback.take()
      // An event takes one beat plus its own delay: with beats of 1000 ms, an event with `beats` 2
      // is dated 3000 ms after the one before. Only the dates move; nothing waits.
      at += beatMs * (1 + (event.beats ?? 0))
      this.send(playback, event, at)
    }
    this.pacer.update()
  }

  /** Plays each live run until `isLast` says so or the run cannot go on. Tells whether `isLast` said so. */
  playUntil(isLast: (event: ScriptEvent, eventsPlayed: number) => boolean): boolean {
    // Each run is played to its own stopping point, and reaching it in one run does not stop the
    // others. The count passed to `isLast` comes from the sequence numbers, so stage events do not
    // raise it.
    let wasReached = false
    for (const playback of this.playable()) {
      const firstSeq = playback.run.seq
      while (this.canPlay(playback)) {
        const event = playback.take()
        this.send(playback, event, Date.now())
        if (isLast(event, playback.run.seq - firstSeq)) {
          wasReached = true
          break
        }
      }
    }
    this.pacer.update()
    return wasReached
  }

  /**
   * Lets runs play up to their end but not past it. Each call must be matched by a call of the
   * function it returns, which also wakes the pacer for runs that were waiting.
   */
  holdBeforeEnd(): () => void {
    const hold = Symbol('hold')
    this.endHolds.add(hold)
    return () => {
      this.endHolds.delete(hold)
      this.pacer.update()
    }
  }

  private canPlay(playback: Playback): boolean {
    if (playback.run.hasEnded || playback.isWaitingForAnswer) return false
    return this.endHolds.size === 0 || !playback.isAtEnd
  }

  private playable(): Playback[] {
    // The spread makes a copy, which the callers' loops need: a run that ends is removed from the
    // map, and a queued message may add a new playback for the same session while they go round.
    return [...this.live.values()].filter(playback => this.canPlay(playback))
  }

  private beat(): void {
    for (const playback of this.playable()) {
      // Counting from zero, an event with `beats` 2 lets two beats pass and is sent on the third.
      // With a pace of 0 the delays are ignored.
      const isDue = this.pacer.paceMs === 0 || playback.beatsWaited >= (playback.peek().beats ?? 0)
      if (isDue) this.send(playback, playback.take(), Date.now())
      else playback.beatsWaited += 1
    }
  }

  private createRun(session: Session, fields: RunRecord, at: number): Run {
    const id = this.state.nextId('run')
    // The caller's fields come first, so they cannot replace the id or the running status.
    const base = { ...fields, id, run_id: id, status: 'running', created_at: isoTime(at) }
    const run: Run = { id, userId: session.userId, base, log: [], seq: 0, hasEnded: false, listeners: new Set() }
    this.state.runs.set(id, run)
    return run
  }

  private scriptContext(session: Session, run: Run, text: string, at: number): ScriptContext {
    return {
      userId: session.userId,
      sessionId: session.id,
      runId: run.id,
      text,
      assetReferences: [],
      startedAt: at,
      earlierTurns: session.turns.length,
      day: isoTime(at).slice(0, 10),
      research: this.research,
      files: this.workspace.filesOf(session.userId),
      // A function, because questions arise while the script is playing. It finds the latest one
      // that belongs to this run.
      lastQuestion: () => session.userInputs.filter(request => request.run_id === run.id).pop(),
    }
  }

  private userMessage(submission: Submission, run: Run, at: number) {
    return {
      id: this.state.nextId('message'),
      role: 'user' as const,
      content: submission.text,
      run_id: run.id,
      created_at: isoTime(at),
      workspace_references: submission.workspaceReferences,
      asset_references: submission.assetReferences,
    }
  }

  /**
   * The playback and the active run are set before the listeners are told, so a listener can
   * already emit on the new run.
   */
  private begin(session: Session, run: Run, steps: Iterable<ScriptStep>, at: number): void {
    const playback = new Playback(session, run, steps)
    this.live.set(session, playback)
    session.activeRun = run
    session.updatedAt = at
    for (const listener of this.startListeners) listener(session.userId, run.id)
    this.send(playback, { type: 'stage', stage: { code: 'queued' } }, at)
    pushSnapshot(session)
    this.pacer.update()
  }

  private send(playback: Playback, scripted: ScriptEvent, at: number): void {
    const { run, session } = playback
    // `beats` is removed next because it is timing for the playback and no part of the event that
    // clients receive.
    const fields = playback.withIds(scripted)
    delete fields.beats

    // Stages are published without a sequence number, so they leave no gaps in the numbering of
    // the runtime events. A time given by the script replaces `at`.
    if (fields.type === 'stage') {
      const stage = { at: isoTime(at), ...(fields.stage as { code: string }) }
      return publish(run, 'stage', { type: 'stage', run_id: run.id, stage })
    }
    const isTerminal = isTerminalRunStatus(fields.type)
    // Open questions are closed before the number is raised, so their events precede the end:
    // after event 7, one open question is closed by event 8 and the run ends with event 9. The
    // nested `send` goes no deeper, because a closing event is not terminal.
    if (isTerminal) this.closeQuestions(playback, fields.type, at)
    run.seq += 1
    publish(run, 'runtime', { at: isoTime(at), run_id: run.id, ...fields, seq: run.seq } as RunEvent)

    if (isRecord(fields.user_input)) holdQuestion(session, fields.user_input as unknown as UserInputRequest)
    if (isTerminal) this.finish(playback, fields.type, at)
  }

  /** A question must not outlive its run, or it would block the session for good. */
  private closeQuestions(playback: Playback, runStatus: string, at: number): void {
    for (const request of playback.session.userInputs.filter(isUndelivered)) {
      const status = runStatus === 'cancelled' ? 'cancelled' : 'stale'
      // An unanswered question becomes cancelled or stale. One that was answered but not delivered
      // keeps its status and is marked as a failed delivery.
      const outcome = request.status === 'pending' ? { status } : { delivery_state: 'failed' }
      this.send(playback, { type: 'user_input_closed', user_input: { ...request, ...outcome } }, at)
    }
  }

  /**
   * The order matters: the run leaves `live` and the session is freed first, then the snapshot
   * goes out and the listeners hear of the end, and the queue comes last. Were it dispatched
   * earlier, the next run would begin before this one was reported. Both counters also rise for
   * failed and cancelled runs.
   */
  private finish({ session, run }: Playback, status: string, at: number): void {
    run.hasEnded = true
    this.live.delete(session)
    storeAnswer(session, run, at)
    session.activeRun = null
    session.completionSeq += 1
    session.contextRevision += 1
    session.updatedAt = at
    // What was queued may build on an answer that never came, so the user decides whether it still goes out.
    if (status !== 'completed' && session.queue.length > 0) session.isQueuePaused = true
    pushSnapshot(session)
    const record = reduceRun(run)
    for (const listener of this.endListeners) listener(session.userId, record)
    this.dispatchQueue(session)
  }
}

function publish(run: Run, name: 'runtime' | 'stage', event: RunEvent): void {
  // Logged before the listeners are called, so a listener that reads the log finds the event
  // there.
  run.log.push(event)
  for (const listener of run.listeners) listener(name, event)
}

/**
 * Questions for another session or another path are ignored. An update replaces the entry with the
 * same id and moves it to the end, where `lastQuestion` looks first.
 */
function holdQuestion(session: Session, request: UserInputRequest): void {
  if (request.session_id !== session.id || request.path_id !== pathIdOf(session)) return
  session.userInputs = [...session.userInputs.filter(held => held.id !== request.id), request]
  pushSnapshot(session)
}

function storeAnswer(session: Session, run: Run, at: number): void {
  const turn = session.turns.find(candidate => candidate.run === run)
  const record = reduceRun(run)
  // Operations have no turn, and a run that was stopped early may have no final message; in both
  // cases nothing is added.
  if (!turn || !record.final_message_id) return
  turn.messages.push({
    id: record.final_message_id,
    role: 'assistant',
    content: answerTextOf(record),
    run_id: run.id,
    created_at: isoTime(at),
  })
}
