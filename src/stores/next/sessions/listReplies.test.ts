/*
 * Checks how the session list copes with replies of the wrong shape and how sparingly it writes
 * activity. A reply that is no list leaves the old rows in place and raises an error, while odd
 * records are repaired or dropped one by one.
 */
import { useNextRig } from '@test/support/nextStore'
import { expect, it } from 'vitest'
import { watchSyncEffect } from 'vue'

const { gateway, start } = useNextRig()

it.each([{}, { sessions: null }, '<html>', null])('keeps the list and says why when the reply is %j', async body => {
  gateway.conversation.seedSession()
  const next = await start()
  gateway.faults.answer('GET sessions', 200, body)
  await expect(next.refreshSessions()).rejects.toThrow('会话列表数据异常，请重试')
  expect(next.sessions).toHaveLength(1)
})

it('keeps the good records of a list, and what can be used of the odd ones', async () => {
  const next = await start()
  // The object in `updated_at` throws when turned into a string, so it must be replaced without
  // converting it. Records that are null or lack an id are dropped.
  const sessions = [{ id: 'a', title: 7, updated_at: { toString: 1 }, activity: 'x' }, null, { title: '无编号' }]
  gateway.faults.answer('GET sessions', 200, { sessions, pinned_sessions: 'none' })
  await next.refreshSessions()
  expect(next.sessions).toEqual([{ id: 'a', title: '', pinned: false, updated_at: '' }])
})

it('writes only the rows whose activity has changed', async () => {
  const busy = gateway.conversation.seedSession()
  gateway.conversation.seedSession()
  const next = await start()
  const written: string[] = []
  for (const session of next.sessions) watchSyncEffect(() => session.activity && written.push(session.id))
  // Each effect runs once when it is created and may note its row then. Those entries must not
  // count as writes.
  written.length = 0

  gateway.conversation.pause()
  gateway.conversation.sendFromElsewhere(busy, '原油')
  await next.refreshSessionActivities()
  expect(written).toEqual([busy])
})
