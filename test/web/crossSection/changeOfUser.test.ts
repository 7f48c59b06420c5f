/*
 * Leaves the traces of one user all over the app, ends that session by sign-out or by a 401, and
 * lets a second user sign in on the same page. The second walks the same sections, and each must
 * ask the gateway again. TRACES lists the texts that would give the first user away. They are
 * looked for in the page while the second user is there, and in both web storages at the end.
 */
import { SAMPLE_PASSWORD, SampleUsers } from '@gateway/accounts/accounts'
import { SampleFactors, SampleStrategies } from '@gateway/research/samples'
import { openMainPage, ROTATION_SESSION, type MainPage } from '@test/support/mainPage'
import { expect, it } from 'vitest'

const [first, second] = SampleUsers
const DRAFT = '还没发出的想法'
const SEARCH = '600519'

/** Each section, something of the first user's that it shows, and the call that fills it. */
const SECTIONS = [
  ['因子库', SampleFactors.formula.title, 'GET factors'],
  ['策略库', SampleStrategies.futures.title, 'GET strategies'],
  ['仿真盘', '螺纹钢趋势仿真', 'GET simulation-accounts'],
  ['定时任务', '工作日盘前简报', 'GET schedules'],
  ['个人中心', '沙箱运行扣费', 'GET billing/entries'],
] as const
const TRACES = [first.name, DRAFT, '行业ETF动量轮动', 'momentum.py', '12,860', ...SECTIONS.map(([, trace]) => trace)]

async function expire({ page, gateway, goTo }: MainPage) {
  // The walk before this ends on another section, so going to 定时任务 asks for the schedules anew and
  // meets the 401.
  gateway.faults.answer('GET schedules', 401)
  await goTo('定时任务')
  await page.getByRole('textbox', { name: '手机号码' }).waitFor()
}

it.each([
  ['signs out', (app: MainPage) => app.signOut()],
  ['is signed out by the server', expire],
])(
  'leaves the next user nothing of one who %s',
  async (_, leave) => {
    const app = await openMainPage(ROTATION_SESSION)
    const { page, gateway, goTo, press, composer } = app
    const marketSearch = page.getByRole('main').getByRole('textbox')

    await composer.fill(DRAFT)
    await press('打开工作区')
    await page.getByRole('tab', { name: 'momentum.py' }).click()
    await page.getByRole('separator', { name: '调整工作区导航宽度' }).press('ArrowRight')
    await goTo('行情')
    await marketSearch.fill(SEARCH)
    for (const [section, trace] of SECTIONS) {
      await goTo(section)
      // Proves that the trace was really on screen, without which its later absence would mean
      // nothing.
      await page.getByRole('main').getByText(trace, { exact: true }).filter({ visible: true }).first().waitFor()
    }

    await leave(app)
    await page.getByRole('textbox', { name: '手机号码' }).fill(second.phone)
    await page.getByRole('textbox', { name: '密码', exact: true }).fill(SAMPLE_PASSWORD)

    // Also what shows for a moment only, before the second user's answers have come.
    const seenTraces = await page.evaluateHandle(traces => {
      // The handle keeps this set alive in the page, so the observer goes on adding to it after
      // the call returns. A text that comes and goes stays in the set.
      const seen = new Set<string>()
      const look = () => traces.filter(trace => document.body.textContent?.includes(trace)).forEach(seen.add, seen)
      new MutationObserver(look).observe(document.body, { subtree: true, childList: true, characterData: true })
      return seen
    }, TRACES)
    // Emptied in place, so that calls of the first user neither satisfy the polls below nor fail
    // the check of the uid header.
    gateway.log.length = 0
    await page.keyboard.press('Enter')

    expect(await composer.inputValue()).toBe('')
    await goTo('行情')
    expect(await marketSearch.inputValue()).toBe('')
    for (const [section, , call] of SECTIONS) {
      await goTo(section)
      await expect.poll(() => gateway.requests(call), { timeout: 30_000 }).not.toEqual([])
    }
    await app.heading(second.name).waitFor()

    expect(await seenTraces.evaluate(seen => [...seen])).toEqual([])
    expect(gateway.log.filter(call => call.headers.uid === String(first.id))).toEqual([])
    // A Storage is serialized as its keys with their values, so the search covers both.
    const stored = await page.evaluate(() => JSON.stringify([localStorage, sessionStorage]))
    expect([`:${first.id}`, 'session-2', ...TRACES].filter(trace => stored.includes(trace))).toEqual([])
  },
  180_000,
)
