/*
 * Tests the message field of the chat from the keystroke to what reaches the gateway. openChat
 * opens a signed-in page and returns the field together with readers for the focus, the
 * accessibility violations and the effects that the gateway has recorded. A test acts on the page,
 * sometimes after telling the gateway to hold, lose or refuse a request, and then compares the
 * field with those effects. That way it notices a message that was sent twice, lost or changed,
 * even where the page looks right.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { openInputMethod } from '@test/support/inputMethod'
import { readingTime } from '@test/support/readingTime'
import { userOf } from '@test/support/webUser'
import { expect, it } from 'vitest'

async function openChat(options: WebOptions = {}) {
  const app = await openWeb({ route: MAIN_ROUTE, signedIn: true, ...options })
  const { page, gateway } = app
  const field = page.getByRole('textbox', { name: '消息内容', exact: true })
  const { button } = userOf(page)
  await field.waitFor()
  return {
    ...app,
    field,
    button,
    hasFocus: () => field.evaluate(element => element === document.activeElement),
    // Turns an effect into its kind and text, such as "start 你好". One without text becomes the
    // bare kind, such as "clone", because the trailing space is trimmed.
    sent: () => gateway.conversation.effects().map(({ kind, text }) => `${kind} ${text ?? ''}`.trim()),
    violations: () => accessibilityViolations(page, '.workspace__main'),
  }
}

it('sends what an input method has finished, once, and leaves the focus in the field', async () => {
  const { page, field, sent, hasFocus, violations } = await openChat()
  await page.getByText('完整说明').first().waitFor()
  expect(await violations()).toEqual([])

  await field.click()
  const devTools = await page.context().newCDPSession(page)
  // The DevTools protocol can open a composition, which ordinary key presses cannot. The Enter
  // that follows falls inside it and belongs to the input method, so it must not send "nihao".
  // insertText then puts the finished characters in its place.
  await devTools.send('Input.imeSetComposition', { text: 'nihao', selectionStart: 5, selectionEnd: 5 })
  await devTools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 13 })
  await devTools.send('Input.insertText', { text: '你好' })
  // Measured while the text has one line, as the base for the check that two line breaks make the
  // field grow.
  const oneLine = (await field.boundingBox())!.height
  for (const key of ['Shift+Enter', 'a', 'Shift+Enter', 'b']) await page.keyboard.press(key)
  expect((await field.boundingBox())!.height).toBeGreaterThan(oneLine)

  await page.keyboard.press('Enter')
  // The second Enter comes while the first message may still be on its way. It must not send the
  // text again, nor an empty message.
  await page.keyboard.press('Enter')
  await expect.poll(() => field.inputValue()).toBe('')
  await page.getByRole('button', { name: '复制消息' }).nth(1).waitFor()
  expect(sent()).toEqual(['start 你好\na\nb'])
  expect(await hasFocus()).toBe(true)
})

it('takes a sent message from in front of what was typed meanwhile, but not under an input method', async () => {
  const { page, gateway, field, sent } = await openChat()
  // Holding the request keeps the first message under way while more is typed. Waiting for arrived
  // ensures that the typing starts after the sending.
  const { arrived, release } = gateway.faults.hold('POST sessions/start')
  await field.pressSequentially('第一句')
  await page.keyboard.press('Enter')
  await arrived
  const inputMethod = await openInputMethod(page)
  await inputMethod.compose('nih')
  release()
  await page.getByRole('button', { name: '复制消息' }).first().waitFor()
  await inputMethod.compose('nihao', 'nih')
  // The first message has been delivered by now, but the composition is still open. Changing the
  // value under it would disturb the input method, so the sent text must stay in front for the
  // moment.
  expect(await field.inputValue()).toBe('第一句nihao')

  await inputMethod.endWithEnter('你好')
  // Once the composition ends, the sent "第一句" is taken away and just the newly typed part is left.
  await expect.poll(() => field.inputValue()).toBe('你好')
  await page.keyboard.type('吗')
  await page.keyboard.press('Enter')
  await expect.poll(() => sent().map(effect => effect.split(' ')[1])).toEqual(['第一句', '你好吗'])
})

it('references a file by "@", removes it by its chip, and keeps the draft through a reload', async () => {
  const { page, gateway, field, button, hasFocus, violations } = await openChat()
  await field.pressSequentially('比较@行情')
  await page.getByRole('option', { name: /行情\.csv/ }).waitFor()
  expect(await violations()).toEqual([])
  await page.keyboard.press('Enter')
  await page.keyboard.type('和@年报')
  await page.getByRole('option', { name: /年报\.pdf/ }).click()
  await page.keyboard.type('。')

  await button('移除引用 行情.csv').click()
  // Typed without clicking the field again, so it lands at the end of the draft only if removing
  // the chip kept both focus and caret.
  await page.keyboard.type('！')
  const draft = await field.inputValue()
  // The reference to the first file is gone from the middle of the text, while the second one
  // stays as a link with its path in brackets.
  expect(draft).toMatch(/^比较和\[年报\.pdf\]\([^)]+\)。！$/)
  expect(await hasFocus()).toBe(true)

  await page.reload()
  await expect.poll(() => field.inputValue()).toBe(draft)
  await button('发送').click()
  await expect
    .poll(() => gateway.requests('POST sessions/start')[0]?.body)
    .toMatchObject({ text: draft, workspace_references: [{ kind: 'file', path: '报告/年报.pdf' }] })
})

it('runs commands from the menu and refuses one that does not exist', async () => {
  const { page, field, sent } = await openChat({ route: `${MAIN_ROUTE}?session_id=session-5` })
  await page.getByRole('button', { name: '复制消息' }).first().waitFor()
  await field.fill('/nope')
  await page.getByText('没有匹配的技能或命令').waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('alert').getByText('未知命令，输入 / 查看可用命令').waitFor()

  await field.fill('/cre')
  await page.keyboard.press('Enter')
  // This command is completed with a space and waits in the field for more. The next one, "/cl",
  // runs at once on Enter.
  expect(await field.inputValue()).toBe('/create_skill ')

  await field.fill('/cl')
  await page.keyboard.press('Enter')
  // The list holds nothing but the clone, so neither the unknown command nor the completed one was
  // sent as a message.
  await expect.poll(sent).toEqual(['clone'])
})

it('delivers a message once whose reply was lost, also after a reload', async () => {
  const { page, gateway, field, button, sent, violations } = await openChat({ viewport: 'phone' })
  // The gateway carries out the request but its answer never arrives, so the page cannot know
  // whether the message was delivered.
  gateway.faults.loseReply('POST sessions/start')
  await field.fill('比较两只基金')
  await button('发送').tap()
  await page.getByText('消息发送结果待确认').waitFor()
  // Sending stays blocked while the outcome is open, since a plain second send could deliver the
  // message twice.
  expect(await button('发送').isDisabled()).toBe(true)
  expect(await violations()).toEqual([])

  await page.reload()
  await button('重试发送').tap()
  await page.getByText('消息发送结果待确认').waitFor({ state: 'detached' })
  await expect.poll(() => field.inputValue()).toBe('')
  // The retry after the reload reaches a gateway that already has the message, and must add no
  // second effect.
  expect(sent()).toEqual(['start 比较两只基金'])
})

it.each([
  ['', 0],
  [', which cannot know that at once', 2000],
])('leaves the message that one browser tab is writing out of another that is opened meanwhile%s', async (_, delay) => {
  const { page, context, gateway, field, sent } = await openChat()
  await field.fill('这边的问题')
  // The draft has to be in storage before the other tab opens, or that tab would have nothing to
  // leave out.
  await page.waitForFunction(() => Object.values({ ...localStorage }).some(text => text.includes('这边的问题')))

  const other = await context.newPage()
  // The script runs before the app's own code in the new tab and delays the answer about held
  // locks. It calls the method of the prototype, because the one on navigator.locks is now the
  // replacement itself and would call itself forever.
  await other.addInitScript(ms => {
    navigator.locks.query = async () => {
      const answer = await LockManager.prototype.query.call(navigator.locks)
      return new Promise(resolve => setTimeout(() => resolve(answer), ms))
    }
  }, delay)
  await other.goto(page.url())
  await other.getByText('完整说明').first().waitFor()
  const otherField = other.getByRole('textbox', { name: '消息内容', exact: true })
  // With the delay, the other tab cannot tell yet that the draft belongs to a tab still open, so
  // it shows it. Without the delay the field stays empty.
  await expect.poll(() => otherField.inputValue()).toBe(delay ? '这边的问题' : '')
  await otherField.fill('那边的问题')
  await otherField.press('Enter')
  await expect.poll(sent).toEqual(['start 那边的问题'])

  // The other tab stores what it shows while this one loads.
  async function typeOnElsewhere() {
    await otherField.fill('那边的第二个问题')
    await other.waitForFunction(() => Object.values({ ...localStorage }).some(text => text.includes('第二个')))
  }
  // Holds back the first script of the reload until the other tab has stored its new text. The app
  // in this tab therefore starts with a newer draft beside its own. After one use the route is
  // spent, and fallback lets the script load as usual.
  await page.route('**/*.js', route => typeOnElsewhere().then(() => route.fallback()), { times: 1 })
  // The page asks for a ticket when it connects, so a higher count than before the reload tells
  // that the app has started again and the field can be read.
  const connections = () => gateway.requests('POST mobile/realtime-ticket').length
  const before = connections()
  await page.reload()
  await expect.poll(connections).toBeGreaterThan(before)
  expect(await field.inputValue()).toBe('这边的问题')
})

it('queues, takes back and steers messages during a run, and stops it', async () => {
  const { page, gateway, field, button, sent } = await openChat({ viewport: 'phone' })
  // Keeps the run from ending, so that the messages sent after it have something to queue behind.
  gateway.conversation.holdBeforeEnd()
  await field.fill('你好')
  await button('发送').tap()
  await expect.poll(() => field.getAttribute('placeholder')).toBe('运行中，消息将排队…')

  await field.fill('然后呢')
  await button('发送').tap()
  await button('更多排队消息操作').tap()
  await page.getByText('编辑', { exact: true }).tap()
  // Editing takes the queued message back into the field, from where it can be sent in another
  // way.
  await expect.poll(() => field.inputValue()).toBe('然后呢')
  await button('排队发送').tap()
  await button('发送').tap()
  // Tapping "排队发送" before sending changed the way of delivery, so the same text is recorded first
  // as "queue" and then as "steer".
  await expect.poll(sent).toEqual(['start 你好', 'queue 然后呢', 'steer 然后呢'])

  await readingTime()
  await button('停止').tap()
  await button('发送').waitFor()
  expect(gateway.conversation.sessions()[0].active_run_id).toBeNull()
})

it('starts from an example and holds the field while the agent waits for an answer', async () => {
  const { page, gateway, field, button, sent, hasFocus } = await openChat()
  await button('展开定时任务示例说明').click()
  await button('使用此示例').click()
  await expect.poll(sent).toEqual(['start 每个交易日 8:30 给我一份盘前简报'])
  // The next message must meet an idle session, since one sent during a run would be queued.
  await gateway.conversation.whenIdle()
  await page.getByRole('button', { name: '复制消息' }).nth(1).waitFor()

  await field.fill('帮我选股')
  await button('发送').click()
  await button('停止并取消问题等待').waitFor()
  // The field is closed while the question is open. Once the answer is given and the reply has
  // come, it must have the focus again.
  expect(await field.isDisabled()).toBe(true)
  await page.getByRole('radio').first().click()
  await readingTime()
  await page.getByRole('checkbox').first().click()
  await button(/^提交/).click()
  await page.getByText('集中在家电和医药').waitFor()
  await expect.poll(hasFocus).toBe(true)
})

it('saves the model, the thinking level and the threshold, and warns of an image that the model cannot read', async () => {
  const { page, gateway, field, button, hasFocus, violations } = await openChat()
  // Reads what the gateway has stored, so that a setting which merely looks changed on the page
  // does not pass.
  const saved = () => gateway.settings.configOf(1001)
  await field.pressSequentially('@净值曲线')
  await page.getByRole('option', { name: /净值曲线\.png/ }).click()

  await button('选择模型与思考强度').click()
  await page.getByRole('radio', { name: '选择模型 DeepSeek Test' }).click()
  await page.getByText('当前模型仅支持文本，请切换到多模态模型后分析图片。').waitFor()
  // The level can be chosen only once the new model is in effect, so the test waits for the button
  // to be enabled.
  await expect.poll(() => page.getByRole('radio', { name: '最高' }).isEnabled()).toBe(true)
  expect(await violations()).toEqual([])
  await page.getByRole('radio', { name: '最高' }).click()
  await expect.poll(saved).toMatchObject({ model_id: 'deepseek-test', thinking_level: 'max' })
  expect([await hasFocus(), await button('发送').isDisabled()]).toEqual([true, true])

  await button('上下文与压缩设置').click()
  const slider = page.getByRole('slider', { name: '自动压缩阈值' })
  // A click two pixels from the left end picks the lowest value, which is 50.
  await slider.click({ position: { x: 2, y: 10 } })
  await expect.poll(() => saved().compaction?.threshold_percent).toBe(50)
  gateway.faults.refuseConnection('PUT user/config/compaction')
  await button('恢复平台默认').click()
  await page.getByRole('alert').waitFor()
  // The reset was refused, so the slider has to show the stored 50 and not the default that was
  // asked for.
  await expect.poll(() => slider.inputValue()).toBe('50')
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

it('keeps the keyboard on a setting while it is saved', async () => {
  const { page, gateway, button } = await openChat()
  // Matches a control that is enabled and focused at the same time. A setting that is disabled
  // during its save would lose the focus and fail here.
  const focused = (role: 'radio' | 'slider') => page.getByRole(role, { disabled: false }).and(page.locator(':focus'))
  await button('选择模型与思考强度').click()
  await page.getByRole('radio', { name: '选择模型 GLM Test' }).press('Enter')
  await expect.poll(() => gateway.settings.configOf(1001).model_id).toBe('glm-test')
  await focused('radio').waitFor()
  await page.keyboard.press('Escape')

  await button('上下文与压缩设置').click()
  await page.getByRole('slider', { name: '自动压缩阈值' }).focus()
  // One press lowers the threshold by one. Waiting for the stored value before the next press
  // checks the focus after each save.
  for (const percent of [79, 78]) {
    await page.keyboard.press('ArrowLeft')
    await expect.poll(() => gateway.settings.configOf(1001).compaction?.threshold_percent).toBe(percent)
    await focused('slider').waitFor()
  }
})

it('keeps the stop button in a low window that is full of queue, notices and text', async () => {
  const { page, gateway, field, button } = await openChat({ viewport: { width: 390, height: 480 } })
  gateway.conversation.holdBeforeEnd()
  // The first message starts the run and the other two join the queue. An empty field tells that
  // one was accepted before the next is typed.
  for (const text of ['你好', '然后呢', '还有呢']) {
    await field.fill(text)
    await button('发送').click()
    await expect.poll(() => field.inputValue()).toBe('')
  }
  // The refused message leaves a notice and its twelve lines in the field, which together with the
  // queue take up as much height as possible.
  gateway.faults.refuseConnection('POST sessions/:id/messages')
  await field.fill('很长\n'.repeat(12))
  await button('发送').click()
  await page.getByText('消息发送结果待确认').waitFor()
  const { y, height } = (await button('停止').boundingBox())!
  // The window is 480 pixels high, so the lower edge of the button may not lie beyond that.
  expect(y + height).toBeLessThanOrEqual(480)
})

it('renders the same few components for a keystroke beside 500 turns as beside one', async () => {
  async function rendersWhileTyping(turnCount: number) {
    const turns = Array.from({ length: turnCount }, (_, index) => `第 ${index} 问`)
    const { page, field, button } = await openChat({
      gatewayOptions: { sampleData: false },
      beforeStart: ({ gateway }) => void gateway.conversation.seedSession({ title: '长对话', turns }),
    })
    await page.getByText('长对话').click()
    // Turns appear in steps of 20. With 500 of them the loop waits for number 480, loads more,
    // waits for 460, and ends at number 0. With a single turn it ends after the first wait.
    for (let shown = 20; ; shown += 20) {
      await page.getByText(turns[Math.max(0, turnCount - shown)], { exact: true }).waitFor({ state: 'attached' })
      if (shown >= turnCount) break
      await page.locator('button', { hasText: '加载更早轮次' }).dispatchEvent('click')
    }
    // The first character enables the send button before the measurement, so the measured
    // keystroke does not include that change.
    await field.fill('你')
    await expect.poll(() => button('发送').isEnabled()).toBe(true)

    // Vue makes a new tree with every render. Each key is followed to its end without leaving time for a timer.
    return field.evaluate(async (element: HTMLTextAreaElement) => {
      type Node = import('vue').VNode
      const trees = new Map<NonNullable<Node['component']>, Node>()
      const pending = [(document.querySelector('#app') as unknown as { _vnode: Node })._vnode]
      // The list grows while it is walked, and the loop also reaches the nodes added on the way.
      // So the whole tree is visited without recursion, and the present tree of each component is
      // noted.
      for (const node of pending) {
        if (node?.component) trees.set(node.component, node.component.subTree)
        const children = node?.component ? [node.component.subTree] : node?.children
        if (Array.isArray(children)) pending.push(...(children as Node[]))
      }
      element.value += '好'
      element.dispatchEvent(new Event('input'))
      for (let tick = 0; tick < 20; tick++) await Promise.resolve()
      // A component whose tree is no longer the noted object has rendered since the keystroke.
      // Their names are compared, order included, between the short and the long chat.
      return [...trees].filter(([component, tree]) => component.subTree !== tree).map(([{ type }]) => type.name)
    })
  }

  const besideOne = await rendersWhileTyping(1)
  expect(besideOne).toContain('MessageField')
  expect(besideOne).not.toContain('NextChat')
  expect(await rendersWhileTyping(500)).toEqual(besideOne)
})

it('sends no example by the double click that closes the description over it', async () => {
  const { page, sent } = await openChat({ viewport: 'phone' })
  const card = page.locator('.stack__main').last()
  await page.getByText('完整说明').first().click()
  await page.getByRole('dialog').waitFor()
  // The dialog lies over the card, so the place is measured first and then clicked by coordinates.
  // The first click closes the dialog and the second falls where the card is.
  const { x, y, width } = (await card.boundingBox())!
  await page.mouse.dblclick(x + width / 2, y + 20)
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(sent()).toEqual([])

  await readingTime()
  await card.click()
  // A later click on the same card has to work, so the protection against the double click must
  // not outlast it.
  await expect.poll(() => sent().length).toBe(1)
})
