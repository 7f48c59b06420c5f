/*
 * Turns a script into a stream of single events that can be looked at before they are taken.
 * Nested steps are flattened lazily by a generator, `peek` holds one event ahead, `take` releases
 * it and `withIds` completes it. The laziness carries meaning: code behind a `yield` runs only at
 * the next pull, so a question step can announce itself, wait and then read its answer from the
 * session. The caller must therefore finish handling one event before pulling the next, and must
 * not peek while a question is pending.
 */
import { isTerminalRunStatus } from '../../src/services/api/records/runs'
import type { UserInputRequest } from '../../src/services/api/records/sessions'
import type { QuestionStep, ScriptEvent, ScriptStep } from './script'
import { pathIdOf, type Run, type Session } from './state'

const QUESTION_TOOL = 'request_user_input'

/** Reads one run's script event by event, and fills in the ids that scripts leave out. */
export class Playback {
  /** Beats that have passed since the last event. */
  beatsWaited = 0
  private readonly events: Generator<ScriptEvent, undefined>
  private upcoming: ScriptEvent | undefined
  private messageCount = 0
  private toolCount = 0
  private messageId: unknown
  private toolCallId: unknown

  constructor(
    readonly session: Session,
    readonly run: Run,
    steps: Iterable<ScriptStep>,
  ) {
    // Creating the generator runs none of the script. The first step is reached at the first
    // `peek`.
    this.events = this.flatten(steps)
  }

  /**
   * Looks at the questions held by the session, so it turns false once the pending request there
   * is replaced by an answered one.
   */
  get isWaitingForAnswer(): boolean {
    return this.session.userInputs.some(request => request.status === 'pending')
  }

  /**
   * Peeks, and so may run script code up to the next event. The ban on peeking during an open
   * question applies here too.
   */
  get isAtEnd(): boolean {
    return isTerminalRunStatus(this.peek().type)
  }

  /** Not to be called while an answer is awaited: what follows a question may depend on it. */
  peek(): ScriptEvent {
    // A pulled event is kept until `take`, so repeated peeks do not advance the script. A script
    // that runs out yields undefined and is treated as completed, which lets scripts omit their
    // ending.
    this.upcoming ??= this.events.next().value ?? { type: 'completed' }
    return this.upcoming
  }

  take(): ScriptEvent {
    const event = this.peek()
    this.upcoming = undefined
    this.beatsWaited = 0
    return event
  }

  /**
   * Call this once per event and in order, because it counts messages and tool calls. In run `r1`
   * the second message without an id becomes `r1-m2`. The counter also rises when the script names
   * its own id. The event is spread last, so its own fields win over the defaults.
   */
  withIds(event: ScriptEvent): ScriptEvent {
    if (event.type === 'assistant_message_start') {
      this.messageCount += 1
      this.messageId = event.message_id ?? `${this.run.id}-m${this.messageCount}`
    }
    if (event.type === 'tool_start') {
      this.toolCount += 1
      this.toolCallId = event.tool_call_id ?? `${this.run.id}-c${this.toolCount}`
    }
    return { ...this.defaultIds(event.type), ...event }
  }

  private defaultIds(type: string): Record<string, unknown> {
    if (type === 'started') return { root_turn_id: this.run.base.root_turn_id }
    if (type === 'completed') return { final_message_id: this.messageId }
    if (type.startsWith('assistant_message_') || type.endsWith('_delta')) return { message_id: this.messageId }
    // Must be tested before the general `tool_` case below, which would match as well and leave
    // out the operation id.
    if (type.startsWith('tool_operation_')) {
      return { tool_call_id: this.toolCallId, operation_id: `${this.toolCallId}-operation` }
    }
    return type.startsWith('tool_') ? { tool_call_id: this.toolCallId } : {}
  }

  private *flatten(steps: Iterable<ScriptStep>): Generator<ScriptEvent, undefined> {
    for (const step of steps) {
      // Arrays are tested first, since an array has no `type` and would otherwise be taken for a
      // question.
      if (Array.isArray(step)) yield* this.flatten(step)
      else if ('type' in step) yield step
      else yield* this.question(step)
    }
  }

  private *question({ ask: questions, allowSkip }: QuestionStep): Generator<ScriptEvent, undefined> {
    const { run, session } = this
    // Fixed before the first event goes out and reused to find the answer. With `run.seq` at 4 the
    // id ends in `-input-5`. `requested_seq` below is read after the generator resumes, so it can
    // be higher.
    const id = `${run.id}-input-${run.seq + 1}`
    const detail = { kind: 'user_input', request_id: id, questions }
    yield { type: 'tool_start', name: QUESTION_TOOL, detail: { ...detail, status: 'pending' } }

    // Built after the `tool_start` was yielded, because `toolCallId` is set when that event passes
    // through `withIds`. Any earlier, it would name the previous call.
    const request: UserInputRequest = {
      id,
      version: 1,
      status: 'pending',
      session_id: session.id,
      path_id: pathIdOf(session),
      fingerprint: `${id}-v1`,
      questions,
      allow_skip: allowSkip,
      run_id: run.id,
      root_turn_id: run.base.root_turn_id,
      tool_call_id: String(this.toolCallId),
      requested_seq: run.seq + 1,
    }
    yield { type: 'user_input_requested', user_input: request }

    // Runs once the script goes on after the answer. The request is looked up afresh because the
    // answer route creates a new object and leaves the one above pending.
    const answered = session.userInputs.find(held => held.id === id)
    yield { type: 'user_input_delivered', user_input: { ...answered, delivery_state: 'consumed' }, beats: 6 }
    yield {
      type: 'tool_end',
      name: QUESTION_TOOL,
      detail: { ...detail, status: 'answered', answers: answered?.answers },
      is_error: false,
    }
  }
}
