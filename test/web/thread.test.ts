/*
 * Drives the conversation view in a real browser while a scripted gateway plays the agent. Most
 * tests seed turns through openChat, and those that need a run in mid-stream pause the agent,
 * script its next run, send a message and then release events with step() until resume() lets the
 * rest go. What the user sees is checked through roles and texts, what the gateway received
 * through its recorded requests and effects. Scroll behaviour is judged by distanceToEnd and
 * topOf, which must be read after the view has come to rest.
 */
import { ask, deltas, say, started, tool, type ScriptStep } from '@gateway/conversation/script'
import type { SessionSeed } from '@gateway/conversation'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { chatRouteOf } from '@test/support/streamedAnswer'
import { readingTime } from '@test/support/readingTime'
import { userOf } from '@test/support/webUser'
import { expect, it } from 'vitest'

/**
 * Counts from 1: numbered(3, n => `问题${n}`) gives 问题1, 问题2 and 问题3.
 */
const numbered = (count: number, name: (n: number) => string) =>
  Array.from({ length: count }, (_, index) => name(index + 1))
/**
 * The leading 第 keeps the texts apart in a substring search: 第5段内容。 does not occur in 第15段内容。
 */
const paragraphs = (count: number) => numbered(count, n => `第${n}段内容。`).join('\n\n')

/**
 * The options are spread last and replace the defaults whole. A caller that passes its own
 * beforeStart therefore has to seed the session itself.
 */
async function openChat(turns: SessionSeed['turns'], options: WebOptions = {}) {
  const app = await openWeb({
    route: chatRouteOf('session-1'),
    signedIn: true,
    gatewayOptions: { sampleData: false },
    beforeStart: ({ gateway }) => void gateway.conversation.seedSession({ turns }),
    ...options,
  })
  const { page } = app
  const thread = page.getByRole('region', { name: '对话内容' })
  const { button } = userOf(page)
  // Zero means that the end is in view. scrollTop can be a fraction, hence the rounding: 2000 -
  // 1399.6 - 600 leaves 0.4, which counts as 0.
  const distanceToEnd = () =>
    thread.evaluate(view => Math.round(view.scrollHeight - view.scrollTop - view.clientHeight))
  // The match is exact because 问题1 is also the beginning of 问题12. The result is measured from the
  // top of the window, not of the thread.
  const topOf = async (text: string) => (await thread.getByText(text, { exact: true }).boundingBox())!.y

  async function send(text: string) {
    // While a run is going on the stop button is there, so a message sent right after another
    // waits for the earlier run to end.
    await expect.poll(() => button('停止').count()).toBe(0)
    await page.getByRole('textbox', { name: '消息内容' }).fill(text)
    await button('发送').click()
    await thread.getByText(text, { exact: true }).waitFor()
  }

  /** Turns the wheel and waits until the view has come to rest. */
  async function wheel(distance: number) {
    // The wheel acts on what lies under the pointer, so the pointer has to be inside the thread
    // first.
    const { x, y } = (await thread.boundingBox())!
    await page.mouse.move(x + 100, y + 100)
    // The listener must be in place before the wheel turns. The promise is wrapped in an object
    // because evaluateHandle would wait for a bare one, and with it for a scroll that has not
    // begun.
    const rest = await thread.evaluateHandle(view => ({
      reached: new Promise(done => view.addEventListener('scrollend', done)),
    }))
    await page.mouse.wheel(0, distance)
    // The event is dropped, as only its arrival matters. A wheel that moves nothing fires no
    // scrollend, so callers need room to scroll in the direction they ask for.
    await rest.evaluate(({ reached }) => reached.then(() => {}))
  }

  await thread.locator('.conversation-turn').first().waitFor()
  return { ...app, agent: app.gateway.conversation, thread, button, distanceToEnd, topOf, send, wheel }
}

it('shows a whole run with its questions, and its process afterwards', async () => {
  const { page, gateway, thread, button, send } = await openChat(['你好'])
  await send('演示')
  await thread.getByRole('status').getByText('等待你的选择').waitFor()
  await page.getByRole('radio').first().click()
  await readingTime()
  await page.getByRole('checkbox').first().click()
  await button(/^提交/).click()

  const turn = thread.locator('.conversation-turn').last()
  await turn.getByText('月度市场统计概览').waitFor()
  await turn.getByText('PNG · ').waitFor()
  // The harness would miss a site's icon: Playwright reports no request for "/favicon.ico".
  expect(await turn.locator('img[src^="https:"], .next-website-link').count()).toBe(0)
  await page.reload()
  await turn.getByRole('button', { name: '查看图片' }).first().dblclick()
  await button('关闭图片').click()
  // After the reload the text from the process is absent until the process is opened.
  expect(await turn.getByText('我先查一下最新的公开信息。').count()).toBe(0)

  // A string stands where the view needs a list. The fault is used up by one request, so the retry
  // below gets the real process without a call to clear().
  gateway.faults.answer('GET sessions/:id/turns/:turnId/process', 200, { segments: 'none' })
  await turn.getByRole('button', { name: /^用时/ }).click()
  await turn.getByText('服务返回的数据格式有误，请稍后重试').waitFor()
  await button('重试读取执行过程').click()
  await turn.getByText('读取的图片快照').waitFor()
  expect(await turn.getByText('行业轮动月度复盘').count()).toBe(1)

  // A click turns expanded to true, which takes the button out of the locator, so first() is the
  // next closed one each time. Counting anew in every round also finds groups that appear only
  // when an outer one opens.
  for (const toggles of [/，展开详情$/, /展开或收起详情$/]) {
    const closed = turn.getByRole('button', { name: toggles, expanded: false })
    while (await closed.count()) await closed.first().dispatchEvent('click')
  }
  for (const text of ['沪深300', '失败 · ', '来源主机：data.example', '100%', '上下文已压缩']) {
    await turn.locator('.action-group__blocks').getByText(text).first().waitFor()
  }
  expect(await accessibilityViolations(page, '.chat-thread')).toEqual([])
  await button('SKILL.md').click()
  await page.getByRole('tab', { name: /SKILL\.md/, selected: true }).waitFor()
})

it.each(['phone', 'desktop'] as const)(
  'streams calmly on a %s: only the live turn changes, and the view obeys',
  async viewport => {
    const { page, agent, thread, button, send, wheel, distanceToEnd, topOf } = await openChat(['一', '二', '三'], {
      viewport,
    })
    await expect.poll(distanceToEnd).toBe(0)
    // The view leaves the end before the message is sent, so the later distance of 0 shows that
    // sending brought it back.
    await wheel(-300)
    agent.pause()
    agent.scriptNextRun([started(), tool('read', { kind: 'file', path: 'a.md' }), say(paragraphs(200))])
    await send('长回答')
    await button('停止').waitFor()
    // The start of a run disables the buttons of the earlier turns. That has to be over before the
    // observer starts, or it would be recorded as a change.
    await expect.poll(() => button('从此处创建分支').first().isDisabled()).toBe(true)

    // The handle keeps the array in the page, where the observer goes on filling it. slice(0, -1)
    // leaves out the last row, which is the live turn and may change.
    const changes = await page.evaluateHandle(() => {
      const seen: string[] = []
      const observer = new MutationObserver(records => seen.push(...records.map(record => record.type)))
      for (const turn of [...document.querySelectorAll('.chat-thread__row')].slice(0, -1)) {
        observer.observe(turn, { subtree: true, childList: true, attributes: true, characterData: true })
      }
      return seen
    })
    // The number of events only has to be enough for the paragraph to appear; text beyond it may
    // have come too.
    async function streamUntil(paragraph: number, events: number) {
      agent.step(events)
      await thread.getByText(`第${paragraph}段内容。`).waitFor()
    }

    await streamUntil(60, 50)
    await expect.poll(distanceToEnd).toBe(0)

    // A reader who has scrolled up must not be pulled along: 40 further paragraphs arrive below,
    // and the marked line has to keep its exact place.
    await wheel(-200)
    const markedTop = await topOf('第45段内容。')
    await streamUntil(100, 35)
    expect(await topOf('第45段内容。')).toBe(markedTop)

    // The distance is far more than what is left, so the view stops at the end and follows the
    // stream again.
    await wheel(10_000)
    await streamUntil(150, 45)
    await expect.poll(distanceToEnd).toBe(0)
    // Read before the run ends, since its end enables the buttons of the earlier turns and so
    // changes them.
    expect(await changes.jsonValue()).toEqual([])

    // The end of the run folds the process above the answer away; the line being read stays, in the same element.
    await wheel(-200)
    // The handle stays bound to this very node. If the line were drawn anew, isConnected would be
    // false even though the same text is on the page.
    const marked = (await thread.getByText('第135段内容。').elementHandle())!
    const topBeforeEnd = await topOf('第135段内容。')
    agent.resume()
    await expect.poll(() => button('从此处创建分支').last().isEnabled()).toBe(true)
    expect(await marked.evaluate(line => line.isConnected)).toBe(true)
    // Less than a pixel is allowed, because the folded process changes the height above the line
    // and the scroll position has to make up for it.
    expect(Math.abs((await topOf('第135段内容。')) - topBeforeEnd)).toBeLessThan(1)
  },
)

it('follows again after one jump to the end, also when the view has grown or is there already', async () => {
  const { page, thread, button, wheel, distanceToEnd } = await openChat(
    numbered(24, n => `问题${n}`),
    {
      viewport: { width: 1200, height: 500 },
    },
  )
  const following = page.locator('.thread-scroller--following')
  await expect.poll(distanceToEnd).toBe(0)
  // A dispatched click does not scroll the button into view, as a real one would, so the view is
  // still at the end when the earlier turns arrive.
  await button('加载更早轮次').dispatchEvent('click')
  await thread.getByText('问题1', { exact: true }).waitFor()
  await following.waitFor({ state: 'detached' })
  await thread.press('End')
  await following.waitFor()

  await wheel(-100_000)
  await page.getByRole('option', { name: '第 1 轮对话' }).and(page.locator('[aria-current]')).waitFor()
  // The view grows from 500 to 900 pixels while it is at the top, and a single turn of the wheel
  // must still be enough to follow again.
  await page.setViewportSize({ width: 1200, height: 900 })
  await wheel(1_000_000)
  await following.waitFor()
})

it('tells of a lost connection, and neither that nor a reload loses or doubles text', async () => {
  const { page, gateway, agent, thread, button, send } = await openChat(['你好'])
  agent.pause()
  agent.scriptNextRun([started(), say(paragraphs(30))])
  await send('长回答')
  agent.step(8)
  await thread.getByText('第5段内容。').waitFor()

  // With Infinity every attempt to connect again fails until clear(), so the notice cannot vanish
  // before it has been seen.
  gateway.faults.answer('POST mobile/realtime-ticket', 404, {}, { times: Infinity })
  gateway.realtime.cutAll()
  await thread.getByText('实时服务暂不可用，当前进度尚未同步。').waitFor()
  // These events happen while the page is cut off, so their text can reach it only by catching up.
  agent.step(6)
  gateway.faults.clear()
  // The app may already have connected by itself. evaluateAll presses what is there and accepts an
  // empty list, where click() would wait for a button that is gone.
  await button('重新连接').evaluateAll(buttons => buttons.forEach(found => (found as HTMLElement).click()))
  await thread.getByText('第14段内容。').waitFor()
  expect(await button(/重新连接/).count()).toBe(0)

  await page.reload()
  await thread.getByText('第14段内容。').waitFor()
  agent.resume()
  await expect.poll(() => button('赞').count()).toBe(2)
  // Comparing the whole list of 30 paragraphs shows a lost, a doubled and a misplaced one alike.
  expect(await thread.getByText(/^第\d+段内容。$/).allTextContents()).toEqual(paragraphs(30).split('\n\n'))
})

it('rates, shows costs, retries, edits and forks', async () => {
  const { page, gateway, agent, thread, button, send } = await openChat(['你好'])
  await button('赞').click()
  await page.getByRole('button', { name: '赞', pressed: true }).waitFor()
  await button('查看运行详情').click()
  await page.getByRole('dialog', { name: '运行详情' }).getByText('模型费用').waitFor()
  await page.keyboard.press('Escape')
  // Only what opens inside the thread must not be scrolled away.
  const following = page.locator('.thread-scroller--following')
  await following.waitFor()
  // Nothing lies above a thread that fits its view.
  await thread.dispatchEvent('wheel', { deltaY: -100 })
  // One frame gives the page time to react to the wheel; without it the count could be taken too
  // early and prove nothing.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  expect(await following.count()).toBe(1)
  await button(/^用时/).click()
  await button(/^已思考/).waitFor()
  await following.waitFor({ state: 'detached' })
  // A second press on the same rating takes it back, which is why the requests carry "up" and then
  // null.
  await button('赞').click()
  const ratings = () => gateway.requests('PUT sessions/:id/feedback').map(({ body }) => body)
  await expect.poll(ratings).toMatchObject([{ rating: 'up' }, { rating: null }])

  await send('这次会失败')
  await thread.getByText('已保留未完成的内容和现有文件。').waitFor()
  await button('重试').click()
  await expect.poll(() => button('赞').count()).toBe(2)

  await button('编辑消息').click()
  const editor = page.getByRole('textbox', { name: '编辑消息内容' })
  await editor.fill('改过的问题')
  // The refused attempt must leave the editor open with its text, which is then sent after the
  // detour through other sections.
  gateway.faults.answer('POST sessions/:id/messages/:messageId/resend', 503, {
    error: { code: 'busy', message: '稍后再试' },
  })
  await editor.press('Control+Enter')
  await thread.getByText('稍后再试').waitFor()
  // A look at another section or conversation must not cost the text, nor the way to send it.
  await button('定时任务').click()
  await button('对话工作台').click()
  await button('新建对话').click()
  await editor.waitFor({ state: 'detached' })
  await button(agent.sessions()[0].title).click()
  await button('保存并重发').click()
  // The new text has taken the place of the failed question, instead of being added after it.
  await expect.poll(() => agent.messages('session-1')).toEqual(['你好', '改过的问题'])

  await expect.poll(() => button('从此处创建分支').count()).toBe(2)
  gateway.faults.answer('POST sessions/:id/operations', 503, { error: { code: 'busy', message: '分支服务繁忙' } })
  await button('从此处创建分支').first().click()
  await button('重试操作').waitFor()
  expect(await page.getByText('分支服务繁忙').count()).toBe(1)
  await button('重试操作').click()
  // The fork is taken at the first of two turns, so the new conversation holds just that one.
  await expect.poll(() => thread.locator('.conversation-turn').count()).toBe(1)
  // The refused resend and the refused fork are missing here: either one appears once, for the
  // attempt that succeeded.
  expect(agent.effects().map(({ kind }) => kind)).toEqual(['send', 'retry', 'resend', 'fork'])
})

it('offers references in the editor, where Escape closes the menu before the editor', async () => {
  const { page, gateway, thread, button } = await openChat(['你好'])
  // The file has to exist in the workspace before the menu can offer it.
  gateway.workspace.filesOf(1001).write('持仓.csv', 'code')
  await button('编辑消息').click()
  await page.getByRole('textbox', { name: '编辑消息内容' }).click()
  await page.keyboard.type(' @持仓')
  // The first turn has no room above it, and a row that the thread cut off could not be pressed.
  await thread.getByRole('option', { name: /持仓\.csv/ }).click()
  await page.keyboard.type(' @持仓')
  await thread.getByRole('option').waitFor()
  await page.keyboard.press('Escape')
  // The first choice has become a link, while the second stays as typed, because Escape closed
  // only the menu and left the editor open.
  expect(await thread.getByRole('textbox').inputValue()).toMatch(/^你好 \[持仓\.csv\]\(.+\) @持仓$/)
  await page.keyboard.press('Escape')
  await thread.getByText('你好', { exact: true }).waitFor()
})

it('loads earlier turns and process pages in place, and jumps by the navigator', async () => {
  // Sixty steps are more than the process shows at once, so the button for loading more of it
  // appears.
  const steps: ScriptStep[] = numbered(60, n => `步骤${n}`).map(text => [
    say(text, { beforeTool: true }),
    tool('read', { kind: 'file' }),
  ])
  const turns = [...numbered(23, n => `问题${n}`), { text: '问题24', script: [started(), steps, say('完成')] }]
  const { page, thread, button, wheel, topOf, distanceToEnd } = await openChat(turns)
  await expect.poll(distanceToEnd).toBe(0)
  await button(/^用时/).last().click()
  await button('加载更多执行过程').click()
  await expect.poll(() => thread.getByText(/^步骤\d+$/).count()).toBe(60)

  await wheel(-100_000)
  // 问题5 is measured before and after the earlier turns are put above it, and must not move by a
  // whole pixel.
  const firstTop = await topOf('问题5')
  await button('加载更早轮次').click()
  await thread.getByText('问题1', { exact: true }).waitFor()
  await expect.poll(async () => Math.abs((await topOf('问题5')) - firstTop)).toBeLessThan(1)

  const viewTop = (await thread.boundingBox())!.y
  // True when the text begins less than 40 pixels below the view's upper edge. With viewTop 60, a
  // top of 95 gives |95 - 60 - 20| = 15 and passes, while 101 gives 21 and fails.
  const isAtTop = async (text: string) => Math.abs((await topOf(text)) - viewTop - 20) < 20
  const marker = page.getByRole('option', { name: '第 12 轮对话' })
  // The second round shows that the same marker works again once the view has moved away from its
  // turn.
  for (let round = 0; round < 2; round++) {
    await marker.hover()
    await page.getByRole('group', { name: '会话预览' }).getByText('问题12').waitFor()
    await marker.click()
    await expect.poll(() => isAtTop('问题12')).toBe(true)
    await wheel(700)
    await expect.poll(() => marker.getAttribute('aria-current')).toBe(null)
  }
  await marker.hover()
  // Here the preview's own button is pressed, and held for 300 ms, so the preview has to stay
  // during the press.
  await button('跳转到第 12 轮对话').click({ delay: 300 })
  await expect.poll(() => isAtTop('问题12')).toBe(true)

  await page.getByRole('listbox', { name: '会话历史导航' }).focus()
  // Home goes to the first marker and ArrowDown to the second, hence 问题2.
  for (const key of ['Home', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  await expect.poll(() => isAtTop('问题2')).toBe(true)
})

it('jumps nowhere by the double click that closes a popover over the navigator', async () => {
  const { page, button, distanceToEnd } = await openChat(numbered(12, n => `问题${n}`))
  await expect.poll(distanceToEnd).toBe(0)
  // Measured before the popover opens, because the double click goes to bare coordinates whatever
  // lies there.
  const { x, y, height } = (await page.getByRole('option', { name: '第 1 轮对话' }).boundingBox())!
  await button(/^选择模型与思考强度/).click()
  await page.getByRole('radio').first().waitFor()
  await readingTime()
  await page.mouse.dblclick(x + 10, y + height / 2)
  await page.getByRole('radio').first().waitFor({ state: 'detached' })
  await readingTime()
  // Checked once, after a pause. A poll would be content with its first look, even if a jump
  // followed.
  expect(await distanceToEnd()).toBe(0)

  // A single click on the same point does jump, which proves that the double click had hit the
  // marker.
  await page.mouse.click(x + 10, y + height / 2)
  await expect.poll(distanceToEnd).toBeGreaterThan(0)
})

it('goes to a turn whose marker is pressed right after its neighbour', async () => {
  const { page, thread, topOf } = await openChat(
    numbered(12, n => `问题${n}`),
    { reducedMotion: true },
  )
  const { x, y, height } = (await page.getByRole('option', { name: '第 4 轮对话' }).boundingBox())!
  // On the end of the bar, which is that long only until the press.
  const end = [x + 30, y + height / 2] as const
  // One marker height further down lies the neighbour, as the preview of 问题5 confirms.
  await page.mouse.move(end[0], end[1] + height)
  await page.getByRole('group', { name: '会话预览' }).getByText('问题5').waitFor()
  await page.mouse.click(end[0], end[1] + height)
  // Nothing is awaited between the two clicks, so the second press meets the navigator still busy
  // with the first.
  await page.mouse.click(...end)
  const viewTop = (await thread.boundingBox())!.y
  await expect.poll(async () => Math.abs((await topOf('问题4')) - viewTop - 20)).toBeLessThan(20)
})

it('checks a message before editing it, and recovers the context', async () => {
  const { page, agent, button } = await openChat(['你好'])
  agent.unverifyLastMessage('session-1', '这条消息来自旧版本')
  // The page has to read the message again to learn that it can no longer be verified.
  await page.reload()
  await button('编辑消息').click()
  await page.getByRole('alert').getByText('这条消息来自旧版本').waitFor()

  agent.setContextState('session-1', 'unavailable')
  // Only the next job fails: the first retry shows its reason, and the second brings the context
  // back.
  agent.failNextContextJob('session-1', '备份暂时读不到')
  const panel = page.getByLabel('会话恢复状态')
  await panel.getByText('会话历史暂时无法读取').waitFor()
  // Branching stays closed while the history cannot be read, and opens again after the recovery.
  expect(await button('从此处创建分支').isDisabled()).toBe(true)
  await button('重试').click()
  await panel.getByText('备份暂时读不到').waitFor()
  await readingTime()
  await button('重试').click()
  await panel.waitFor({ state: 'detached' })
  await expect.poll(() => button('从此处创建分支').isEnabled()).toBe(true)
})

it('moves a queued message into the running turn, and shows why an answer was refused', async () => {
  const { page, gateway, agent, thread, button, send } = await openChat(['你好'])
  agent.pause()
  agent.scriptNextRun([started(), { type: 'assistant_message_start' }, deltas('text', '先看数据'), ask(), say('好的')])
  await send('开始')
  // Three steps stop short of ask(), so the message from elsewhere meets a running turn that is
  // not waiting for an answer.
  agent.step(3)
  agent.sendFromElsewhere('session-1', '只看银行股')
  await button('立即引导').click()
  await thread.getByText('只看银行股').waitFor()

  agent.resume()
  // The first answer is refused as outdated. The question has to stay open, so that the second
  // choice can finish the run.
  gateway.faults.answer('POST sessions/:id/user-inputs/:inputId/answer', 409)
  await page.getByRole('radio').first().click()
  await page.getByText('此选择已更新或处理，请重新确认。').waitFor()
  await page.getByRole('radio').last().click()
  await expect.poll(() => button('赞').count()).toBe(2)
  // The steering message is the latest, and it has no bubble to edit.
  expect(await button('编辑消息').count()).toBe(0)
})
