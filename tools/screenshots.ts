/** Takes the README's pictures from the test build of the web app: `npx tsx tools/screenshots.ts`. */
import type { Page } from 'playwright-core'
import { openWeb, type WebApp, type WebOptions } from '../test/harness/web'
import { userOf } from '../test/support/webUser'
import { inProject } from './project'

const MAIN = 'pages-sub/next/index'
const DARK = { 'mirt.ui.theme': 'dark' }
/** Charts have no sign that their first animation is over. */
const SETTLE_MS = 1500

/**
 * Opens a fresh app for each picture and closes it even when arranging fails. The options come
 * last in the spread, so they can replace the default route. Without a file name nothing is
 * written and the caller only gets the image bytes.
 */
async function picture(options: WebOptions, arrange: (app: WebApp) => Promise<unknown>, file?: string) {
  const app = await openWeb({ route: MAIN, signedIn: true, ...options })
  try {
    await arrange(app)
    // Keeps a hover effect from the last click out of the picture.
    await app.page.mouse.move(0, 0)
    await app.page.waitForTimeout(SETTLE_MS)
    return await app.page.screenshot({ animations: 'disabled', path: file && inProject(`docs/${file}`) })
  } finally {
    await app.close()
  }
}

const chartIsDrawn = (page: Page) => page.locator('.chart-canvas[data-status=ready]:visible').first().waitFor()

const chat: WebOptions = {
  gatewayOptions: { agentPaceMs: 60 },
  beforeStart: ({ gateway }) => gateway.settings.setConfig(1001, { model_id: 'acme-1', thinking_level: undefined }),
}

const market: WebOptions = { route: `${MAIN}?section=market`, storage: DARK }

async function showDailyBars({ page }: WebApp) {
  const { press } = userOf(page)
  await press(/^招商银行/)
  await page.locator('.quote').getByText('600036.SH').waitFor()
  await press('日K')
  // The digit is required, so the label alone does not end the wait.
  await page.getByText(/^DEA: -?\d/).waitFor()
}

async function ask({ page }: WebApp, ...questions: string[]) {
  const { button, field, press } = userOf(page)
  for (const [index, question] of questions.entries()) {
    await field('消息内容').fill(question)
    await press('发送')
    // Waits for one more such button per question: the second question is sent only once the first
    // has its button, at index 0.
    await button('查看运行详情').nth(index).waitFor()
  }
  // A focused field would show its focus style in the picture.
  await field('消息内容').blur()
}

await picture(
  { ...chat, viewport: { width: 1600, height: 1000 }, scale: 1.25 },
  async app => {
    await ask(app, '最近的盘面怎么看？', '写一个行业ETF动量轮动策略并回测')
    await userOf(app.page).press('收起工作区导航')
    await chartIsDrawn(app.page)
  },
  'research.png',
)

await picture({ ...market, viewport: { width: 1600, height: 1000 }, scale: 1.25 }, showDailyBars, 'market.png')

const phone = { viewport: 'phone', scale: 2 } as const
/**
 * The three are taken one after another, and stay in memory for the row of phones below.
 */
const screens = [
  await picture({ ...phone, ...chat }, ({ page }) => page.getByText('完整说明').first().waitFor()),
  await picture({ ...phone, route: `${MAIN}?section=trading&account_id=sim_fut1` }, ({ page }) => chartIsDrawn(page)),
  await picture({ ...phone, ...market }, showDailyBars),
]

// Uses the app's browser page only as a canvas: the app is left, and the three screenshots are
// laid out side by side in its place.
await picture(
  { viewport: { width: 1330, height: 924 }, scale: 1.5 },
  async ({ page }) => {
    const frame = 'width:390px;border-radius:28px;box-shadow:0 0 0 1px #0002,0 8px 24px #0002'
    const images = screens.map(png => `<img style="${frame}" src="data:image/png;base64,${png.toString('base64')}">`)
    await page.goto('about:blank')
    // Three images of 390, two gaps of 40 and two margins of 40 make 1330, the width of the
    // viewport. Change them together.
    await page.setContent(`<body style="display:flex;gap:40px;margin:40px;background:#e9e9e6">${images.join('')}`)
  },
  'phones.png',
)
