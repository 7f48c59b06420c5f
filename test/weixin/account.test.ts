/*
 * Walks through the schedules and profile sections of the mini program as a signed-in user, from
 * creating a task to signing out.
 */
import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { expect, it } from 'vitest'

function openSection(section: string) {
  const rectangleOf = () => ({ left: 20, top: 100, width: 200, height: 44 })
  return openWeixin({ route: `${MAIN_ROUTE}?section=${section}`, signedIn: true, rectangleOf })
}

it('creates a task in another zone and shows its next run there', async () => {
  const app = await openSection('schedules')
  await app.waitForText('工作日 08:30 · Asia/Shanghai')
  await app.tapText('新建任务')
  await app.type(await app.findByLabel('任务名称'), '早间简报')
  await app.type(await app.findByLabel('定时发送内容（发给 AI 的提示词）'), '汇总新闻')
  await app.tapLabel('时区')
  await app.tapLabel('加德满都（UTC+05:45）')
  await app.tapText('创建任务')
  await app.waitForText('每天 08:00 · Asia/Kathmandu')
  // The next run is told in the task's zone: 08:00 at UTC+05:45 is 02:15 UTC, which a Shanghai
  // clock would show as 10:15.
  expect(app.findAll('.schedules .card')[0].textContent).toMatch(/下次执行：\S+ 08:00/)
})

it('shows the activity and a bill, and signs out', async () => {
  const app = await openSection('profile')
  await app.waitForText('累计算力消耗（最近一年）')
  expect(app.findAll('.grid .cell')).toHaveLength(365)
  await app.tap('.grid .cell')
  await app.find('.tooltip')

  await app.tapLabel('账单日期范围')
  await app.tapText('账单日期')
  await app.tapText('应用日期')
  await app.tapLabel('策略参数调优')
  await app.tapText('候选 1')
  await app.waitForText('子运行：bt_c1')
  await app.tapLabel('关闭明细')

  await app.tapText('退出登录')
  await app.waitForText('退出后将清除本机当前登录凭证')
  // The first tap only brings up the warning; the same words then confirm it.
  await app.tapText('退出登录')
  await app.waitForRoute(SIGN_IN_ROUTE)
  // Signing out must remove each key that begins with "mirt." except those under "mirt.ui.", which
  // the lookahead lets stay.
  expect([...app.storage.keys()].filter(key => /^mirt\.(?!ui\.)/.test(key))).toEqual([])
})
