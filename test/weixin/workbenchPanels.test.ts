/*
 * Changes a sandbox setting and references a strategy in the composer, both from the workbench of
 * an opened conversation.
 */
import { expect, it } from 'vitest'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'

it('sets the idle time of the sandbox, and references a strategy by a long press', async () => {
  const app = await openWeixin({ signedIn: true, route: `${MAIN_ROUTE}?section=chat&session_id=session-2` })
  await app.tapLabel('打开工作区')
  await app.waitForText('沙箱未启动')
  await app.tapLabel('沙箱设置')
  await app.tapText('10 分钟')
  await app.waitForText('空闲回收设置已保存')
  // The choice of 10 minutes is stored in seconds: 10 × 60 = 600.
  expect(app.gateway.sandbox.statusOf(1001).idle_seconds).toBe(600)
  await app.tapLabel('关闭沙箱设置')

  await app.tapText('文件')
  // Only the start of the touch is sent, so it lasts into a long press.
  await app.fire(await app.findByLabel('打开策略 双均线策略'), 'touchstart', {}, [{ clientX: 40, clientY: 400 }])
  await app.tapText('引用到对话')
  await expect.poll(() => app.findAll('.composer')[0]?.textContent).toContain('双均线策略')
})
