/*
 * Groups the calls about activity, bills, notifications and the sandbox. Each sends its request
 * through the helpers of `calls`, and all but `activity` hand the reply to a reader. When a reader
 * throws, the promise of the call rejects.
 */
import { acknowledged } from '../listReply'
import { apiGet, apiSend, at, type Query } from './calls'
import { readActivityDetail, readBill, readBillPage, readNotificationPage, readUnread } from './profileReplies'
import { readSandboxStatus, readSavedIdleSeconds } from './sandboxReplies'

export const profile = {
  activity: () => apiGet('profile/activity'),
  activityDetail: (metric: string) => apiGet(at`profile/activity/${metric}`).then(readActivityDetail),
  bills: (query: Query = {}) => apiGet('billing/entries', query).then(readBillPage),
  bill: (id: string) => apiGet(at`billing/entries/${id}`).then(readBill),

  notifications: (query: Query = {}) => apiGet('notifications', query).then(readNotificationPage),
  unread: () => apiGet('notifications/unread-count').then(readUnread),
  // Both ways of marking share `readUnread` with `unread`, so the count in their replies has the
  // same form.
  readNotification: (id: string) => apiSend(at`notifications/${id}/read`).then(readUnread),
  readAllNotifications: (through: string | number) => apiSend('notifications/read-all', { through }).then(readUnread),

  sandbox: () => apiGet('sandbox').then(readSandboxStatus),
  prewarm: (body: { session_id?: string; model_id?: string } = {}) =>
    apiSend('sandbox/prewarm', body).then(acknowledged),
  // Resolves to the number that the reply carries, not to the argument.
  updateSandbox: (seconds: number) =>
    apiSend('user/config/sandbox', { idle_seconds: seconds }, 'PUT').then(readSavedIdleSeconds),
}
