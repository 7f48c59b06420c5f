import { MAIN_ROUTE } from '@test/harness/builds'
import type { StartOptions } from '@test/harness/session'
import { readingTime } from '@test/support/readingTime'
import { openScreen, type Place, type Screen } from './screens'

type Visitor = Awaited<ReturnType<typeof openVisitor>>

/** A walk through a part of the app, the same in every build. Each view says how to reach it from the one before. */
export interface Tour {
  name: string
  start: StartOptions
  views: Record<string, (visitor: Visitor) => Promise<unknown>>
}

export const signedInAt = (query = ''): StartOptions => ({ route: `${MAIN_ROUTE}?${query}`, signedIn: true })

/** Natively the name of a field stays at the element around it. */
const INSIDE_NATIVE_ELEMENTS: Partial<Record<Parameters<Place['getByRole']>[0], string>> = {
  textbox: 'input, textarea',
  slider: '.uni-slider-wrapper',
}

export async function openVisitor(screen: Screen, start: StartOptions) {
  const { app, place, drawn, platformFaults } = await openScreen(screen, start)
  const { page, callsUnderWay } = app
  const isPhone = screen.width < 760

  function find(role: Parameters<Place['getByRole']>[0], name: string | RegExp) {
    const named = place.getByRole(role, { name, exact: true })
    if (screen.build === 'web') return named.first()
    const inside = INSIDE_NATIVE_ELEMENTS[role]
    if (screen.build === 'native' && inside) return place.getByLabel(name, { exact: true }).locator(inside).first()
    // Outside the web a control's title becomes its name.
    return named.or(place.getByRole(role).filter({ has: place.getByText(name, { exact: true }) })).first()
  }
  const press = (name: string | RegExp) => find('button', name).click()

  /** A phone has no Escape key: the layer on top has a button for it, or closes by a tap beside it. */
  async function closeLayer() {
    const layers = place.locator('[role=dialog], [role=menu], [role=listbox]').filter({ visible: true })
    if ((await layers.count()) === 0) return
    const layer = (await layers.last().elementHandle())!
    const button = layers
      .last()
      .getByRole('button', { name: /^(关闭|取消)/ })
      .first()
    if (await button.isVisible()) await button.click()
    else await page.mouse.click(screen.width - 5, 95)
    await layer.waitForElementState('hidden')
  }

  return {
    page: place,
    isPhone,
    find,
    press,
    tab: (name: string | RegExp) => find('tab', name).click(),
    sees: (text: string | RegExp) => place.getByText(text).filter({ visible: true }).first().waitFor(),
    escape: () => (screen.build === 'web' ? page.keyboard.press('Escape') : closeLayer()),
    drawn,
    close: app.close,
    platformFaults,
    screenshot: (path: string) => page.screenshot({ path, animations: 'disabled' }),

    /** For what only a phone needs: its drawer, its way back from a detail. */
    async pressOnPhone(name: string) {
      if (isPhone) await press(name)
    },

    async unfoldAll(name: RegExp) {
      const folded = place.getByRole('button', { name, expanded: false })
      while ((await folded.count()) > 0) {
        const button = (await folded.first().elementHandle())!
        await button.dispatchEvent('click')
        await button.evaluate(async element => {
          while (element.isConnected && element.getAttribute('aria-expanded') === 'false')
            await new Promise(requestAnimationFrame)
        })
      }
    },

    async showTooltip(within: string) {
      const chart = place.locator(`${within} .chart-canvas[data-status=ready]`).filter({ visible: true }).first()
      const tooltip = chart.locator('.chart-tooltip')
      // It goes when its chart is scrolled or drawn anew, which may still be under way.
      for (let tries = 0; tries < 10 && !(await tooltip.isVisible()); tries++) {
        await chart.hover({ position: { x: 100, y: 100 } })
        await (screen.touch ? chart.tap() : chart.click())
        await tooltip.waitFor({ timeout: 3000 }).catch(() => {})
      }
      await tooltip.waitFor()
    },

    /** Waits until the answers have come and been drawn, and the user may press what has come up. */
    async settle() {
      await readingTime()
      do {
        const view = await drawn()
        await view.waitForFunction(() =>
          [...document.querySelectorAll('[aria-busy=true], .chart-canvas:not([data-status=ready])')].every(element => {
            // Charts further down are drawn only when they come near.
            const { top, bottom } = element.getBoundingClientRect()
            return bottom < 0 || top > innerHeight || !element.checkVisibility({ visibilityProperty: true })
          }),
        )
        await view.evaluate(() => new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn))))
      } while (callsUnderWay.size > 0)
    },
  }
}
