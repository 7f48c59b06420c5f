/** The reads of the schedules, checked and filled in, so that the screen can count on texts and lists. */
import { GatewayApi } from '@/services/api/gatewayApi'
import { listIn, malformed, recordOf } from '@/services/api/listReply'
import type {
  OccurrenceDelivery,
  OccurrencePage,
  Schedule,
  ScheduleOccurrence,
  SchedulePayload,
  ScheduleRunResult,
} from '@/services/api/records/schedules'
import { filledText, isNonBlankText, recordsIn, textOf } from '@/utils/values'
import { DEFAULT_ZONE } from './zonedTime/wallClock'

const PREVIEW_COUNT = 3

const hasId = (record: { id?: unknown }) => record.id != null && record.id !== ''
const textsIn = (list: unknown) => (Array.isArray(list) ? list.filter(isNonBlankText) : [])

function readSchedule(record: Schedule): Schedule {
  return {
    ...record,
    id: String(record.id),
    title: textOf(record.title) ?? '',
    prompt: textOf(record.prompt) ?? '',
    kind: record.kind === 'date' || record.kind === 'interval' ? record.kind : 'cron',
    timezone: filledText(record.timezone) ?? DEFAULT_ZONE,
    cron: textOf(record.cron),
    providers: textsIn(record.providers),
  }
}

function readDelivery(record: OccurrenceDelivery): OccurrenceDelivery {
  return { ...record, execution_error: textOf(record.execution_error), error: textOf(record.error) }
}

function readOccurrence(record: ScheduleOccurrence): ScheduleOccurrence {
  return {
    ...record,
    id: String(record.id),
    schedule_id: String(record.schedule_id ?? ''),
    title: textOf(record.title),
    error: textOf(record.error),
    reason: textOf(record.reason),
    skip_reason: textOf(record.skip_reason),
    run: { status: textOf(record.run?.status), error: textOf(record.run?.error) },
    deliveries: recordsIn(record.deliveries).map(readDelivery),
  }
}

export async function fetchSchedules(): Promise<Schedule[]> {
  const reply = await GatewayApi.schedules.list()
  return listIn(reply, 'schedules').filter(hasId).map(readSchedule)
}

export async function fetchTargets() {
  return recordsIn(recordOf(await GatewayApi.schedules.targets()).channels)
}

export async function fetchOccurrences(scheduleId: string, cursor: string): Promise<OccurrencePage> {
  const reply = await GatewayApi.schedules.occurrences({ schedule_id: scheduleId, cursor })
  return { occurrences: listIn(reply, 'occurrences').filter(hasId).map(readOccurrence), next_cursor: reply.next_cursor }
}

export async function fetchPreviewTimes(payload: SchedulePayload): Promise<string[]> {
  return textsIn(recordOf(await GatewayApi.schedules.preview(payload)).times).slice(0, PREVIEW_COUNT)
}

/** Pauses or enables the task and answers what it has become. */
export async function sendToggle(task: Schedule): Promise<Schedule> {
  const reply = await GatewayApi.schedules.enable(task.id, !task.enabled, task.version)
  if (!hasId(recordOf(reply))) throw malformed()
  return readSchedule(reply)
}

export async function sendRun(taskId: string, requestId: string): Promise<ScheduleRunResult> {
  const { status, error, reason } = recordOf(await GatewayApi.schedules.run(taskId, requestId))
  return { status, error: textOf(error), reason: textOf(reason) }
}
