import { openWeixin } from '@test/harness/weixin'
import { expect, it } from 'vitest'

const MAIN = 'pages-sub/next/index'
const SESSION_LINK = `${MAIN}?section=chat&session_id=session-2`

async function openMain(route: string) {
  const app = await openWeixin({ route, signedIn: true })

  function isShown(element: Element | null): boolean {
    if (!element) return true
    const isHidden = app.attribute(element, 'hidden') || element.matches('.document--hidden')
    return !isHidden && isShown(element.parentElement)
  }

  const shownTitles = () =>
    app
      .findAll('.placeholder__title')
      .filter(isShown)
      .map(title => title.textContent)
  return {
    ...app,
    press: async (label: string) => app.tap(await app.findByAttribute('aria-label', label)),
    shows: (...titles: string[]) => expect.poll(shownTitles, { timeout: 30_000 }).toEqual(titles),
  }
}

it('creates a section at its first visit and shows one at a time', async () => {
  const app = await openMain(MAIN)
  await app.shows('对话工作台')
  expect(app.findAll('.placeholder')).toHaveLength(1)

  for (const name of ['因子库', '策略库', '仿真盘', '行情', '定时任务']) {
    await app.press('打开导航')
    await app.tap(app.findAll('.section-button').find(button => button.textContent?.trim() === name)!)
    await app.shows(name)
  }
  await app.press('通知中心，3 条未读')
  await app.shows('账单通知')
  await app.tapText('返回')
  await app.shows('定时任务')
})

it('follows a shared conversation with each request once, and opens and closes its workbench', async () => {
  const app = await openMain(SESSION_LINK)
  await app.press('打开工作区')
  await app.shows('对话工作台', '策略库')
  const calls = app.gateway.log.map(call => `${call.method} ${call.path}`).filter(call => !call.endsWith('/activity'))
  expect(calls).toEqual([...new Set(calls)])

  await app.tapText('momentum.py')
  await app.shows('对话工作台', '文件')
  await app.press('关闭工作区遮罩')
  await app.shows('对话工作台')
  expect(app.share()).toEqual({ title: 'Mirt 对话工作台', path: `/${SESSION_LINK}` })
})

it('passes on a shared strategy as it came', async () => {
  const link = `${MAIN}?section=strategies&strategy_id=team%3A1`
  const app = await openMain(link)
  await app.shows('策略库')
  expect(app.share()).toEqual({ title: '查看 Mirt 策略', path: `/${link}` })
})

it('notices on its return to the foreground that the credential is no longer accepted', async () => {
  const app = await openMain(MAIN)
  await app.shows('对话工作台')
  app.hide()
  app.gateway.accounts.revokeTokens()
  app.show()
  await app.waitForRoute('pages-sub/login/account')
})
