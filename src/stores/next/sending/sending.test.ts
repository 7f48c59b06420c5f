/*
 * Drives a real store through sending, queueing, steering, stopping, retrying and resending,
 * against a fake gateway that can pause its runs, hold replies, lose them or answer with an error.
 * The tests mostly start a send without awaiting it, change the store while the request is under
 * way, and then compare the store's state with what the gateway recorded. Message texts and
 * request counts on the gateway's side show whether a message arrived once, twice or not at all.
 * The rig is shared by the tests, and each one starts its own store from it.
 */
import { useNextRig, until } from '@test/support/nextStore'
import { describe, expect, it } from 'vitest'
import { formatReferenceLink } from '@/features/conversation/model/referenceLinks'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import type { NextStore } from '..'

const { gateway, start, restart, settle } = useNextRig()

const SEND = 'POST sessions/:id/messages'
const RESEND = 'POST sessions/:id/messages/:messageId/resend'
/**
 * Distinct names give distinct paths, so a test can tell the files that were sent from those
 * attached later.
 */
const aFile = (name = 'a') => ({ kind: 'file' as const, path: `notes/${name}.md` })
const anAsset = { kind: 'factor' as const, id: 'a'.repeat(24) }

/**
 * The session begins with one turn, 黄金, so a message sent in a test shows up at index 1 of the
 * turns and second in the gateway's list.
 */
async function openSession() {
  const sessionId = gateway.conversation.seedSession({ turns: ['黄金'] })
  const next = await start()
  await next.openSession(sessionId)
  return { next, sessionId }
}

function compose(next: NextStore, text: string): void {
  next.setDraft(text)
  next.workspaceReferences = [aFile()]
}

describe('sending', () => {
  it('starts a session with the first message and empties the composer', async () => {
    const next = await start()
    compose(next, '比较两只ETF')
    await next.send()
    await settle(next)

    expect(next).toMatchObject({ draft: '', workspaceReferences: [], pendingSubmission: null, busy: false })
    expect(next.sessions[0].id).toBe(next.session?.id)
    expect(next.turns[0].messages[0]).toMatchObject({ content: '比较两只ETF', workspace_references: [aFile()] })
    // The first message was typed under the key of the new conversation. Going back there shows
    // that its draft and files were cleared as well, not just those of the session that was
    // created.
    next.newSession()
    expect(next).toMatchObject({ draft: '', workspaceReferences: [], pendingSubmission: null })
  })

  // The link is part of the text, so cutting the sent words off a longer draft has to cut the link
  // too.
  const FIRST = `看${formatReferenceLink(anAsset)}`

  it.each([
    ['a new message', ['第二条'], '第二条', []],
    ['what follows the sent words, with its links', [`${FIRST}\n比较${FIRST}`], `比较${FIRST}`, [anAsset]],
    ['a new message that begins with the same words', ['', `${FIRST}的回测`], `${FIRST}的回测`, [anAsset]],
  ])(
    'keeps %s typed while a message is on its way, and sends nothing else meanwhile',
    async (_, typed, left, linked) => {
      const { next, sessionId } = await openSession()
      // The draft differs from the sent text by a leading space only. Both are trimmed before they
      // are compared, so this still counts as sending the draft.
      next.setDraft(` ${FIRST}`)
      next.setReferences({ workspace: [aFile()], assets: [anAsset] })
      const sending = next.send(FIRST)
      // Each entry replaces the draft in turn. In the second case the draft goes on from the sent
      // words, so they are cut off along with the line break. In the third it is emptied first, so
      // what follows is a message of its own and stays whole, although it begins with the same
      // words.
      typed.forEach(next.setDraft)
      // The second call returns without posting: the first has set `busy` before it reached its
      // first await.
      await Promise.all([sending, next.send()])
      expect(next).toMatchObject({ draft: left, workspaceReferences: [], assetReferences: linked })
      expect(gateway.conversation.messages(sessionId)).toEqual(['黄金', FIRST])
    },
  )

  it('takes the sent files along, linked or not, and keeps one that was attached meanwhile', async () => {
    const { next } = await openSession()
    // Only file a is linked in the text, b is merely attached. Both belong to the message and must
    // go with it.
    next.setDraft(`看${formatReferenceLink(aFile())}`)
    next.setReferences({ workspace: [aFile(), aFile('b')] })
    const sending = next.send()
    // File c is not in the submission, whose config was built when `send` was called, so clearing
    // the sent message must spare it.
    next.addReferences({ workspace: [aFile('c')] })
    await sending
    expect(next).toMatchObject({ draft: '', workspaceReferences: [aFile('c')] })
  })

  it('moves what is typed during the first message into its session', async () => {
    const next = await start()
    next.setDraft('第一条')
    const sending = next.send()
    compose(next, '第二条')
    await sending
    // An empty object here matches any session that is set, which shows that the store has moved
    // into the new one.
    expect(next).toMatchObject({ session: {}, draft: '第二条', workspaceReferences: [aFile()] })

    // The second text was moved, not copied: the composer of the new conversation is empty again.
    next.newSession()
    expect(next).toMatchObject({ draft: '', workspaceReferences: [] })
  })

  it('shows the message to a user who left and came back before it arrived', async () => {
    const { next, sessionId } = await openSession()
    gateway.conversation.pause()
    // The request is held before the gateway acts on it, so the turns loaded by the reopening
    // below cannot contain the message yet.
    const request = gateway.faults.holdBeforeActing(SEND)
    const sending = next.send('原油')
    await next.openSession(sessionId)
    request.release()
    await sending
    // The visit that sent the message is over, so `send` leaves the reload to the background and
    // does not wait for it. The turn has to be polled for.
    await until(() => next.turns[1]?.messages[0].content === '原油')
  })

  it('does not let its slow reload take later turns away', async () => {
    const { next, sessionId } = await openSession()
    // Holds the turns that the send asks for once its message has arrived. They stay on the way
    // while a later reload overtakes them.
    const page = gateway.faults.hold('GET sessions/:id/turns')
    gateway.conversation.pause()
    const sending = next.send('原油')
    await page.arrived
    gateway.conversation.sendFromElsewhere(sessionId, '白银')
    gateway.conversation.resume()
    await settle(next)
    // This reload starts later and installs all three turns. When the held page is released, its
    // lower order number makes the store drop it.
    await next.refreshAfterRun(sessionId, next.generation)

    page.release()
    await sending
    expect(next.turns.map(turn => turn.messages[0].content)).toEqual(['黄金', '原油', '白银'])
  })

  it('leaves the composer out of a message about given assets', async () => {
    const { next } = await openSession()
    compose(next, '分析一下')
    // A reply without a run id is enough to count as accepted; the store then has no run to
    // subscribe to.
    gateway.faults.answer(SEND, 200, {})
    // The text equals the draft on purpose. It is the given assets, not different words, that keep
    // the composer from being cleared.
    await next.send('分析一下', 'queue', [anAsset])
    expect(gateway.requests(SEND)[0].body).toMatchObject({ asset_references: [anAsset] })
    expect(gateway.requests(SEND)[0].body).not.toHaveProperty('workspace_references')
    expect(next).toMatchObject({ draft: '分析一下', workspaceReferences: [aFile()] })
  })

  it('clears the sent draft of a conversation that the user left before the reply', async () => {
    const { next, sessionId } = await openSession()
    compose(next, '比较两只ETF')
    const sending = next.send()
    next.newSession()
    // The same words now stand in another conversation. Clearing must go by the conversation the
    // message was sent from, not by the text alone.
    next.setDraft('比较两只ETF')
    await sending
    expect(next).toMatchObject({ session: null, draft: '比较两只ETF' })

    await next.openSession(sessionId)
    expect(next).toMatchObject({ draft: '', workspaceReferences: [], pendingSubmission: null })
  })

  // The last column is the error message. It is undefined for blanks, because a message without
  // text and references is dropped silently instead of being refused.
  it.each<[string, (next: NextStore) => unknown, string | undefined]>([
    ['blanks', next => next.setDraft('  '), undefined],
    ['no model', next => (next.config.model_id = ''), '请先选择模型'],
    [
      '21 references',
      next => (next.workspaceReferences = Array.from({ length: 21 }, (_, index) => aFile(`${index}`))),
      '单条消息最多引用20项资源',
    ],
  ])('neither records nor sends a message with %s', async (_, prepare, refusal) => {
    const next = await start()
    next.setDraft('你好')
    // Runs after the draft is set, so the first case replaces the greeting with blanks while the
    // other two keep it.
    prepare(next)
    expect(await next.send().catch((error: Error) => error.message)).toBe(refusal)
    expect(next.pendingSubmission).toBeNull()
    expect(gateway.requests('POST sessions/start')).toEqual([])
  })

  it('queues behind a run, steers it, and follows the queued message when its turn comes', async () => {
    const { next, sessionId } = await openSession()
    gateway.conversation.pause()
    await next.send('第一条')
    await next.send('第二条')
    await next.send('换个方向', 'steer')
    expect(next.running).toBe(true)
    // Only the second message waits in the queue. The steering one goes to the run that is under
    // way.
    await until(() => next.snapshot?.queue?.messages[0]?.text === '第二条')

    gateway.conversation.resume()
    await settle(next)
    // The steering message comes before the one that was queued earlier, since the queue has to
    // wait for the run to end.
    expect(gateway.conversation.messages(sessionId)).toEqual(['黄金', '第一条', '换个方向', '第二条'])
    // Four messages make three turns, as the steering one joins the turn of the run it was sent
    // to.
    await until(() => next.turns.length === 3)
  })

  it('stops the run', async () => {
    const { next } = await openSession()
    gateway.conversation.pause()
    await next.send('第一条')
    await next.stop()
    await settle(next)
    expect(next.shownTurns[1].runs[0].status).toBe('cancelled')
    expect(next.running).toBe(false)
  })
})

describe('an unconfirmed message', () => {
  // A first try counts as failed only when the status clearly says that the message was refused.
  // After a 408 or a 503 it may have been taken all the same.
  it.each([
    [400, 'failed'],
    [409, 'failed'],
    [429, 'failed'],
    [408, 'uncertain'],
    [503, 'uncertain'],
  ])('is, after a %i, %s', async (code, status) => {
    const { next } = await openSession()
    gateway.faults.answer(SEND, code, { message: '没有成功' })
    const error = await next.send('比较两只ETF').catch((failure: Error) => failure.message)
    expect(next.recoverableSubmission).toMatchObject({ status, error })
    expect(next.busy).toBe(false)
  })

  // The first try may have arrived, so the retry needs a stronger refusal to settle the matter. A
  // 429, which fails a first try, only turns this retry away and leaves the first one open.
  it.each([
    [409, 'failed'],
    [429, 'uncertain'],
    [401, 'uncertain'],
  ])('whose reply was lost is, after a %i to its retry, %s', async (code, status) => {
    const { next } = await openSession()
    gateway.faults.loseReply(SEND)
    await expect(next.send('比较两只ETF')).rejects.toThrow()
    gateway.faults.answer(SEND, code)
    await expect(next.retrySubmission()).rejects.toThrow()
    expect(next.recoverableSubmission?.status).toBe(status)
  })

  it.each(['retried', 'sent again'])('arrives once when its reply was lost and it is %s', async way => {
    const { next, sessionId } = await openSession()
    compose(next, '比较两只ETF')
    gateway.faults.loseReply(SEND)
    await expect(next.send()).rejects.toThrow()
    expect(next).toMatchObject({ recoverableSubmission: { status: 'uncertain' }, draft: '比较两只ETF' })

    // Sending again builds the same text, mode and config from the untouched composer, so it
    // reuses the request id just as the retry does. That is why the gateway records a single
    // message.
    await (way === 'retried' ? next.retrySubmission() : next.send())
    await settle(next)
    expect(gateway.conversation.messages(sessionId)).toEqual(['黄金', '比较两只ETF'])
    expect(next).toMatchObject({ pendingSubmission: null, draft: '', workspaceReferences: [], running: false })
  })

  it('arrives once when the app was killed in mid-request', async () => {
    const killed = await start()
    compose(killed, '比较两只ETF')
    const reply = gateway.faults.hold('POST sessions/start')
    const sending = killed.send().catch(() => undefined)
    // From here on the gateway has the request, while the killed store never learns of it in time.
    await reply.arrived
    // The draft has grown beyond the sent words. After the retry only the rest is left: 比较两只ETF is
    // cut off and ，再画图 remains.
    killed.setDraft('比较两只ETF，再画图')
    killed.persistWorkspace()

    const next = await restart()
    reply.release()
    await sending
    expect(next.recoverableSubmission?.status).toBe('uncertain')
    await next.retrySubmission()
    await settle(next)
    // The retry after the restart carries the stored request id, so the gateway acts once for the
    // two requests.
    expect(gateway.conversation.effects()).toHaveLength(1)
    expect(next).toMatchObject({ draft: '，再画图', workspaceReferences: [], turns: [{}] })
  })

  it('does not overwrite what was typed in the session that it has started after all', async () => {
    const next = await start()
    gateway.faults.loseReply('POST sessions/start')
    await expect(next.send('比较两只ETF')).rejects.toThrow()
    next.setDraft('另一件事')
    // The gateway did create the session and only the reply was lost, so it can be opened from the
    // list before the retry.
    await next.openSession(gateway.conversation.sessions()[0].id)
    next.setDraft('追问')
    next.newSession()

    await next.retrySubmission()
    // The retry confirms the start and moves into the session, where 追问 was already typed. That
    // draft wins, and 另一件事 stays with the new conversation instead of being carried over.
    expect(next).toMatchObject({ session: {}, draft: '追问', drafts: { new: '另一件事' } })
  })

  it('holds back any other message until it is dismissed', async () => {
    const { next, sessionId } = await openSession()
    // The message never reaches the gateway, yet the store cannot know that and keeps it as
    // unconfirmed.
    gateway.faults.refuseConnection(SEND)
    await expect(next.send('第一条')).rejects.toThrow()
    await expect(next.send('第二条')).rejects.toThrow('上一条发送尚未确认，请先重试或关闭待确认发送。')

    next.dismissSubmission()
    await next.send('第二条')
    // The dismissed message is missing here, so dismissing gives it up and does not send it later.
    expect(gateway.conversation.messages(sessionId)).toEqual(['黄金', '第二条'])
  })

  it('cannot steer once its run is over', async () => {
    const { next } = await openSession()
    gateway.conversation.pause()
    await next.send('第一条')
    gateway.faults.answer(SEND, 500)
    await expect(next.send('换个方向', 'steer')).rejects.toThrow()

    gateway.conversation.resume()
    await settle(next)
    // A steering message is bound to the run it was meant for. Once that run is no longer the
    // current one, the retry is refused before anything is posted.
    await expect(next.retrySubmission()).rejects.toThrow('原目标运行已结束或已切换')
  })

  it('counts as sent when only the reload fails', async () => {
    const { next } = await openSession()
    // The turns keep failing, so no later attempt can hide the error. `send` must still resolve.
    gateway.faults.answer('GET sessions/:id/turns', 500, {}, { times: Infinity })
    await next.send('第一条')
    expect(next.pendingSubmission).toBeNull()
  })

  it('leaves no trace for the next user', async () => {
    const next = await start()
    const reply = gateway.faults.hold('POST sessions/start')
    const sending = next.send('比较两只ETF')
    await reply.arrived
    // The reply comes after the state was cleared. Nothing from it may be written, and `busy` must
    // already be off, as the old send no longer resets it.
    next.clearUserState()
    reply.release()
    await sending
    expect(next).toMatchObject({ session: null, sessions: [], pendingSubmission: null, busy: false })
  })
})

describe('editing and retrying a past message', () => {
  it.each([
    ['resend', '白银', false],
    ['retry', '黄金', true],
  ])('shows the new path after a %s', async (kind, text, isRetry) => {
    const { next } = await openSession()
    const oldRunId = next.turns[0].runs[0].id
    await next.resendMessage(next.turns[0].messages[0], text, isRetry)
    await settle(next)

    expect(gateway.conversation.effects()).toMatchObject([{ kind, text }])
    expect(next.shownTurns.map(turn => turn.messages[0].content)).toEqual([text])
    // A retry keeps the text, so only the new run id proves that the message went out again.
    expect(next.shownTurns[0].runs[0].id).not.toBe(oldRunId)
    expect(next.pendingResend).toBeNull()
  })

  it.each([
    ['its reply was lost', () => gateway.faults.loseReply(RESEND)],
    ['the reload failed', () => gateway.faults.answer('GET sessions/:id/turns', 500)],
  ])('pays for one run when it is repeated because %s', async (_, disturb) => {
    const { next } = await openSession()
    const [message] = next.turns[0].messages
    // With realtime suspended, the repeated call itself has to bring the new path to the screen.
    realtimeClient.suspend()
    disturb()
    await expect(next.resendMessage(message, '白银')).rejects.toThrow()

    await next.resendMessage(message, '白银')
    // The repeat is recognised as the same edit, so the gateway has started one run, not two.
    expect(gateway.conversation.effects()).toHaveLength(1)
    expect(next.turns[0].messages[0].content).toBe('白银')
  })

  it('does not take another edit for the one whose reply was lost', async () => {
    const { next } = await openSession()
    const [message] = next.turns[0].messages
    realtimeClient.suspend()
    gateway.faults.loseReply(RESEND)
    await expect(next.resendMessage(message, '白银')).rejects.toThrow()
    // Only the same text counts as a repeat. A different one must not be reported as done on the
    // strength of the earlier edit.
    await expect(next.resendMessage(message, '原油')).rejects.toThrow('不在当前对话中')
  })

  it('goes out with the model that was chosen after a refusal', async () => {
    const { next } = await openSession()
    const [message] = next.turns[0].messages
    gateway.faults.answer(RESEND, 402)
    await expect(next.resendMessage(message, '白银')).rejects.toThrow()
    next.setConfig({ model_id: 'glm-test' })
    await next.resendMessage(message, '白银')
    // The first body is matched loosely; what counts is that the second carries the newly chosen
    // model and not the refused request's config.
    expect(gateway.requests(RESEND).map(({ body }) => body)).toMatchObject([{}, { model_id: 'glm-test' }])
  })
})
