import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { userOf } from '@test/support/webUser'
import { expect, it } from 'vitest'

async function openSchedules(options: WebOptions) {
  const app = await openWeb({ route: `${MAIN_ROUTE}?section=schedules`, signedIn: true, ...options })
  const { page } = app
  const { press, choose } = userOf(page)
  const card = (title: string) => page.locator('.schedules').getByRole('listitem').filter({ hasText: title })
  return { ...app, press, choose, card }
}

it('creates one task in spite of a lost reply, runs it, and leads to its conversation and its bill', async () => {
  const { page, gateway, press, choose, card } = await openSchedules({ viewport: 'desktop' })
  const dialog = page.getByRole('dialog', { name: '新建定时任务' })
  await press('新建任务')
  await press('创建任务')
  await dialog.getByText('请填写任务名称。').waitFor()
  await page.getByRole('textbox', { name: '任务名称' }).fill('东京周报')
  await page.getByRole('textbox', { name: /^定时发送内容/ }).fill('今天的盘面怎么看？')

  await page.getByRole('combobox', { name: '时区' }).click()
  await page.getByRole('listbox').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('listbox').waitFor({ state: 'detached' })
  await choose('时区', '东京（UTC+09:00）')
  await choose('重复规则', '每周')
  await choose('每周几', '周日')
  await press('预览')
  const third = await dialog.getByText(/^3\. .* 08:00 · Asia\/Tokyo$/).innerText()
  expect(new Date(third.slice(3, 13)).getDay()).toBe(0)
  expect(await accessibilityViolations(page, '.modal')).toEqual([])

  gateway.faults.loseReply('POST schedules')
  await press('创建任务')
  await dialog.getByRole('alert').waitFor()
  await press('创建任务')
  await page.getByText('任务已保存').waitFor()
  await card('东京周报').getByText('每周日 08:00 · Asia/Tokyo').waitFor()
  expect(gateway.schedules.tasks().filter(task => task.title === '东京周报')).toHaveLength(1)

  await press('立即运行')
  await page.getByText('执行请求已排队').waitFor()
  await gateway.conversation.whenIdle()
  await press('执行记录')
  await card('东京周报').getByText('已完成').waitFor()
  await press('查看对话结果')
  await page.locator('.chat').getByText('今天的盘面怎么看？').first().waitFor()

  await press('个人中心')
  await page
    .locator('.bill')
    .first()
    .getByText(/^模型：.* 轮$/)
    .waitFor()
})

it('edits, pauses and deletes a task on a phone, and retries a delivery', async () => {
  const { page, gateway, press, choose, card } = await openSchedules({ viewport: 'phone' })
  const dialog = page.getByRole('dialog', { name: '编辑定时任务' })
  const task = card('工作日盘前简报')
  await press('编辑')
  await dialog.waitFor()
  await page.evaluate(() => history.back())
  await dialog.waitFor({ state: 'detached' })

  await press('编辑')
  await choose('排程类型', '按间隔重复')
  await page.getByRole('textbox', { name: '重复间隔' }).fill('1.5')
  await page.getByRole('radio', { name: 'IM 通讯' }).click()
  await press('保存修改')
  await dialog.getByText('请至少选择一个 IM 投递渠道').waitFor()
  expect(await page.getByRole('checkbox', { name: /^微信/ }).isDisabled()).toBe(true)
  await page.getByRole('checkbox', { name: /^飞书/ }).click()
  await press('保存修改')
  await task.getByText('每 90 分钟 · Asia/Shanghai').waitFor()

  await press('暂停')
  await task.getByText('已暂停').waitFor()
  expect(await card('已结束').getByRole('button').allInnerTexts()).not.toContain('暂停')
  expect(await accessibilityViolations(page, '.schedules')).toEqual([])
  await press('删除工作日盘前简报')
  await press('确定')
  await task.waitFor({ state: 'detached' })
  expect(gateway.schedules.tasks()).toHaveLength(3)

  const records = gateway.faults.hold('GET schedule-occurrences')
  await page.getByRole('tab', { name: '执行记录' }).click()
  await page.getByRole('tab', { name: '执行记录', selected: true }).waitFor()
  records.release()
  await press('重试投递')
  await page.getByText('投递重试已提交').waitFor()
  await page.getByText('重试投递').waitFor({ state: 'detached' })
})

it('brings the field that stops the save into sight on a small phone', async () => {
  const { page, press, choose } = await openSchedules({ viewport: { width: 360, height: 600 } })
  await press('编辑')
  await choose('排程类型', '单次执行')
  await press('保存修改')
  const footerTop = (await page.locator('.modal__footer').boundingBox())!.y
  const messageTop = async () => (await page.getByText('请选择开始日期。').boundingBox())!.y
  await expect.poll(messageTop).toBeLessThan(footerTop - 40)
  expect(await messageTop()).toBeGreaterThan(80)
})
