/*
 * Tests a conversation thread against a scripted agent. The first test holds the agent still and
 * moves it event by event, so that states which pass quickly in a live run can be examined in
 * turn. The second needs real layout and therefore uses a browser page, where it measures what the
 * keyboard leaves visible.
 */
import { say, started, tool } from '@gateway/conversation/script'
import { startGateway } from '@gateway/index'
import { openWeixin } from '@test/harness/weixin'
import { openWeixinView } from '@test/harness/weixinView'
import { chatRouteOf } from '@test/support/streamedAnswer'
import { expect, it, onTestFinished } from 'vitest'

const KEYBOARD_PX = 336

it('streams a run, opens its steps, rates its answer and edits its question', async () => {
  const gateway = await startGateway({ sampleData: false })
  // Registered right after the start, so the gateway is closed even if a later step fails.
  onTestFinished(() => gateway.close())
  const agent = gateway.conversation
  const sessionId = agent.seedSession({ turns: ['画出净值'] })
  const mp = await openWeixin({ gateway, signedIn: true, route: chatRouteOf(sessionId) })
  // Answers are handed to rich-text elements as an attribute, so a search of the plain page text
  // is not enough.
  const waitForAnswer = (text: string) =>
    mp.waitFor(text, () => mp.findAll('wx-rich-text').some(view => String(mp.attribute(view, 'nodes')).includes(text)))
  const tailAnchor = async () => mp.attribute(await mp.find('.thread-scroller'), 'scroll-into-view')
  await waitForAnswer('净值整体向上')
  await mp.findByLabel('查看图片')
  await mp.tapLabel('赞')
  await expect.poll(() => agent.turns(sessionId)[0].feedback).toMatchObject([{ rating: 'up' }])

  // Paused before the run is scripted and sent; from here stepUntil decides how far it gets, until
  // resume lets it finish.
  agent.pause()
  agent.scriptNextRun([
    started(),
    tool('bash', { kind: 'command', command: 'ls' }, { result: { output: 'a.md' } }),
    say('只有一个文件。'),
  ])
  agent.sendFromElsewhere(sessionId, '看看目录')
  await mp.waitForText('排队中')
  agent.stepUntil('tool_start')
  // While the run is followed, the scroller is anchored to the tail; either letter will do.
  await expect.poll(tailAnchor).toMatch(/^next-chat-tail-[ab]$/)
  await mp.tapLabel('正在运行 ls，展开详情')
  await mp.tapLabel('正在运行 ls，展开或收起详情')
  await mp.waitForText('等待输出')
  agent.stepUntil('text_delta')
  await waitForAnswer('只有一个文件。')
  expect(mp.text()).toContain('a.md')
  // After the reader has opened a step, new text must no longer pull the view to the tail.
  expect(await tailAnchor()).toBe('')

  agent.resume()
  await mp.waitFor('the end of the run', () => mp.findAll('.message-actions').length === 4)
  await mp.tapLabel('编辑消息')
  await mp.type(await mp.findByLabel('编辑消息内容'), '再看一次')
  await mp.tapText('保存并重发')
  // The edited question takes the place of the last one; the first stays as it was.
  await expect.poll(() => agent.messages(sessionId)).toEqual(['画出净值', '再看一次'])
  await mp.waitFor('the closed editor', () => mp.findAll('.message-editor').length === 0)
})

it('shows the suggestions of an edited message whole, above the keyboard', async () => {
  const gateway = await startGateway()
  onTestFinished(() => gateway.close())
  const route = chatRouteOf(gateway.conversation.seedSession({ turns: ['画出净值'] }))
  // The listeners are kept so that the test can report a keyboard height itself.
  const listeners: ((event: { height: number }) => void)[] = []
  const wx = { onKeyboardHeightChange: (listener: (typeof listeners)[0]) => listeners.push(listener) }
  const { page } = await openWeixinView({ gateway, signedIn: true, route, wx })

  await page.getByRole('button', { name: '编辑消息' }).click()
  for (const report of listeners) report({ height: KEYBOARD_PX })
  await page.getByLabel('编辑消息内容').pressSequentially('@')
  await page.getByRole('option').first().waitFor()
  const cornersInSight = () =>
    page.locator('.suggestions').evaluate((menu, keyboard) => {
      const { left, top, bottom } = menu.getBoundingClientRect()
      // A point is seen if it lies above the keyboard and the topmost element there belongs to the
      // menu. With a window 800 px high, y must be below 464.
      const isSeen = (y: number) => y < innerHeight - keyboard && menu.contains(document.elementFromPoint(left + 40, y))
      return [isSeen(top + 4), isSeen(bottom - 4)]
    }, KEYBOARD_PX)
  await expect.poll(cornersInSight).toEqual([true, true])
})
