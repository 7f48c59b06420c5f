import { say, started, tool } from '@gateway/conversation/script'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { expect, it } from 'vitest'

it('follows a streaming answer until a finger pulls the thread back', async () => {
  const app = await openNative({ signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const button = (name: string | RegExp) => view.getByRole('button', { name, exact: true })
  const agent = app.gateway.conversation
  const scroller = view.locator('.thread-scroller > .uni-scroll-view > .uni-scroll-view')
  const distanceToEnd = () => scroller.evaluate(box => box.scrollHeight - box.scrollTop - box.clientHeight)
  await button('打开导航').tap()
  await button('资产配置思路').tap()
  await view.getByText('再加入黄金呢？').waitFor()
  await expect.poll(distanceToEnd).toBeLessThan(2)

  const answer = Array.from({ length: 100 }, (_, index) => `第${index + 1}段内容。`).join('\n\n')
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
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    device.send('Input.dispatchTouchEvent', { type, touchPoints: y ? [{ x: 150, y }] : [] })
  await touch('touchStart', 200)
  for (const y of [240, 300, 400, 500]) await touch('touchMove', y)
  await expect.poll(distanceToEnd).toBeGreaterThan(200)
  const offset = await scroller.evaluate(box => box.scrollTop)
  agent.step(30)
  await view.getByText('第80段内容。').waitFor()
  expect(await distanceToEnd()).toBeGreaterThan(1000)
  expect(await scroller.evaluate(box => box.scrollTop)).toBeLessThanOrEqual(offset)
  await touch('touchEnd')

  agent.resume()
  await expect.poll(() => button('赞').count()).toBe(3)
  await button(/^用时/).last().tap()
  await button(/^运行了命令/).tap()
  await button(/^已运行 ls/).tap()
  await view.getByText('a.md').waitFor()
})
