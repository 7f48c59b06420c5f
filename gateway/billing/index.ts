/** Bills, and the activity that is counted from them. */
import type { ActivityMetric, BillingEntry } from '../../src/services/api/records/billing'
import type { Accounts } from '../accounts/accounts'
import type { ConversationControls } from '../conversation'
import { invalid } from '../core/body'
import { pageAfter } from '../core/newestFirst'
import { Refusal, type Routes } from '../core/routes'
import type { Notifications } from '../notifications'
import { activityOf, type RunFacts, type StoredBill } from './activity'
import { amountOf, dayOf, unitsOf } from './amounts'
import { conversationBill } from './conversationBill'
import { sampleBills } from './samples'

export type Billing = ReturnType<typeof createBilling>

interface BillingSetup {
  routes: Routes
  accounts: Accounts
  conversation: ConversationControls
  notifications: Notifications
  sampleData: boolean
}

const PAGE_SIZE = 10
const SAMPLE_USER_ID = 1001
const SAMPLE_NOTIFICATIONS = 12
const SAMPLE_UNREAD = 3

/**
 * Bills in other states, such as 'closing' or 'no_charge', trigger no notification.
 */
const isFinal = (bill: BillingEntry) => bill.state === 'settled' || bill.state === 'stopped'
/**
 * Removes the facts and returns a new object, so a later change to the stored bill's own fields
 * does not alter an entry already handed out.
 */
const sentForm = ({ facts, ...entry }: StoredBill): BillingEntry => entry

/**
 * Subscribes to the ends of conversation runs and registers the billing routes. Other services
 * write their bills through the returned `charge`.
 */
export function createBilling({ routes, accounts, conversation, notifications, sampleData }: BillingSetup) {
  /** Newest first. */
  const bills = new Map<number, StoredBill[]>()
  // One counter for all users, so a bill id is unique across the gateway.
  let lastNumber = 0

  // Hands out the stored list itself, creating it on first use, so that `store` can add to it in
  // place.
  function billsOf(userId: number): StoredBill[] {
    if (!bills.has(userId)) bills.set(userId, [])
    return bills.get(userId)!
  }

  // Only files the bill; the wallet and the notifications are left alone, which is what the sample
  // bills need. The returned object is the one in the list, and `amend` depends on that to change
  // it.
  function store(userId: number, bill: StoredBill): StoredBill {
    const stored = { ...bill, id: `bill-${++lastNumber}` }
    billsOf(userId).unshift(stored)
    return stored
  }

  /** Changes a bill: what is newly settled leaves the wallet, and the user is told of a bill that is final. */
  function amend(userId: number, bill: StoredBill, fields: BillingEntry): void {
    // Read before the fields are overwritten, because only the difference is taken from the
    // wallet: a bill that goes from 0.5 to 0.8 settled costs another 0.3.
    const paidBefore = unitsOf(bill.settled_amount)
    Object.assign(bill, fields)
    const account = accounts.byId(userId)
    const left = unitsOf(String(account.computingPower)) - (unitsOf(bill.settled_amount) - paidBefore)
    // The balance stops at 0 when a bill exceeds what is left.
    account.computingPower = Number(amountOf(Math.max(0, left)))
    if (isFinal(bill)) notifications.notify(userId, sentForm(bill))
  }

  /** Writes a bill, settled in full and dated now unless it says otherwise. Returns how to amend it while it is open. */
  function charge(userId: number, entry: BillingEntry, facts?: RunFacts) {
    const bill = store(userId, { created_at: new Date().toISOString(), facts })
    // An entry with a state of its own is applied as it is. Otherwise the entry is spread last, so
    // a settled amount that it names replaces the full amount.
    amend(userId, bill, entry.state ? entry : { state: 'settled', settled_amount: entry.amount, ...entry })
    return (fields: BillingEntry) => amend(userId, bill, fields)
  }

  conversation.onRunEnd((userId, run) => {
    const bill = conversationBill(run)
    if (bill) charge(userId, bill)
  })

  if (sampleData) {
    // The samples arrive oldest first and `store` puts each at the front, so the list ends up
    // newest first. The slice below therefore takes the latest twelve final bills.
    const stored = sampleBills(Date.now()).map(bill => store(SAMPLE_USER_ID, bill))
    for (const bill of stored.filter(isFinal).slice(-SAMPLE_NOTIFICATIONS))
      notifications.notify(SAMPLE_USER_ID, sentForm(bill))
    // Set after the notifications have been added, so that this is the number that stands.
    notifications.setUnreadCount(SAMPLE_USER_ID, SAMPLE_UNREAD)
  }

  routes.add('GET', 'billing/entries', ({ user, query }) => {
    const category = query.get('category') ?? 'all'
    // Both ends are inclusive and compared as text. A missing start becomes '', which sorts before
    // any day, and a missing end '9999', which sorts after.
    const [from, to] = [query.get('date_from') ?? '', query.get('date_to') ?? '9999']
    const matching = billsOf(user.id).filter(bill => {
      const day = dayOf(bill.created_at)
      return (category === 'all' || bill.category === category) && day >= from && day <= to
    })
    const { page, next_cursor } = pageAfter(matching, query.get('before'), PAGE_SIZE)
    // The list leaves out the request items and the children; the route for a single bill sends
    // them.
    return { entries: page.map(({ request_items, children, ...card }) => sentForm(card)), next_cursor }
  })

  routes.add('GET', 'billing/entries/:id', ({ user, params }) => {
    // Searches the caller's own bills only, so the id of another user's bill gives 404.
    const bill = billsOf(user.id).find(candidate => candidate.id === params.id)
    if (!bill) throw new Refusal(404, 'not_found', 'Not found')
    return sentForm(bill)
  })

  routes.add('GET', 'profile/activity/:metric', ({ user, params }) => {
    // Must come before the cast, since `activityOf` calls the counter of that name without
    // checking that it exists.
    if (!/^(compute|token|factor|strategy)$/.test(params.metric)) throw invalid('metric')
    return activityOf(params.metric as ActivityMetric, billsOf(user.id), Date.now())
  })

  return { charge }
}
