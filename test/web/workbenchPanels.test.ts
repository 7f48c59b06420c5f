/*
 * Works through the panels beside a conversation, the strategy library and the sandbox status, by
 * mouse, keyboard and touch. openWorkbench signs in, enters a conversation and opens the
 * workspace, so each test starts with the panels at hand. Besides the visible result, the tests
 * check the requests at the gateway and, through focused, where the keyboard focus goes when
 * something closes.
 */
import { expect, it } from 'vitest'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { userOf } from '@test/support/webUser'

async function openWorkbench(options: WebOptions = {}) {
  const app = await openWeb({ signedIn: true, ...options })
  const { page } = app
  const { button } = userOf(page)
  await page.getByLabel('消息内容').waitFor()
  // With touch the list of conversations is reached through the navigation, which has to be opened
  // first.
  if (options.touch) await button('打开导航').click()
  await page.getByText('行业ETF动量轮动').click()
  await button('打开工作区').click()
  // Names the focused element by its label, so the search button and the search field, whose
  // labels differ, can be told apart.
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))
  return { ...app, button, focused }
}

it('searches a library, and opens and references its items by mouse and keyboard', async () => {
  const { page, gateway, button, focused } = await openWorkbench()
  const rows = page.getByRole('group', { name: '策略库列表' }).getByRole('button')
  await button('搜索策略库').click()
  await expect.poll(focused).toBe('搜索策略库标题、描述、代码')
  await page.keyboard.type('螺纹')
  await page.getByRole('combobox', { name: '筛选策略库市场' }).click()
  await page.getByRole('option', { name: '期货' }).click()
  // Typing and filtering can each cause a request, so only the latest one has to carry both
  // conditions.
  await expect
    .poll(() => gateway.requests('GET strategies').pop()?.query)
    .toEqual({ limit: '30', q: '螺纹', market: 'future' })
  await expect.poll(() => rows.count()).toBe(1)
  expect(await accessibilityViolations(page, '.library')).toEqual([])

  await rows.click()
  await page.getByRole('tab', { name: '螺纹钢趋势', selected: true }).waitFor()
  expect(await rows.getAttribute('aria-current')).toBe('page')

  await page.getByLabel('搜索策略库标题、描述、代码').press('Escape')
  // Closing the search must hand the focus back to the button that opened it.
  await expect.poll(focused).toBe('搜索策略库')
  await button('打开策略 双均线策略').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '引用到对话' }).click()
  await page.locator('.composer').getByText('双均线策略').waitFor()
})

it('references an item by a long press, whose end opens nothing', async () => {
  const { page, button } = await openWorkbench({ viewport: 'phone', touch: true })
  await page.getByRole('tab', { name: '文件', exact: true }).tap()
  const row = button('打开策略 双均线策略')
  // The trial brings the row into view without tapping it. The box is measured afterwards, as
  // scrolling would make it wrong.
  await row.tap({ trial: true })
  const { x, y } = (await row.boundingBox())!
  // Playwright's tap lifts the finger at once. The raw touch events keep it down until the menu
  // has appeared.
  const finger = await page.context().newCDPSession(page)
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 40, y: y + 20 }] })
  const offer = page.getByRole('menuitem', { name: '引用到对话' })
  await offer.waitFor()
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  // The menu must have survived the lifting of the finger, which could also have counted as a tap
  // on the row.
  await offer.tap()
  await page.locator('.composer').getByText('双均线策略').waitFor()
})

it('prewarms the sandbox, sets its idle time and sees it follow a run', async () => {
  const { page, gateway, button, focused } = await openWorkbench()
  const chip = page.getByRole('group', { name: '沙箱状态' })
  await chip.getByText('沙箱未启动').waitFor()
  await button('沙箱状态与资源').click()
  gateway.faults.answer('POST sandbox/prewarm', 503, { detail: { code: 'busy', message: '资源紧张' } })
  await button('预热环境').click()
  await chip.getByRole('alert').waitFor()
  await button('预热环境').click()
  await chip.getByText(/^空闲关闭倒计时 4 分钟/).waitFor()
  // Index 1 is the second attempt, since the refused one is recorded too.
  expect(gateway.requests('POST sandbox/prewarm')[1].body).toEqual({
    session_id: expect.any(String),
    model_id: 'claude-test',
  })
  expect(await accessibilityViolations(page, '.sandbox')).toEqual([])

  await button('沙箱设置').click()
  await button('1 分钟').press('Enter')
  await chip.getByText('空闲回收设置已保存').waitFor()
  expect(gateway.sandbox.statusOf(1001).idle_seconds).toBe(60)
  await page.keyboard.press('Escape')
  await expect.poll(focused).toBe('沙箱设置')

  // The run is kept from ending, so that the running state lasts long enough to be seen.
  const release = gateway.conversation.holdBeforeEnd()
  await page.getByLabel('消息内容').fill('你好')
  await page.keyboard.press('Enter')
  await chip.getByText('沙箱运行中').waitFor()
  release()
  // The countdown now shows seconds instead of minutes, because the idle time was set to 60
  // seconds above.
  await chip.getByText(/^空闲关闭倒计时 \d+ 秒/).waitFor()
})
