/** Checks the replies about one conversation once, so that neither the store nor a screen has to. */
import type {
  AnswerReply,
  BranchReply,
  ContextJob,
  SessionActivity,
  SessionContext,
  SessionRecord,
  SessionResourcesReply,
  SessionSnapshot,
  StartReply,
  TurnProcessPage,
  TurnsPage,
} from '../records/sessions'
import { each, figure, flag, list, needed, number, orElse, shaped, text } from '../shape'

/**
 * Asks only that the value is a record and says nothing about its members, so whoever uses them
 * must check them.
 */
const anyRecord = shaped({})

/** Cursors and revisions are only compared and sent back, so a number serves as well as a text. */
const token = figure

/**
 * Spread into messages and queued messages alike, so both carry references in the same form. A
 * workspace reference needs its `path`, an asset reference its `id`.
 */
const references = {
  workspace_references: list(shaped(each(text, 'kind path name'), 'path')),
  asset_references: list(shaped(each(text, 'kind id title'), 'id')),
}

/**
 * Serves the timeline and process of a run as well as the segments of a process page, so a change
 * here reaches all of them.
 */
const block = shaped({
  ...each(text, 'id kind content status started_at finished_at message_id stop_reason name execution_error'),
  ...each(number, 'seq duration_ms content_index'),
  ...each(anyRecord, 'detail task image'),
})

/**
 * No member is required, so a run without an id passes, whereas a `7` among the runs is dropped
 * for being no record. The lists have no fallback: one that was not sent stays missing and does
 * not turn into an empty one.
 */
const run = shaped({
  ...each(text, 'id run_id root_turn_id status logical_status model_id error error_code final_message_id command'),
  ...each(text, 'created_at active_segment_created_at finished_at request_id target_session_id'),
  ...each(number, 'duration_ms last_seq process_count'),
  ...each(flag, 'message_boundaries inherited_partial session_operation process_has_more'),
  ...each(anyRecord, 'usage reported_usage native_stats cost summary_usage'),
  ...each(list(block), 'timeline process'),
  process_cursor: token,
  stage: shaped(each(text, 'code at'), 'code'),
  context: shaped(each(number, 'tokens limit percent')),
  final_summary: shaped({ text: orElse('', text) }),
  warnings: list(shaped(each(text, 'id code'))),
  native_events: list(anyRecord),
  included_run_ids: list(text),
})

/**
 * Missing content becomes '', so `{ id: 'm' }` reads as `{ id: 'm', content: '' }`. `can_edit`
 * gets no fallback.
 */
const message = shaped({
  ...each(text, 'id role run_id created_at delivery_mode edit_unavailable_reason'),
  ...references,
  content: orElse('', text),
  event_seq: number,
  can_edit: flag,
})

/**
 * `{ id: 'a' }` gains empty `messages` and `runs`, so a screen can walk through both unasked.
 * `feedback` has no such fallback.
 */
const turn = shaped(
  {
    id: text,
    ordinal: number,
    messages: orElse([], list(message)),
    runs: orElse([], list(run)),
    feedback: list(shaped(each(text, 'run_id message_id rating'))),
  },
  'id',
)

/**
 * The question's own texts fall back to '', but an option must have its id.
 */
const question = shaped({
  ...each(orElse('', text), 'id header question'),
  options: orElse([], list(shaped({ id: text, label: orElse('', text), description: text }, 'id'))),
  multi_select: flag,
})

/**
 * Read both for the requests in a snapshot and for the one in the reply to an answer.
 */
const userInput = shaped(
  {
    ...each(text, 'id status delivery_state session_id path_id fingerprint run_id root_turn_id tool_call_id'),
    ...each(number, 'version requested_seq'),
    questions: orElse([], list(question)),
    answers: anyRecord,
    allow_skip: flag,
  },
  'id',
)

export const queuedMessageIn = shaped(
  { ...each(text, 'id status source error_code user_message error'), ...references, text: orElse('', text) },
  'id',
)

/**
 * Defined ahead of `readSessionContext`, which takes it as a value while the module loads. The
 * same holds for the other readers that are built from one another.
 */
export const readContextJob = shaped<ContextJob>(each(text, 'id status session_id'), 'id')

/**
 * Nothing is required, as a context may have no job and no notice.
 */
export const readSessionContext = shaped<SessionContext>({
  ...each(text, 'state reason'),
  revision: number,
  messages: list(shaped({ id: text, can_edit: flag, edit_unavailable_reason: text })),
  recovery_notice: shaped({ message: text }),
  job: readContextJob,
})

const readActivity = shaped<SessionActivity>({
  state: text,
  ...each(number, 'completion_seq read_completion_seq'),
})

/**
 * Shared by the snapshot, the reply to a start and the list of sessions. Title and time fall back
 * to '' and `pinned` to false, while `activity` may stay missing, which `readActivities` relies
 * on.
 */
export const sessionIn = shaped<SessionRecord>(
  {
    ...each(text, 'id active_run_id current_path_id'),
    path_revision: token,
    ...each(orElse('', text), 'title updated_at'),
    pinned: orElse(false, flag),
    activity: readActivity,
    native_context: readSessionContext,
  },
  'id',
)

/** Also for the snapshots that the session's channel pushes, which may leave out all but the session. */
export const snapshotIn = shaped<SessionSnapshot>(
  {
    session: sessionIn,
    active_run: run,
    user_inputs: shaped({ requests: orElse([], list(userInput)), blocked: flag }),
    queue: shaped({ messages: orElse([], list(queuedMessageIn)), paused: orElse(false, flag), active_run_id: text }),
    context: readSessionContext,
    revision: text,
  },
  'session',
)

/**
 * Members to be spread, not a reader: each page adds its own list and names it as required.
 */
const page = { has_more: flag, ...each(token, 'next_cursor path_revision') }
/**
 * Stands at the top level in the replies to a submission and an answer, but under `submission` in
 * the reply to a start.
 */
const submission = each(text, 'run_id target_session_id')

/**
 * Throws where `snapshotIn` alone would only give undefined.
 */
export const readSnapshot = needed(snapshotIn)

/**
 * `{ turns: 'none' }` throws, while a `null` inside the list costs only that entry.
 */
export const readTurnsPage = needed(shaped<TurnsPage>({ ...page, turns: list(turn) }, 'turns'))

export const readProcessPage = needed(
  shaped<TurnProcessPage>({ ...page, segments: list(shaped(each(list(block), 'process timeline'))) }, 'segments'),
)

/** Only an object reply confirms that the gateway has the message. Accepting any other would discard the draft. */
export const readSubmission = needed(shaped<BranchReply>(submission))

/**
 * Only the session is required. The submission may be missing, so a caller must look before it
 * uses the run id.
 */
export const readStart = needed(shaped<StartReply>({ session: sessionIn, submission: shaped(submission) }, 'session'))

/**
 * Any object passes, even one without a request, so the caller must check for that.
 */
export const readAnswer = needed(shaped<AnswerReply>({ ...submission, request: userInput }))

export const readResources = needed(
  shaped<SessionResourcesReply>({ ...each(list(anyRecord), 'resources tasks'), path_revision: token }),
)

/**
 * Without the activity there would be no new read state to store, so its absence fails.
 */
export const readReadMark = needed(shaped<{ activity: SessionActivity }>({ activity: readActivity }, 'activity'))
