/*
 * Checks how the thread scrolls while its content or its room changes. A shared opener brings a
 * session to its end and hands out the means to measure it. The streaming test advances a paused
 * agent step by step, so that touches fall between known pieces of the answer; the other changes
 * the keyboard, the draft and the unfolded details.
 */
import { say, started, tool } from '@gateway/conversation/script'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative, type NativeOptions } from '@test/harness/native'
import { expect, it } from 'vitest'

async function openSession(title: string, options: NativeOptions = {}) {
  // The options come last, so a test can override even the signed-in state.
  const app = await openNative({ signedIn: true, ...options })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const button = (name: string | RegExp) => view.getByRole('button', { name, exact: true })
  const scroller = view.locator('.thread-scroller > .uni-scroll-view > .uni-scroll-view')
  // Zero at the very end. The tests accept anything below 2, which leaves room for fractions of a
  // pixel.
  const distanceToEnd = () => scroller.evaluate(box => box.scrollHeight - box.scrollTop - box.clientHeight)
  await button('打开导航').tap()
  await button(title).tap()
  await button('赞').first().waitFor()
  await expect.poll(distanceToEnd).toBeLessThan(2)
  return { app, view, button, scroller, distanceToEnd }
}

it('follows a streaming answer until a finger pulls the thread back', async () => {
  const { app, view, button, scroller, distanceToEnd } = await openSession('资产配置思路')
  const agent = app.gateway.conversation

  const answer = Array.from({ length: 100 }, (_, index) => `第${index + 1}段内容。`).join('\n\n')
  // Paused before the message is sent, so the run stays queued until the first step.
  agent.pause()
  agent.scriptNextRun([
    started(),
    tool('bash', { kind: 'command', command: 'ls' }, { result: { output: 'a.md' } }),
    say(answer),
  ])
  agent.sendFromElsewhere(agent.sessions().find(({ title }) => title === '资产配置思路')!.id, '长回答')
  await view.getByText('排队中').waitFor()
  agent.step(40)
  await view.getByText('第40段内容。').waitFor()
  await expect.poll(distanceToEnd).toBeLessThan(2)

  const device = await view.page().context().newCDPSession(view.page())
  // Without a y the list of touch points is empty, as a touchEnd requires.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    device.send('Input.dispatchTouchEvent', { type, touchPoints: y ? [{ x: 150, y }] : [] })
  await touch('touchStart', 200)
  // The finger moves down the screen from 200 to 500, which pulls earlier content into view.
  for (const y of [240, 300, 400, 500]) await touch('touchMove', y)
  await expect.poll(distanceToEnd).toBeGreaterThan(200)
  // The answer grows below the visible part, so staying put means that this offset does not
  // increase while the distance to the end does.
  const offset = await scroller.evaluate(box => box.scrollTop)
  agent.step(30)
  await view.getByText('第80段内容。').waitFor()
  expect(await distanceToEnd()).toBeGreaterThan(1000)
  expect(await scroller.evaluate(box => box.scrollTop)).toBeLessThanOrEqual(offset)
  await touch('touchEnd')

  // Lets the rest of the run go by itself; the count is polled because the closing buttons come
  // later.
  agent.resume()
  await expect.poll(() => button('赞').count()).toBe(3)
  await button(/^用时/).last().tap()
  await button(/^运行了命令/).tap()
  await button(/^已运行 ls/).tap()
  await view.getByText('a.md').waitFor()
})

it('keeps the end above the keyboard and a long draft, and leaves what is unfolded in place', async () => {
  const { app, view, button, scroller, distanceToEnd } = await openSession('今日盘面', {
    os: 'ios',
    storage: { 'mirt.ios.privacy-policy.version': 1 },
  })
  const room = () => scroller.evaluate(box => box.clientHeight)
  const fullRoom = await room()
  const field = view.locator('.composer textarea')
  await field.tap()
  await app.setKeyboard(320)
  // The thread must give up exactly the height of the keyboard, and still show its end.
  await expect.poll(room).toBe(fullRoom - 320)
  await expect.poll(distanceToEnd).toBeLessThan(2)
  await field.fill('一\n二\n三\n四\n五')
  await expect.poll(room).toBeLessThan(fullRoom - 320)
  await expect.poll(distanceToEnd).toBeLessThan(2)

  await field.fill('')
  await app.setKeyboard(0)
  await expect.poll(room).toBe(fullRoom)
  const process = button(/^用时/).last()
  // Taken before unfolding, for the details must grow downwards from a button that stays at the
  // same height. Following the end here would push it up.
  const { y } = (await process.boundingBox())!
  await process.tap()
  await button(/，展开详情$/).tap()
  await button(/，收起详情$/).waitFor()
  await expect.poll(distanceToEnd).toBeGreaterThan(50)
  expect((await process.boundingBox())!.y).toBe(y)
})
