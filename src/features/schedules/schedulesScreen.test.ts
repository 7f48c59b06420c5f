// @vitest-environment jsdom
import { lendCredential, sessionFor } from '@test/support/gateway'
import { until } from '@test/support/nextStore'
import { useSectionRig } from '@test/support/section'
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { nextTick } from 'vue'
import { registerDialogHost, resolveDialog } from '@/components/dialog/dialogs'
import { createSchedulesScreen } from './useSchedulesScreen'

/**
 * The gateway plays the server for these tests: it keeps the tasks, records the requests, and can
 * be told to delay, lose or replace a reply.
 */
const { gateway, open } = useSectionRig()
const RUN = 'POST schedules/:id/runs'

/**
 * Collects one body field from the recorded requests of a route, in the order of sending, so that
 * the ids of repeated requests can be compared.
 */
const sent = (match: string, field: string) =>
  gateway.requests(match).map(request => (request.body as Record<string, unknown>)[field])

async function openScreen() {
  const { screen, next, auth } = await open('schedules', createSchedulesScreen)
  // Tests reach into list.tasks right away, so the first load must be over. It brings four tasks,
  // which is why one creation makes five and one deletion leaves three.
  await until(() => screen.list.tasks.length > 0)
  return { ...screen, next, auth }
}

async function openNewTask() {
  const screen = await openScreen()
  screen.startCreating()
  screen.editor.change({ title: '锂电日报', prompt: '汇总新闻' })
  return screen
}

// Without this, a test that moves the date would leave the later ones in 2030.
afterEach(() => void vi.useRealTimers())

describe('saving', () => {
  it('repeats the request id for the same payload only', async () => {
    const { editor, changes } = await openNewTask()
    // One refusal for each of the three saves below, so the form stays open and can be sent again.
    gateway.faults.answer('POST schedules', 503, { message: '请稍后再试' }, { times: 3 })
    await editor.save()
    expect([editor.isOpen, changes.error]).toEqual([true, '请稍后再试'])

    // The added space does not count as a change of the payload, so the second save must repeat
    // the first id. The new time in the third save does count and needs a new id.
    editor.change({ title: '锂电日报 ' })
    await editor.save()
    editor.change({ dailyTime: '09:00' })
    await editor.save()

    const [first, second, third] = sent('POST schedules', 'client_request_id')
    expect(first).toMatch(/^mobile-schedule-\d+-[0-9a-z]{7}$/)
    expect([second === first, third === first]).toEqual([true, false])
  })

  it('counts as saved when the start passes meanwhile and the list cannot be read', async () => {
    const { editor, changes } = await openNewTask()
    editor.change({ kind: 'date', runDate: '2030-01-01' })
    const reply = gateway.faults.hold('POST schedules')
    gateway.faults.answer('GET schedules', 500, { message: '列表不可用' })
    const saving = editor.save()
    await reply.arrived
    // The start of 2030-01-01 lay ahead when the save was sent and is past when the reply arrives.
    // Only Date is faked, so real timers go on running.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2030-01-02') })
    reply.release()
    await saving

    // The stored task decides the outcome: the form closes with its notice, and the failed list
    // read stands beside it as an error.
    expect([editor.isOpen, changes.notice, changes.error]).toEqual([false, '任务已保存', '列表不可用'])
  })

  it('keeps what was typed while the task was being sent', async () => {
    const { editor, changes, list } = await openNewTask()
    for (const prompt of ['汇总新闻和公告', '汇总新闻、公告和研报']) {
      const saving = editor.save()
      // The save is not awaited yet, so this change lands between sending and reply.
      editor.change({ prompt })
      await saving
      expect([editor.isOpen, editor.form.prompt]).toEqual([true, prompt])
      expect(changes.notice).toBe('此前设置已保存，当前新修改尚未保存')
    }

    await editor.save()
    // Three saves, but five tasks and not seven: the later two went to the task that the first one
    // had made.
    expect([changes.notice, list.tasks.length]).toEqual(['任务已保存', 5])
  })

  it('keeps what was typed when the same user signs in again in another browser tab', async () => {
    const { editor, auth } = await openNewTask()
    // A new session of the same user is no change of account, so the form must survive it.
    auth.session = sessionFor(gateway)
    await nextTick()
    expect([editor.isOpen, editor.form.title]).toEqual([true, '锂电日报'])
  })

  it('counts as saved when the user leaves during the save', async () => {
    const { editor, changes, list, next } = await openNewTask()
    const reply = gateway.faults.hold('POST schedules')
    const saving = editor.save()
    // Leaving counts as "during the save" only once the request has reached the gateway.
    await reply.arrived
    next.showPage('chat')
    reply.release()
    await saving

    next.showPage('schedules')
    await until(() => list.tasks.length === 5)
    expect([editor.isOpen, changes.notice]).toEqual([false, '任务已保存'])
  })

  it('makes one task in spite of a lost reply and a cancelled dialog, and a second one once the first is listed', async () => {
    const { editor, list, startCreating } = await openNewTask()
    const { form } = editor
    async function createAgain() {
      startCreating()
      editor.change(form)
      await editor.save()
    }

    // The gateway stores the task, but the screen sees a failure and cannot tell whether it was
    // created.
    gateway.faults.loseReply('POST schedules')
    await editor.save()
    // This read would have shown the stored task. As it fails, the outcome stays open, and the
    // same content must go out under the same id.
    gateway.faults.answer('GET schedules', 503)
    editor.close()
    await until(() => !list.isLoading)
    gateway.faults.loseReply('POST schedules')
    await createAgain()
    // Two sends have arrived, yet there is only one task more than the four at the start.
    expect(gateway.schedules.tasks()).toHaveLength(5)

    editor.close()
    // Now the list shows the first task, so sending the same content again means a second one, the
    // sixth.
    await until(() => list.tasks.length === 5)
    await createAgain()
    expect(list.tasks).toHaveLength(6)
  })

  it('saves an edit again after a lost reply, or over the change of another device once the user knows of it', async () => {
    const { editor, changes, list } = await openScreen()
    editor.open(list.tasks[0])
    editor.change({ title: '盘前简报' })
    // The edit is stored although its reply is lost. The second save therefore meets the user's
    // own change and must end as saved, not as a conflict.
    gateway.faults.loseReply('PUT schedules/:id')
    await editor.save()
    await editor.save()
    expect([editor.isOpen, changes.notice]).toEqual([false, '任务已保存'])

    editor.open(list.tasks[0])
    editor.change({ title: '午间简报' })
    // Changes the stored task behind the screen's back, so the version that the editor holds is
    // outdated. The first save only warns; the next one overwrites.
    Object.assign(gateway.schedules.tasks()[0], { prompt: '改过的内容', version: 9 })
    await editor.save()
    expect([editor.isOpen, changes.error]).toEqual([true, '任务已有其他改动，再次保存将以这里的内容为准'])
    await editor.save()
    expect([changes.notice, list.tasks[0].title]).toEqual(['任务已保存', '午间简报'])
  })

  it('opens no form for a one-off task in an unknown zone', async () => {
    const { editor, changes, list } = await openScreen()
    editor.open({ ...list.tasks[3], timezone: 'Mars/Base' })
    expect([editor.isOpen, changes.error]).toEqual([false, '不支持的时区：Mars/Base'])
  })
})

it('reads the tasks again when the same user gets another access token during the reading', async () => {
  const { list, changes, auth } = await openScreen()
  const reply = gateway.faults.hold('GET schedules')
  const reading = list.load()
  // The token changes while the read is held, so its reply belongs to the old session. A second
  // read has to finish the loading without an error.
  await reply.arrived
  lendCredential(gateway)
  auth.session = sessionFor(gateway)
  reply.release()
  await reading
  await until(() => !list.isLoading)
  expect(changes.error).toBe('')
})

it('drops a preview that was asked for another form', async () => {
  const { editor } = await openNewTask()
  const previewing = editor.preview()
  // The preview is still under way here. Its times belong to the old daily time, so they must not
  // appear, and the busy flag must not stay on.
  editor.change({ dailyTime: '09:00' })
  await previewing
  expect([editor.isPreviewing, editor.previewTimes]).toEqual([false, []])
})

// The flag tells whether the outcome stays open. After 200 or 409 it is settled, startRun drops
// the id, and the next press makes a new one. After 408, 429 or 502 the run may have started, so
// the id is kept and sent again.
it.each([
  [200, false],
  [409, false],
  [408, true],
  [429, true],
  [502, true],
])('after a run answered with %i the next one repeats its id: %s', async (status, isRepeated) => {
  const { actions, list } = await openScreen()
  gateway.faults.answer(RUN, status, {})
  await actions.runNow(list.tasks[0])
  await actions.runNow(list.tasks[0])
  const [first, second] = sent(RUN, 'request_id')
  expect(first === second).toBe(isRepeated)
})

it('starts another run when the reply to the first one came while the user was away', async () => {
  const { actions, list, next } = await openScreen()
  const reply = gateway.faults.hold(RUN)
  const running = actions.runNow(list.tasks[0])
  await reply.arrived
  next.showPage('chat')
  // startRun settles the id when the reply arrives, whether or not the page is shown, so the next
  // press is a run of its own.
  reply.release()
  await running

  next.showPage('schedules')
  await actions.runNow(list.tasks[0])
  expect(new Set(sent(RUN, 'request_id')).size).toBe(2)
})

it.each([
  [200, { status: 'queued' }, '执行请求已排队'],
  [402, { message: '余额不足' }, '余额不足'],
])('tells a user who comes back that a run was answered with %i', async (status, body, text) => {
  const { actions, list, changes, next } = await openScreen()
  gateway.faults.answer(RUN, status, body)
  const running = actions.runNow(list.tasks[0])
  next.showPage('chat')
  await running

  next.showPage('schedules')
  await nextTick()
  // Coming back reads the list again, and load() clears the read error as it starts. The message
  // of the run has to outlast that.
  await until(() => !list.isLoading)
  expect(changes.error || changes.notice).toBe(text)
})

it('deletes a task although the user looks at something else before confirming', async () => {
  // registerDialogHost returns the function that undoes it, which runs when the test ends.
  onTestFinished(registerDialogHost())
  const { actions, list, next } = await openScreen()
  // Not awaited, because remove() waits for the answer to its dialog. Its guard is not tied to the
  // visit, so changing pages in between does not void the answer.
  const removing = actions.remove(list.tasks[0])
  next.showPage('chat')
  next.showPage('schedules')
  resolveDialog(true)
  await removing
  expect(gateway.schedules.tasks()).toHaveLength(3)
})

it('neither undoes a pause nor fails a deletion that is repeated after a lost reply', async () => {
  onTestFinished(registerDialogHost())
  const { actions, list, changes } = await openScreen()
  const [task] = list.tasks
  const removeTask = () => {
    // remove() asks its question before it first waits, so the dialog is already there to be
    // answered on the next line.
    const removing = actions.remove(task)
    resolveDialog(true)
    return removing
  }

  gateway.faults.loseReply('PATCH schedules/:id')
  await actions.toggle(task)
  // The same old copy is sent again, still enabled and with its old version. The conflict makes
  // toggle read the list, where the task is already paused, so the press counts as done.
  await actions.toggle(task)
  expect([changes.error, list.tasks[0].enabled]).toEqual(['', false])

  gateway.faults.loseReply('DELETE schedules/:id')
  await removeTask()
  // The task is already gone by now, and sendRemoval takes a 404 for success.
  await removeTask()
  expect([changes.error, list.tasks.length]).toEqual(['', 3])
})

it('shows the task as another device left it when pausing conflicts', async () => {
  const { actions, list, changes } = await openScreen()
  // Only the title and version differ, so the stored task is as enabled as the one on the screen.
  // That makes it a real conflict and not a lost reply.
  Object.assign(gateway.schedules.tasks()[0], { title: '改过的简报', version: 2 })
  await actions.toggle(list.tasks[0])
  expect([changes.error, list.tasks[0].title]).toEqual(['任务已被其他端更新，列表已刷新，请重新操作', '改过的简报'])

  // The list now holds version 2, so this press goes through.
  await actions.toggle(list.tasks[0])
  expect([changes.error, list.tasks[0].enabled]).toEqual(['', false])
})

it('updates a repeated record in its place, and stops at a repeated cursor', async () => {
  const { occurrences } = await openScreen()
  await occurrences.show()
  // One new record and one that is already listed: 20 records become 21, and the first one gets
  // its new title without moving.
  const page = { occurrences: [{ id: 7 }, { id: occurrences.records[0].id, title: '新' }] }
  // The answer repeats the cursor it was asked with. The cursor trail turns that into an empty
  // one, or paging would go round in circles.
  gateway.faults.answer('GET schedule-occurrences', 200, { ...page, next_cursor: occurrences.nextCursor })
  await occurrences.loadMore()
  expect([occurrences.records.length, occurrences.records[0].title, occurrences.nextCursor]).toEqual([21, '新', ''])
})

it('keeps the tasks through a reply of the wrong form and a failure of the channels', async () => {
  const { list, changes } = await openScreen()
  gateway.faults.answer('GET schedules', 200, '<html>')
  gateway.faults.answer('GET channel-targets', 500)
  await list.load()
  // load() does not wait for the channels, so their failure may arrive after it has returned.
  await until(() => list.targetsError)
  expect([changes.error, list.tasks.length]).toEqual(['服务返回的数据格式有误，请稍后重试', 4])
})

it('takes a reply that is no task for a failed pause, and shows no error that is no text', async () => {
  const { actions, list, changes } = await openScreen()
  // An empty object has no id, so sendToggle rejects it in spite of the status 200.
  gateway.faults.answer('PATCH schedules/:id', 200, {})
  await actions.toggle(list.tasks[0])
  expect(changes.error).toBe('服务返回的数据格式有误，请稍后重试')

  // The error is an object and is read as an empty text, so runNotice falls back to its fixed
  // message.
  gateway.faults.answer(RUN, 200, { status: 'failed', error: { code: 7 } })
  await actions.runNow(list.tasks[0])
  expect(changes.error).toBe('执行失败，请检查任务状态')
})

it('forgets everything and asks for nothing once the user is cleared', async () => {
  const { actions, changes, editor, list, next } = await openNewTask()
  const reply = gateway.faults.hold(RUN)
  const running = actions.runNow(list.tasks[0])
  await reply.arrived
  // The user is cleared while the run is still held. The reply released afterwards must bring back
  // neither a notice nor the busy state.
  next.clearUserState()
  next.showPage('schedules')
  reply.release()
  await running
  // isLoading is false although the page was opened again, which shows that no read is under way
  // without a user.
  expect([list.tasks, list.isLoading, editor.isOpen, editor.form.title]).toEqual([[], false, false, ''])
  expect([changes.isBusy, changes.notice]).toEqual([false, ''])
})
