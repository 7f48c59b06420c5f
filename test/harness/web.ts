import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { AxeResults } from 'axe-core'
import type { BrowserContext, Page } from 'playwright-core'
import { inProject } from '../../tools/project'
import { openBrowser, type DeviceOptions } from './browser'
import { existingBuild, KIT_ROUTE, TEST_ORIGIN } from './builds'
import { beginApp, type OpenApp } from './openApps'
import { initialStorage, storedForms, type StartOptions } from './session'

export interface WebOptions extends StartOptions, DeviceOptions {
  build?: 'web' | 'web-kit' | 'web-empty'
  /** Runs before the first address is opened: the place for faults, listeners and init scripts. */
  beforeStart?: (app: WebApp) => unknown
}

export interface WebApp extends OpenApp {
  page: Page
  context: BrowserContext
  /** The route in the address bar, without its query. */
  route(): string
  waitForRoute(route: string): Promise<void>
}

export const addressOf = (route = '') => `${TEST_ORIGIN}/#/${route}`

/** Opens the built web app in Chromium and waits until it has drawn a page. */
export async function openWeb(options: WebOptions = {}): Promise<WebApp> {
  const webRoot = existingBuild(options.build ?? 'web')
  const { app, onClose } = await beginApp(options, webRoot)
  const { context, page, close } = await openBrowser(app, options)
  onClose(close)

  if (options.gateway) await serveBuild(context, webRoot)
  await seedStorage(context, initialStorage('web', app.gateway, options))

  const routeOf = (url: URL) => url.hash.replace(/^#\/|\?.*$/g, '') || 'pages/home/index'
  const web: WebApp = {
    ...app,
    page,
    context,
    route: () => routeOf(new URL(page.url())),
    waitForRoute: route => page.waitForURL(url => routeOf(url) === route),
  }
  await options.beforeStart?.(web)
  await page.goto(addressOf(options.route))
  await page.locator('uni-page-body').waitFor({ state: 'attached' })
  return web
}

/** Opens the page that shows the UI kit; it needs the build "web-kit". */
export function openWebKit(options: WebOptions = {}) {
  return openWeb({ build: 'web-kit', route: KIT_ROUTE, signedIn: true, ...options })
}

/** A gateway that the test brought along may not know the build. */
function serveBuild(context: BrowserContext, webRoot: string) {
  return context.route(
    url => url.origin === TEST_ORIGIN && /^\/($|assets\/|static\/)/.test(url.pathname),
    route => {
      const file = new URL(route.request().url()).pathname.slice(1) || 'index.html'
      return route.fulfill({ path: path.join(webRoot, file) })
    },
  )
}

/** Seeds once, so that a reload finds what the app itself left behind. */
function seedStorage(context: BrowserContext, values: Record<string, unknown>) {
  const entries = storedForms(values)
  if (entries.length === 0) return
  return context.addInitScript(
    ({ entries, origin }) => {
      if (location.origin !== origin || document.cookie.includes('seeded=1')) return
      document.cookie = 'seeded=1'
      for (const [key, text] of entries) localStorage.setItem(key, text)
    },
    { entries, origin: TEST_ORIGIN },
  )
}

const named = (name: string) => `[aria-label="${name}"]`

/**
 * Controls that are named for what they do while they show a value, a state or a whole record, which would make a poor
 * name. Axe wants every shown word in the name; it is overruled for these and holds for all others.
 */
const NAMED_FOR_THEIR_PURPOSE = [
  ...['选择模型与思考强度', '上下文与压缩设置', '新建对话', '打开算力充值入口', '个人中心'].map(named),
  ...['保存参数', '恢复版本', '账单日期范围', '全部标记为已读', '选择年份', '选择月份'].map(named),
  // A day shows "4" and is named by its date; a toggle of the code search shows a sign such as "Aa".
  '.calendar-button.day',
  '.code-search [aria-pressed]',
  '.version__open',
  '[aria-label$="示例说明"]',
  '[aria-label^="切换到下一张"]',
  '.bill',
  '.notification',
]

/** What axe-core finds against WCAG 2.1 A and AA, one line for each element. Expect it to be empty. */
export async function accessibilityViolations(page: Page, within = 'html') {
  if (await page.evaluate(() => !('axe' in window)))
    await page.evaluate(readFileSync(inProject('node_modules/axe-core/axe.min.js'), 'utf8'))
  // Colours measured halfway through a fade would fail the contrast rule by chance.
  await page.waitForFunction(() =>
    document.getAnimations().every(it => it.playState !== 'running' || it.effect?.getTiming().iterations === Infinity),
  )
  const settings = { runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'] }
  const rules = [{ id: 'label-content-name-mismatch', selector: `:not(${NAMED_FOR_THEIR_PURPOSE.join()})` }]
  await page.evaluate(`axe.configure(${JSON.stringify({ rules })})`)
  const { violations } = await page.evaluate<AxeResults>(
    `axe.run(${JSON.stringify(within)}, ${JSON.stringify(settings)})`,
  )
  return violations.flatMap(({ id, nodes }) => nodes.map(node => `${id}: ${node.html} ${node.failureSummary}`))
}
