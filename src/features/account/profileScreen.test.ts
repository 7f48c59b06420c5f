// @vitest-environment jsdom
import { until } from '@test/support/nextStore'
import { comeBack } from '@test/support/pageHooks'
import { useSectionRig } from '@test/support/section'
import { expect, it, onTestFinished } from 'vitest'
import { reactive } from 'vue'
import { registerDialogHost, resolveDialog, useDialogState } from '@/components/dialog/dialogs'
import { summarizeBillingEntry } from './amounts/billSummary'
import { createProfileScreen } from './useProfileScreen'

const { gateway, open } = useSectionRig()
const ACTIVITY = 'GET profile/activity/:metric'
const BILLS = 'GET billing/entries'

/**
 * Waits for both the bills and the activity, so the request counts in the tests start from a
 * settled screen.
 */
async function openScreen() {
  const props = reactive({ active: true })
  const { screen, auth } = await open('profile', () => createProfileScreen(props))
  await until(() => screen.bills.entries.length > 0 && !screen.activity.isLoading)
  return { ...screen, props, auth }
}

it('reads each metric once, keeps the last through a failure, and refreshes only the current one on return', async () => {
  const { activity, props } = await openScreen()
  gateway.faults.answer(ACTIVITY, 500, { message: '统计不可用' })
  await activity.select('token')
  // The failed choice leaves "compute" selected with its 365 days, and only the error is new.
  expect([activity.metric, activity.error, activity.detail.days.length]).toEqual(['compute', '统计不可用', 365])

  // The first "token" asks again because its earlier read failed; the other two choices use what
  // was already read. That makes three requests with the opening one. The return adds the fourth,
  // for "token" alone, and choosing "compute" afterwards adds none.
  for (const metric of ['token', 'compute', 'token'] as const) await activity.select(metric)
  props.active = false
  props.active = true
  await until(() => gateway.requests(ACTIVITY).length === 4)
  await activity.select('compute')
  expect(gateway.requests(ACTIVITY).map(call => call.path.split('/').pop())).toEqual([
    'compute',
    'token',
    'token',
    'token',
  ])
})

it('never mixes the bills of two filters', async () => {
  const { bills } = await openScreen()
  expect(gateway.requests(BILLS)[0].query).toEqual({ category: 'all' })
  // Two failures are needed: one for the reload with the same filter, which keeps its 10 rows and
  // cursor, and one for the narrowing, which empties the list.
  gateway.faults.answer(BILLS, 500, { message: '账单不可用' }, { times: 2 })
  await bills.reload()
  expect([bills.entries.length, bills.nextCursor !== '']).toEqual([10, true])

  const narrowing = bills.narrow({ category: 'sandbox' })
  // Checked before the reply is awaited: the old cursor has to go as soon as the filter changes.
  expect(bills.nextCursor).toBe('')
  await narrowing
  expect([bills.entries, bills.error]).toEqual([[], '账单不可用'])

  await bills.reload()
  await bills.loadMore()
  // The reload brings the first 10 sandbox bills and loadMore appends 10 more.
  expect(bills.entries.map(entry => entry.category)).toEqual(Array(20).fill('sandbox'))

  const late = gateway.faults.hold(BILLS)
  const overtaken = bills.narrow({ category: 'conversation' })
  await late.arrived
  await bills.narrow({ category: 'sandbox' })
  // The older reply is let go after the newer one has filled the list. It must be dropped, so the
  // 10 sandbox rows stay.
  late.release()
  await overtaken
  expect(bills.entries.map(entry => entry.category)).toEqual(Array(10).fill('sandbox'))
})

it('takes the time of a bill as a text and as a number', async () => {
  const { bills } = await openScreen()
  // One instant in two forms, ISO text and milliseconds. Both must be shown eight hours ahead of
  // UTC, so 01:30 reads 09:30.
  const instants = ['2025-05-14T01:30:00Z', Date.parse('2025-05-14T01:30:00Z')]
  gateway.faults.answer(BILLS, 200, { entries: instants.map((created_at, id) => ({ id: `${id}`, created_at })) })
  await bills.reload()
  const times = bills.entries.map(entry => summarizeBillingEntry(entry).time)
  expect(times).toEqual(['2025-05-14 09:30:00', '2025-05-14 09:30:00'])
})

it('opens no bill after the user has left', async () => {
  const { bills, openBill, props } = await openScreen()
  const opening = openBill.open(bills.entries[0].id!)
  // The user leaves while the bill is still being read, so the reply must not open it and the
  // reading flag must not stay raised.
  props.active = false
  await opening
  expect([openBill.entry, openBill.isReading]).toEqual([null, false])
})

it('takes back the question of the sign-out with the section, but not for a look at another window', async () => {
  // The function that registerDialogHost returns runs when the test ends, so the host does not
  // carry over into other tests.
  onTestFinished(registerDialogHost())
  const { signOut, props, auth } = await openScreen()
  const asking = signOut.confirmLogout()
  // Leaving the section withdraws the question. The pending call then ends as if declined, and the
  // session remains.
  props.active = false
  expect(useDialogState().value.visible).toBe(false)
  await asking
  expect(auth.session).not.toBeNull()

  props.active = true
  const askingAgain = signOut.confirmLogout()
  await comeBack()
  // The question must have outlived the look at another window, or this answer would reach nothing
  // and the session would stay.
  resolveDialog(true)
  await askingAgain
  expect(auth.session).toBeNull()
})
