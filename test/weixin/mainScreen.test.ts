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
      .findAll(
        '.chat, .placeholder__title, .schedules .header__title, .simulation__title, .page__title, .rail__name, .library .header__title, .frame .header__title',
      )
      .filter(isShown)
      .map(title => (title.matches('.chat') ? '对话工作台' : title.textContent?.trim()))
  return {
    ...app,
    press: async (label: string) => app.tap(await app.findByAttribute('aria-label', label)),
    shows: (...titles: string[]) => expect.poll(shownTitles, { timeout: 30_000 }).toEqual(titles),
  }
}

it('creates a section at its first visit and shows one at a time', async () => {
  const app = await openMain(MAIN)
  await app.shows('对话工作台')
  expect(app.findAll('.workspace__stage')).toHaveLength(1)

  for (const name of ['因子库', '策略库', '仿真盘', '行情', '定时任务']) {
    await app.press('打开导航')
    await app.tap(app.findAll('.section-button').find(button => button.textContent?.trim() === name)!)
    await app.shows(name === '行情' ? 'Mirt 行情' : name)
  }
  await app.press('通知中心，3 条未读')
  await app.shows('通知中心')
  await app.press('返回')
  await app.shows('定时任务')
})

it('follows a shared conversation with each request once, and opens and closes its workbench', async () => {
  const app = await openMain(SESSION_LINK)
  await app.press('打开工作区')
  await app.shows('对话工作台', '行业ETF动量轮动')
  const calls = app.gateway.log.map(call => `${call.method} ${call.path}`).filter(call => !call.endsWith('/activity'))
  expect(calls).toEqual([...new Set(calls)])

  await app.tapText('momentum.py')
  await app.waitForText('momentum_rank')
  await app.shows('对话工作台')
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
