/** The reads of the schedules, checked and filled in, so that the screen can count on texts and lists. */
import { ApiError } from '@/services/api/apiError'
import { GatewayApi } from '@/services/api/gatewayApi'
import { listIn, malformed, recordOf } from '@/services/api/listReply'
import type {
  OccurrencePage,
  Schedule,
  ScheduleOccurrence,
  SchedulePayload,
  ScheduleRunResult,
} from '@/services/api/records/schedules'
import { each, figure, list, orElse, shaped, text } from '@/services/api/shape'
import { filledText, isNonBlankText, listOrEmpty, recordsIn, textOf } from '@/utils/values'
import { DEFAULT_ZONE } from './zonedTime/wallClock'

/**
 * An id of 0 counts; only null, undefined and the empty string do not.
 */
const hasId = (record: { id?: unknown }) => record.id != null && record.id !== ''
const textsIn = (list: unknown) => listOrEmpty(list).filter(isNonBlankText)

/**
 * Title and prompt fall back to an empty text; the times and the interval have no such fallback
 * and may be missing.
 */
const scheduleFields = shaped<Schedule>({
  ...each(orElse('', text), 'title prompt'),
  ...each(text, 'run_at next_run_at'),
  interval_seconds: figure,
})

const delivery = shaped({
  provider: orElse('', text),
  ...each(text, 'status execution_status execution_error error'),
  session_id: figure,
})

/**
 * Deliveries fall back to an empty list, so that a record holding nothing but an id can still be
 * shown.
 */
const occurrenceFields = shaped<ScheduleOccurrence>({
  ...each(text, 'title scheduled_at status run_status error reason skip_reason'),
  run: shaped(each(text, 'status error')),
  deliveries: orElse([], list(delivery)),
})

/**
 * The spread has to come first, because the lines after it override its fields. An id of 7 becomes
 * "7", a kind other than date or interval becomes cron, and a missing zone becomes DEFAULT_ZONE.
 * Callers must have checked the id before, or a missing one would turn into the text "undefined".
 */
function readSchedule(record: Schedule): Schedule {
  return {
    ...scheduleFields(record)!,
    id: String(record.id),
    kind: record.kind === 'date' || record.kind === 'interval' ? record.kind : 'cron',
    timezone: filledText(record.timezone) ?? DEFAULT_ZONE,
    cron: textOf(record.cron),
    providers: textsIn(record.providers),
  }
}

function readOccurrence(record: ScheduleOccurrence): ScheduleOccurrence {
  // A missing schedule_id becomes an empty text, not "undefined".
  return { ...occurrenceFields(record)!, id: String(record.id), schedule_id: String(record.schedule_id ?? '') }
}

export async function fetchSchedules(): Promise<Schedule[]> {
  const reply = await GatewayApi.schedules.list()
  // A record without an id is dropped by itself and the others stay; a reply of the wrong form
  // makes the whole read fail.
  return listIn(reply, 'schedules').filter(hasId).map(readSchedule)
}

export async function fetchTargets() {
  const targets = recordsIn(recordOf(await GatewayApi.schedules.targets()).channels)
  return targets.map(target => ({ ...target, reason: textOf(target.reason) }))
}

export async function fetchOccurrences(scheduleId: string, cursor: string): Promise<OccurrencePage> {
  const reply = await GatewayApi.schedules.occurrences({ schedule_id: scheduleId, cursor })
  // The cursor is handed on as it came; useOccurrences decides whether another page follows.
  return { occurrences: listIn(reply, 'occurrences').filter(hasId).map(readOccurrence), next_cursor: reply.next_cursor }
}

export async function fetchPreviewTimes(payload: SchedulePayload): Promise<string[]> {
  return textsIn(recordOf(await GatewayApi.schedules.preview(payload)).times)
}

/** Pauses or enables the task and answers what it has become. */
export async function sendToggle(task: Schedule): Promise<Schedule> {
  // The wish is the opposite of the state in the given task, sent with the version that was read,
  // so an outdated copy can be refused with a 409.
  const reply = await GatewayApi.schedules.enable(task.id, !task.enabled, task.version)
  // A reply with a good status may still hold no task, and readSchedule would give it an id all
  // the same.
  if (!hasId(recordOf(reply))) throw malformed()
  return readSchedule(reply)
}

/** A task that is gone already, deleted on another device or by a call whose reply was lost, counts as deleted. */
export async function sendRemoval(taskId: string): Promise<void> {
  try {
    await GatewayApi.schedules.remove(taskId)
  } catch (failure) {
    // After other failures the task may still exist, so the caller has to hear of them.
    if (!(failure instanceof ApiError && failure.status === 404)) throw failure
  }
}

export async function sendRun(taskId: string, requestId: string): Promise<ScheduleRunResult> {
  // A status of "failed" is returned like the others; the caller turns it into an error. An error
  // or reason that is no text comes out empty, which lets the caller use its own wording.
  const { status, error, reason } = recordOf(await GatewayApi.schedules.run(taskId, requestId))
  return { status, error: textOf(error), reason: textOf(reason) }
}
