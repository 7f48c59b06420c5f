/** One notification for each settled bill. */
import type { BillingEntry, BillingNotification } from '../src/services/api/records/billing'
import { limitOf } from './core/paging'
import { fieldsOf, textField } from './core/body'
import { pageAfter } from './core/newestFirst'
import { Refusal, type Routes } from './core/routes'

export type Notifications = ReturnType<typeof createNotifications>

/**
 * The kind is looked at first, then the purpose, then the category. An entry of kind
 * "factor_parameter_tuning" becomes "factor_tuning" whatever its category says, and a category
 * without a rule passes through as it is.
 */
function categoryOf({ kind, purpose, category }: BillingEntry): string | undefined {
  if (kind === 'factor_parameter_tuning') return 'factor_tuning'
  if (kind === 'strategy_parameter_tuning') return 'strategy_tuning'
  if (purpose === 'conversion_verify') return 'factor_conversion_verify'
  return category === 'factor_backtest' ? 'factor_analysis' : category
}

export function createNotifications({ routes }: { routes: Routes }) {
  /** Newest first. Ids are rising numbers, so the newest id serves as the watermark. */
  const lists = new Map<number, BillingNotification[]>()
  // One counter serves all users, so an id is never given twice, but one user's ids may have gaps.
  let lastNumber = 0

  const listOf = (userId: number) => lists.get(userId) ?? []
  const unread = (userId: number) => ({ unread_count: listOf(userId).filter(item => !item.read_at).length })
  // An item that is already read keeps its first time, so marking it again changes nothing.
  const markRead = (item: BillingNotification) => (item.read_at ??= new Date().toISOString())

  function notify(userId: number, bill: BillingEntry): void {
    // The names taken out here stay out of the notification. The amounts come back as
    // `amount_compute` and the time as `billing_created_at`.
    const { children, request_items, amount, settled_amount, created_at, ...use } = bill
    // A settled amount goes before the plain one. The last step turns null into undefined, which
    // JSON leaves out.
    const amount_compute = settled_amount ?? amount ?? undefined
    const id = String(++lastNumber)
    lists.set(userId, [
      { ...use, id, category: categoryOf(bill), amount_compute, billing_created_at: created_at },
      ...listOf(userId),
    ])
  }

  /** Leaves exactly the newest `count` unread, adding notifications where there are too few. */
  function setUnreadCount(userId: number, count: number): void {
    const created_at = new Date().toISOString()
    const minute = { category: 'sandbox', amount: '0.01', online_ms: 60_000, billed_minutes: 1, created_at }
    // Each call adds one item, so the loop ends at `count`.
    while (listOf(userId).length < count) notify(userId, minute)
    // The list is newest first, so the low indexes are the ones to leave unread.
    listOf(userId).forEach((item, index) => (index < count ? delete item.read_at : markRead(item)))
  }

  routes.add('GET', 'notifications/unread-count', ({ user }) => unread(user.id))

  routes.add('GET', 'notifications', ({ user, query }) => {
    const { page, next_cursor } = pageAfter(listOf(user.id), query.get('before'), limitOf(query, 10))
    // The watermark comes from the whole list, not from the page, so it is the same on every page.
    return { notifications: page, next_cursor, read_watermark: listOf(user.id)[0]?.id ?? null, ...unread(user.id) }
  })

  routes.add('POST', 'notifications/:id/read', ({ user, params }) => {
    // Only the user's own list is searched, so another user's id ends in the same 404 as an
    // unknown one.
    const item = listOf(user.id).find(candidate => candidate.id === params.id)
    if (!item) throw new Refusal(404, 'not_found', 'Not found')
    markRead(item)
    return unread(user.id)
  })

  routes.add('POST', 'notifications/read-all', ({ user, body }) => {
    const through = Number(textField(fieldsOf(body), 'through', /^\d+$/))
    // Ids are compared as numbers, because as texts "9" would come after "10". Items newer than
    // `through` stay unread.
    for (const item of listOf(user.id)) if (Number(item.id) <= through) markRead(item)
    return unread(user.id)
  })

  return { notify, setUnreadCount }
}
