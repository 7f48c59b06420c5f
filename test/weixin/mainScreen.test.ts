/*
 * Drives the signed-in main screen through its sections, its workbench and its sharing, and ends
 * with a revoked credential. Each test enters through openMain, which opens a route and adds shows
 * to the app. That check polls the visible titles until they equal the given list exactly, so it
 * also proves that none of the other titles it looks for is in sight.
 */
import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { expect, it } from 'vitest'

const SESSION_LINK = `${MAIN_ROUTE}?section=chat&session_id=session-2`

async function openMain(route: string) {
  const app = await openWeixin({ route, signedIn: true })

  // An element counts as shown only if neither it nor an ancestor is hidden; the climb ends with
  // true above the root.
  function isShown(element: Element | null): boolean {
    if (!element) return true
    const isHidden = app.attribute(element, 'hidden') || element.matches('.document--hidden')
    return !isHidden && isShown(element.parentElement)
  }

  const shownTitles = () =>
    app
      .findAll(
        '.chat, .schedules .screen-heading__title, .simulation .screen-heading__title, .page__title, .rail__name, .library .screen-heading__title, .frame .header__title',
      )
      .filter(isShown)
      .map(title => (title.matches('.chat') ? '对话工作台' : title.textContent?.trim()))
  return {
    ...app,
    shows: (...titles: string[]) => expect.poll(shownTitles, { timeout: 30_000 }).toEqual(titles),
  }
}

it('creates a section at its first visit and shows one at a time', async () => {
  const app = await openMain(MAIN_ROUTE)
  await app.shows('对话工作台')
  expect(app.findAll('.workspace__stage')).toHaveLength(1)

  for (const name of ['因子库', '策略库', '仿真盘', '行情', '定时任务']) {
    await app.tapLabel('打开导航')
    await app.tap(app.findAll('.section-button').find(button => button.textContent?.trim() === name)!)
    await app.shows(name === '行情' ? 'Mirt 行情' : name)
  }
  await app.tapLabel('通知中心，3 条未读')
  await app.shows('通知中心')
  await app.tapLabel('返回')
  await app.shows('定时任务')
})

it('follows a shared conversation with each request once, and opens and closes its workbench', async () => {
  const app = await openMain(SESSION_LINK)
  await app.tapLabel('打开工作区')
  await app.shows('对话工作台', '行业ETF动量轮动')
  const calls = app.gateway.log.map(call => `${call.method} ${call.path}`).filter(call => !call.endsWith('/activity'))
  // A Set drops repeats and keeps the order, so the two lists match only if no call was made
  // twice. Calls ending in /activity are left out and may repeat.
  expect(calls).toEqual([...new Set(calls)])

  await app.tapText('momentum.py')
  await app.waitForText('momentum_rank')
  await app.shows('对话工作台')
  await app.tapLabel('关闭工作区遮罩')
  await app.shows('对话工作台')
  expect(app.share()).toEqual({ title: 'Mirt 对话工作台', path: `/${SESSION_LINK}` })
})

it('passes on a shared strategy as it came', async () => {
  // The id contains an encoded colon, and the shared path must still carry it as %3A.
  const link = `${MAIN_ROUTE}?section=strategies&strategy_id=team%3A1`
  const app = await openMain(link)
  await app.shows('策略库')
  expect(app.share()).toEqual({ title: '查看 Mirt 策略', path: `/${link}` })
})

it('notices on its return to the foreground that the credential is no longer accepted', async () => {
  const app = await openMain(MAIN_ROUTE)
  await app.shows('对话工作台')
  app.hide()
  // Revoked while the app is hidden, so the return is what has to bring it to light.
  app.gateway.accounts.revokeTokens()
  app.show()
  await app.waitForRoute(SIGN_IN_ROUTE)
})
