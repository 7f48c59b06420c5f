/** For tests of the built web app that cross from one section into another. */
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeb, type WebOptions } from '@test/harness/web'
import { userOf } from './webUser'

/** Its workbench holds a file and the rotation strategy, which asks for that conversation's backtest. */
export const ROTATION_SESSION = 'session_id=session-2'

export async function openMainPage(query: string, options: WebOptions = {}) {
  const app = await openWeb({ route: `${MAIN_ROUTE}?${query}`, signedIn: true, reducedMotion: true, ...options })
  const { page } = app
  const user = userOf(page)
  return {
    ...app,
    ...user,
    /** Fails when several buttons have the name. */
    press: (name: string | RegExp) => user.button(name).click(),
    goTo: (name: string | RegExp) => page.getByRole('navigation').getByRole('button', { name, exact: true }).click(),
    composer: user.field('消息内容'),
    workbench: page.getByLabel('通用工作台'),
  }
}

export type MainPage = Awaited<ReturnType<typeof openMainPage>>

/** Selectors: the header of the open factor or strategy, and a button that only an open tuning has. */
export const titled = (title: string) => `.research .header__title:has-text("${title}")`
export const TUNING = 'role=button[name="引用调优"]'
