/*
 * Offers the calls for schedules, their runs and deliveries, and for the channels that carry the
 * results. Most calls that change a schedule end in `acknowledged`. The type arguments on the
 * others only state what is expected and check nothing at run time.
 */
import { acknowledged } from '../listReply'
import type { ChannelTarget, OccurrencePage, Schedule, SchedulePayload, ScheduleRunResult } from '../records/schedules'
import { apiDelete, apiGet, apiSend, at, type Query } from './calls'

export const schedules = {
  list: () => apiGet<{ schedules: Schedule[] }>('schedules'),
  get: (id: string) => apiGet(at`schedules/${id}`),
  create: (body: object) => apiSend('schedules', body).then(acknowledged),
  update: (id: string, body: object) => apiSend(at`schedules/${id}`, body, 'PUT').then(acknowledged),
  /** A null version is sent; an absent one is not. */
  enable: (id: string, enabled: boolean, expectedVersion?: number | null) =>
    apiSend<Schedule>(
      at`schedules/${id}`,
      expectedVersion === undefined ? { enabled } : { enabled, expected_version: expectedVersion },
      'PATCH',
    ),
  remove: (id: string) => apiDelete(at`schedules/${id}`).then(acknowledged),
  // `times` is optional in the type, so a caller must allow for a preview without it.
  preview: (body: SchedulePayload) => apiSend<{ times?: string[] }>('schedules/preview', body),
  run: (id: string, requestId: string) =>
    apiSend<ScheduleRunResult>(at`schedules/${id}/runs`, { request_id: requestId }),
  // The query is spread last, so its own `limit` replaces the 20, and so does an explicit `limit:
  // undefined`.
  occurrences: (query: Query = {}) => apiGet<OccurrencePage>('schedule-occurrences', { limit: 20, ...query }),
  targets: () => apiGet<{ channels?: ChannelTarget[] }>('channel-targets'),
  retryDelivery: (occurrenceId: string, provider: string) =>
    apiSend(at`schedule-occurrences/${occurrenceId}/deliveries/${provider}/retry`, {}).then(acknowledged),
}

/** The messaging channels through which a schedule can deliver its result. */
export const channels = {
  list: () => apiGet('channels'),
  // Takes the provider, whereas `loginStatus` and `verify` take the id of a login, so a login has
  // to be started before either can be used.
  login: (provider: string) => apiSend(at`channels/${provider}/login`, {}),
  loginStatus: (id: string) => apiGet(at`channels/logins/${id}`),
  verify: (id: string, code: string) => apiSend(at`channels/logins/${id}/verify`, { code }),
  remove: (provider: string) => apiDelete(at`channels/${provider}`),
}
