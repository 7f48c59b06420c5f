import { openMainPage, ROTATION_SESSION, type MainPage } from '@test/support/mainPage'
import type { Request } from 'playwright-core'
import { expect, it } from 'vitest'

/** Longer than the pause of the loops below, and shorter than the silence after which the socket is given up. */
const LEAP_MS = 31_000
const PATIENT = { timeout: 45_000 }
/** The sidebar is in sight on every section. */
const OF_SIDEBAR = /sessions\/activity|notifications|wallet|velmoApi\/user/

/** Gives the function that lets time pass and answers what the app asked for meanwhile. */
function watchRequests({ page }: MainPage) {
  const open = new Set<Request>()
  let paths: string[] = []
  page.on('request', request => {
    open.add(request)
    if (request.url().includes('/velmoApi/')) paths.push(new URL(request.url()).pathname)
  })
  page.on('requestfinished', request => open.delete(request))
  page.on('requestfailed', request => open.delete(request))

  return async function leap(): Promise<string[]> {
    // A loop that waits for its answer would pass for one that has stopped.
    await expect.poll(() => open.size, PATIENT).toBe(0)
    paths = []
    await page.clock.fastForward(LEAP_MS)
    // Requests are reported in order, so this one comes after all that the timers made.
    await page.evaluate(() => fetch('/').then(reply => reply.text()))
    return paths
  }
}

async function showPerformance(app: MainPage) {
  await app.goTo('仿真盘')
  await app.page.getByRole('tab', { name: '绩效分析' }).click()
}

it.each<[string, (app: MainPage) => Promise<void>, RegExp[]]>([
  ['the workbench', app => app.press('打开工作区'), [/sandbox$/, /tree\/revisions$/]],
  ['paper trading', showPerformance, [/simulation-accounts/]],
  ['the market', app => app.goTo('行情'), [/market\//]],
])(
  'polls for %s only while it is in sight',
  async (_, show, loops) => {
    const app = await openMainPage(ROTATION_SESSION, { beforeStart: ({ page }) => page.clock.install() })
    const leap = watchRequests(app)
    async function expectPolling() {
      for (const loop of [...loops, OF_SIDEBAR])
        await expect.poll(leap, PATIENT).toContainEqual(expect.stringMatching(loop))
    }

    await show(app)
    await expectPolling()

    await app.setVisibility('hidden')
    await expect.poll(leap, PATIENT).toEqual([])
    await app.setVisibility('visible')
    await expectPolling()

    await app.goTo('定时任务')
    await app.heading('工作日盘前简报').waitFor()
    await expect.poll(async () => (await leap()).filter(path => !OF_SIDEBAR.test(path)), PATIENT).toEqual([])
    await expect.poll(() => app.gateway.market.broker.topics(), PATIENT).toEqual([])
  },
  180_000,
)
