/** One day of a user, through the interface alone. Each step builds on what the ones before it left. */
import { expect, it } from 'vitest'
import { SIGN_IN_ROUTE } from '@test/harness/builds'
import { SAMPLE_ACCOUNT } from '@test/harness/session'
import { openWeb } from '@test/harness/web'
import { pdfPageTexts, readPoster } from '@test/support/exportedFiles'
import { userOf } from '@test/support/webUser'

/** No longer than the sandbox stays up without work, so the day has one bill for it. */
const DAY_TIMEOUT_MS = 300_000
const PATIENT = { timeout: 30_000 }
const HOLDINGS = { name: '我的持仓.csv', mimeType: 'text/csv', buffer: Buffer.from('代码,数量\n600036.SH,1200\n') }
const STRATEGY = '龙头动量轮动'
const VERSION = '五十万本金'
const REPORT = '每日收盘复盘'
/**
 * Has to equal what the gateway gives the account at the start, as findBills takes the day's bills
 * off it.
 */
const OPENING_BALANCE = 12_860.5

/**
 * Gives the steps one object with the app's handles, the user's actions and the helpers below.
 * Steps read isPhone only where the two layouts need different presses.
 */
async function beginDay(viewport: 'phone' | 'desktop') {
  const app = await openWeb({ viewport })
  // A task that fell due by the real clock would add its bill to the day's.
  app.gateway.schedules.close()
  const user = userOf(app.page)
  const isPhone = viewport === 'phone'

  async function goTo(section: string | RegExp) {
    if (isPhone) await user.press('打开导航')
    await user.press(section)
  }

  return {
    ...app,
    ...user,
    isPhone,
    goTo,
    // Takes the first visible match anywhere on the page. A string matches as a part of the text,
    // a RegExp as written.
    sees: (text: string | RegExp) => app.page.getByText(text).filter({ visible: true }).first().waitFor(),
    showTab: (name: string | RegExp) => app.page.getByRole('tab', { name, exact: true }).click(),
  }
}

type Day = Awaited<ReturnType<typeof beginDay>>

async function signIn({ field, press }: Day) {
  await field('手机号码').fill(SAMPLE_ACCOUNT.phone)
  await field('密码').fill(SAMPLE_ACCOUNT.password)
  await press('登录')
}

async function askForStrategy({ page, gateway, button, field, press, pick, sees }: Day) {
  await field('消息内容').fill('参考我的持仓，写一个动量策略并回测')
  await pick('添加文件', HOLDINGS)
  // The button to remove the file shows that it is attached. Sent sooner, the message could go
  // without it.
  await button(new RegExp(`^移除.*${HOLDINGS.name}`)).waitFor()

  // Only a run that the user is watching opens what it makes, so the agent waits for its audience.
  gateway.conversation.pause()
  // Keeps the run from ending until letRunEnd is called, so the strategy has to appear in the
  // panel while the run is still under way.
  const letRunEnd = gateway.conversation.holdBeforeEnd()
  await press('发送')
  await button(`打开 ${HOLDINGS.name}`).waitFor()
  // The channel names are joined into one text, and a word in it that begins with run shows that
  // the page has subscribed. Only then may the paused script go on.
  await expect.poll(() => gateway.realtime.channels.join(), PATIENT).toMatch(/\brun/)
  gateway.conversation.resume()
  await page.locator('.research').getByText(STRATEGY).filter({ visible: true }).first().waitFor()
  letRunEnd()
  await button('查看运行详情').waitFor()
  await sees('策略回测完成')
}

async function backtestWithLessMoney({ field, press, showTab, sees }: Day) {
  await showTab('参数设置')
  await field('初始资金').fill('500000')
  await press('运行回测')
  // This amount tells the new backtest from the one the agent ran, which ended with the same words
  // of completion.
  await sees('初始资金 ¥500,000.00')
  await sees('策略回测完成')
}

async function saveVersion({ field, press, sees }: Day) {
  await press('保存为版本')
  // startPaperTrading looks for this name behind v1, so it has to be the first version saved.
  await field('版本名称').fill(VERSION)
  await press('保存版本')
  await sees('版本已保存')
}

async function exportAndShare({ page, press, download, isPhone }: Day) {
  const report = await download('导出 PDF')
  // The pages are joined, so the name may stand on any of them.
  expect((await pdfPageTexts(report.bytes)).join('')).toContain(STRATEGY)

  await press('分享策略回测结果')
  // The link is read out of the downloaded picture and must be the one that the dialog shows as
  // text.
  const { link } = await readPoster(page, (await download('下载图片')).bytes)
  await page.getByRole('dialog').getByText(link!).waitFor()
  await press('关闭分享')
  // The next step begins at the navigation button, which a phone shows only with the workbench out
  // of the way.
  if (isPhone) await press('收起工作区')
}

async function startPaperTrading({ page, button, field, press, choose, goTo, sees }: Day) {
  await goTo('仿真盘')
  await press('新建')
  await choose('绑定策略', `股票 · ${STRATEGY}`)
  // Nothing here picks a version: the form has to fill it in once the strategy is chosen, and the
  // account is created only after that.
  await page.getByRole('combobox', { name: '运行版本' }).getByText(`v1 · ${VERSION}`).waitFor()
  await field('仿真盘名称').fill('动量试盘')
  await press('创建仿真盘')
  await press('启动')
  await button('停止').waitFor()
  await page.getByRole('tab', { name: '策略源码' }).click()
  await sees('rebalance_days')
}

async function lookAtQuote({ page, field, press, goTo }: Day) {
  await goTo('行情')
  await field('搜索证券').fill('招商银行')
  await press(/^招商银行/)
  await page.locator('.quote').getByText('600036.SH').waitFor()
  // Asks for digits with two decimals, so an empty price or a dash does not pass.
  await page.locator('.quote__price', { hasText: /\d+\.\d\d/ }).waitFor()
  await page.locator('.market .chart-canvas[data-status=ready]').waitFor()
}

async function scheduleDailyReport({ page, gateway, field, press, goTo, sees }: Day) {
  // A locator is resolved at each use, so it can be made before the task exists.
  const card = page.locator('.schedules').getByRole('listitem').filter({ hasText: REPORT })
  await goTo('定时任务')
  await press('新建任务')
  await field('任务名称').fill(REPORT)
  await field(/^定时发送内容/).fill('写一份今天的复盘报告')
  await press('创建任务')
  await card.getByText(/^每天 08:00/).waitFor()

  await card.getByRole('button', { name: '立即运行' }).click()
  await sees('执行请求已排队')
  // The run must be over before its result is opened, and before findBills expects a bill for it.
  await gateway.conversation.whenIdle()
  await card.getByRole('button', { name: '执行记录' }).click()
  await card.getByRole('button', { name: '查看对话结果' }).first().click()
  await sees('写一份今天的复盘报告')
}

/** Two turns and two backtests are paid. The sandbox is still up, so its bill is open. */
async function findBills({ page, button, goTo, isPhone, press, sees }: Day) {
  await goTo('个人中心')
  await page.locator('.bill').first().waitFor()
  // Only the five bills at the top are compared, so others may follow below them.
  const bills = (await page.locator('.bill').allInnerTexts()).slice(0, 5)
  expect(bills.map(bill => bill.split('\n')[0])).toEqual([
    '会话运行扣费',
    '策略回测运行扣费',
    '会话运行扣费',
    '策略回测运行扣费',
    '沙箱运行扣费',
  ])
  // A bill that states no 本次扣费 counts as 0, so 本次扣费：1.25 beside such a bill gives 1.25.
  const paid = bills.reduce((sum, bill) => sum + Number(/本次扣费：([\d.]+)/.exec(bill)?.[1] ?? 0), 0)
  expect(paid).toBeGreaterThan(0)

  // The balance is read every 30 s, and at the start.
  await page.reload()
  if (isPhone) await press('打开导航')
  // Drops all but digits and the point, so 12,858.25 算力 becomes 12858.25. The pattern finds the
  // balance only from 12,000.00 to 12,999.99.
  const balance = async () => Number((await page.getByText(/^12,\d{3}\.\d\d 算力$/).innerText()).replace(/[^\d.]/g, ''))
  // One decimal place allows a difference below 0.05, which leaves room for the rounding of the
  // figures shown.
  await expect.poll(balance, PATIENT).toBeCloseTo(OPENING_BALANCE - paid, 1)
  // The count is part of the name, so the button is found only when the day has left seven unread.
  await press('通知中心，7 条未读')
  await sees('策略回测任务已结算')
  await press('全部标记为已读')
  // An unread entry has a button whose name ends in these words. Once even the first match is
  // gone, none is left.
  await button(/点击标记为已读$/)
    .first()
    .waitFor({ state: 'detached' })
  await press(isPhone ? '返回' : '关闭通知中心')
}

async function leave({ goTo, signOut, waitForRoute }: Day) {
  await goTo('个人中心')
  await signOut()
  await waitForRoute(SIGN_IN_ROUTE)
}

it.each(['phone', 'desktop'] as const)(
  'goes from a file to a paper-traded strategy and to the bills for it, on a %s',
  async viewport => {
    const day = await beginDay(viewport)
    await signIn(day)
    await askForStrategy(day)
    await backtestWithLessMoney(day)
    await saveVersion(day)
    await exportAndShare(day)
    await startPaperTrading(day)
    await lookAtQuote(day)
    await scheduleDailyReport(day)
    await findBills(day)
    await leave(day)
  },
  DAY_TIMEOUT_MS,
)
