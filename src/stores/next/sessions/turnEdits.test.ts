import { useNextRig } from '@test/support/nextStore'
import { expect, it } from 'vitest'

const { gateway, start } = useNextRig()

it('writes a context and a rating into the turns they are about, and into no other', async () => {
  const next = await start()
  await next.openSession(gateway.conversation.seedSession({ turns: ['黄金', '原油'] }))
  const [first, second] = next.turns
  const refusal = { id: second.messages[0].id, can_edit: false, edit_unavailable_reason: '已压缩' }
  const run_id = second.runs[0].id

  next.setSessionContext({ state: 'recovering', revision: 9, messages: [refusal] })
  next.setFeedback({ run_id, rating: 'up' })
  next.setFeedback({ run_id, rating: null })

  expect(next.session?.native_context).toMatchObject({ state: 'recovering', revision: 9 })
  expect(next.shownTurns[0]).toBe(first)
  expect(next.shownTurns[1].messages[0]).toMatchObject(refusal)
  expect(next.shownTurns[1].feedback).toEqual([{ run_id, rating: null }])
})
