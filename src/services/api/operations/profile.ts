import type { ActivityDetail, BillingEntry, BillPage, NotificationPage } from '../records/billing'
import { apiGet, apiSend, at, type Query } from './calls'

interface UnreadReply {
  unread_count: number
}

export const profile = {
  activity: () => apiGet('profile/activity'),
  activityDetail: (metric: string) => apiGet<ActivityDetail>(at`profile/activity/${metric}`),
  bills: (query: Query = {}) => apiGet<BillPage>('billing/entries', query),
  bill: (id: string) => apiGet<BillingEntry>(at`billing/entries/${id}`),

  notifications: (query: Query = {}) => apiGet<NotificationPage>('notifications', query),
  unread: () => apiGet<UnreadReply>('notifications/unread-count'),
  readNotification: (id: string) => apiSend<UnreadReply>(at`notifications/${id}/read`),
  readAllNotifications: (through: string | number) => apiSend<UnreadReply>('notifications/read-all', { through }),

  sandbox: () => apiGet('sandbox'),
  prewarm: (body: { session_id?: string; model_id?: string } = {}) => apiSend('sandbox/prewarm', body),
  updateSandbox: (seconds: number) => apiSend('user/config/sandbox', { idle_seconds: seconds }, 'PUT'),
}
