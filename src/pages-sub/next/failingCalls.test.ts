// @vitest-environment jsdom
import { accountCalls } from '@test/support/sweep/calls/account'
import { chatCalls } from '@test/support/sweep/calls/chat'
import { scheduleCalls } from '@test/support/sweep/calls/schedules'
import { sessionCalls } from '@test/support/sweep/calls/sessions'
import { signInCalls } from '@test/support/sweep/calls/signIn'
import { uploadCalls } from '@test/support/sweep/calls/uploads'
import { libraryCalls, workbenchCalls } from '@test/support/sweep/calls/workbench'
import { useSweep } from '@test/support/sweep/sweep'
import { describe, vi } from 'vitest'

// The sweep presses again faster than any user who has read what went wrong.
vi.mock('@/components/gestures/doublePress', () => ({ createDoublePressFilter: () => () => false }))

// Here no time limit applies, which a busy machine could overrun.
await import('./index.vue')

// One file for all these tables: loading the whole page costs more than a table does.
describe.each([
  ['sign-in', signInCalls, false],
  ['sessions', sessionCalls, false],
  ['chat', chatCalls, false],
  ['uploads', uploadCalls, false],
  ['workbench', workbenchCalls, false],
  ['libraries', libraryCalls, true],
  ['schedules', scheduleCalls, true],
  ['account', accountCalls, true],
])('%s', (_, callsOf, sampleData) => {
  const { gateway, sweep } = useSweep({ sampleData })
  sweep(callsOf(gateway))
})
