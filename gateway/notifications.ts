import type { Routes } from './core/routes'

/** The unread count that the account footer shows. */
export function createNotifications({ routes, sampleData }: { routes: Routes; sampleData: boolean }) {
  const unreadCounts = new Map<number, number>(sampleData ? [[1001, 3]] : [])

  routes.add('GET', 'notifications/unread-count', ({ user }) => ({ unread_count: unreadCounts.get(user.id) ?? 0 }))

  return { setUnreadCount: (userId: number, count: number) => void unreadCounts.set(userId, count) }
}
