import { MAIN_ROUTE } from '@test/harness/builds'
import { addressOf, openWeb, type WebOptions } from '@test/harness/web'
import type { Page, Request } from 'playwright-core'
import { vi } from 'vitest'

/**
 * The tight windows get the largest font and a finger's larger controls, the usual ones the usual settings.
 * Axe is slow, so it audits one screen of each theme.
 */
export const Screens = [
  { width: 320, height: 640, theme: 'dark', font: 'lg', touch: true, isAudited: true },
  { width: 390, height: 844, theme: 'light', font: 'md', touch: true },
  { width: 768, height: 1024, theme: 'dark', font: 'lg', touch: true },
  { width: 1440, height: 900, theme: 'light', font: 'md', touch: false, isAudited: true },
]

export type Screen = (typeof Screens)[number]
type Visitor = Awaited<ReturnType<typeof openVisitor>>

/** A walk through a part of the app. Each view says how to reach it from the one before. */
export interface Tour {
  name: string
  start: WebOptions
  views: Record<string, (visitor: Visitor) => Promise<unknown>>
}

export const signedInAt = (query = ''): WebOptions => ({ route: `${MAIN_ROUTE}?${query}`, signedIn: true })

function watchCalls(page: Page) {
  const underWay = new Set<Request>()
  page.on('request', request => underWay.add(request))
  page.on('requestfinished', request => underWay.delete(request))
  page.on('requestfailed', request => underWay.delete(request))
  page.on('framenavigated', frame => frame.url() === 'about:blank' && underWay.clear())
  return underWay
}

/** Playwright's own clock cannot be used: it counts on this process's date being the real one. */
function setPageDate(page: Page, now: number) {
  return page.addInitScript(now => {
    const RealDate = Date
    const shift = now - RealDate.now()
    const shiftedNow = () => RealDate.now() + shift
    globalThis.Date = new Proxy(RealDate, {
      construct: (_, parts) => Reflect.construct(RealDate, parts.length > 0 ? parts : [shiftedNow()]),
      get: (_, key) => (key === 'now' ? shiftedNow : Reflect.get(RealDate, key)),
    })
  }, now)
}

export async function openVisitor({ width, height, theme, font, touch }: Screen, start: WebOptions) {
  let calls!: Set<Request>
  const { page, gateway, close } = await openWeb({
    ...start,
    viewport: { width, height },
    touch,
    reducedMotion: true,
    storage: { 'mirt.ui.theme': theme, 'mirt.ui.font-size': font },
    async beforeStart(app) {
      calls = watchCalls(app.page)
      await setPageDate(app.page, Date.now())
    },
  })
  const isPhone = width < 760
  const find = (role: Parameters<Page['getByRole']>[0], name: string | RegExp) =>
    page.getByRole(role, { name, exact: true }).first()
  const press = (name: string | RegExp) => find('button', name).click()

  return {
    page,
    gateway,
    close,
    isPhone,
    find,
    press,
    tab: (name: string | RegExp) => find('tab', name).click(),
    sees: (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor(),
    escape: () => page.keyboard.press('Escape'),

    /** For what only a phone needs: its drawer, its way back from a detail. */
    async pressOnPhone(name: string) {
      if (isPhone) await press(name)
    },

    async showTooltip(within: string) {
      const chart = page.locator(`${within} .chart-canvas[data-status=ready]:visible`).first()
      // A tooltip goes when its chart is scrolled or drawn anew, which may still be under way.
      await vi.waitFor(async () => {
        await chart.hover({ position: { x: 100, y: 100 } })
        await chart.click()
        await chart.locator('.chart-tooltip').waitFor({ timeout: 3000 })
      }, 60_000)
    },

    async open(route: string) {
      await page.goto('about:blank')
      await page.goto(addressOf(route))
    },

    /** Waits until the answers have come and been drawn. */
    async settle() {
      do {
        await page.waitForFunction(() =>
          [...document.querySelectorAll('[aria-busy=true], .chart-canvas:not([data-status=ready])')].every(element => {
            // Charts further down are drawn only when they come near.
            const { top, bottom } = element.getBoundingClientRect()
            return bottom < 0 || top > innerHeight || !element.checkVisibility({ visibilityProperty: true })
          }),
        )
        await page.evaluate(() => new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn))))
      } while (calls.size > 0)
    },
  }
}
