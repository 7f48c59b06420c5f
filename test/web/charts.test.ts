/*
 * Drives the charts in a browser and judges them by what a user sees: the colours on the canvas,
 * the date in the tooltip, and the size and place of elements. Three tests go through openCharts,
 * which returns once the equity curve is drawn, and then zoom, switch a series, resize or swipe.
 * The last test opens its pages itself, because it watches and blocks the loading of the chart
 * library.
 */
import type { Locator, Page } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import { CHARTS_ROUTE, MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, openWebKit, type WebOptions } from '@test/harness/web'
import { countPixels } from '@test/support/canvasPixels'

/**
 * A canvas has no elements to query, so a drawn series is recognised by counting the pixels that
 * have its red, green and blue values.
 */
const BENCHMARK_BLUE = [0x55, 0x97, 0xe6]
const FIRST_GROUP_BLUE = [0x5b, 0xa9, 0xf6]
const CHART_LIBRARY = /\/assets\/[\w-]*echarts\./

const chartOf = (page: Page, name: string) => page.getByRole('group', { name, exact: true })

async function openCharts(options: WebOptions) {
  const app = await openWebKit({ route: CHARTS_ROUTE, ...options })
  const equity = chartOf(app.page, '净值曲线')
  // The wait comes before the box is measured, so that the gestures are aimed at a chart that is
  // already drawn.
  await expect.poll(() => countPixels(equity, BENCHMARK_BLUE)).toBeGreaterThan(100)
  return { ...app, equity, box: (await equity.boundingBox())! }
}

/** The date at the left edge of the plot tells where the zoom window begins. */
async function firstDateShown(chart: Locator) {
  // Moving away first makes the hover a new mouse movement even if the pointer already rests on
  // that spot. Otherwise the tooltip could still show the date from before a zoom. A date such as
  // 2024/01/02 takes the first ten characters.
  await chart.page().mouse.move(0, 0)
  await chart.hover({ position: { x: 52.4, y: 120 } })
  return (await chart.locator('.chart-tooltip').innerText()).slice(0, 10)
}

describe('charts on the web', () => {
  it('zooms by wheel and slider, and keeps the zoom through a live point', async () => {
    const { page, equity, box } = await openCharts({ viewport: 'desktop' })
    expect(await firstDateShown(equity)).toBe('2024/01/02')
    const tooltip = await equity.locator('.chart-tooltip').innerText()
    expect(tooltip).toContain('<b>中国平安</b> 买入')
    expect(tooltip).toMatch(/另有 3 笔\s+沪深 300 收益率/)

    // Drags the left end of the slider, near the bottom edge of the chart, to the middle. That
    // cuts off the first half of the year, so the window then begins in June.
    await page.mouse.move(box.x + 54, box.y + box.height - 4)
    await page.mouse.down()
    await page.mouse.move(box.x + box.width / 2, box.y + box.height - 4, { steps: 8 })
    await page.mouse.up()
    await expect.poll(() => firstDateShown(equity)).toMatch(/^2024\/06/)

    await equity.hover()
    // The pointer is at the centre of the chart, so zooming in there moves the left edge further
    // on, from June to July or August.
    for (let notch = 0; notch < 3; notch++) await page.mouse.wheel(0, -600)
    await expect.poll(() => firstDateShown(equity)).toMatch(/^2024\/0[78]/)

    const zoomed = await firstDateShown(equity)
    // getContext returns the same object for the same canvas, so replacing fillText on it also
    // catches the chart's own drawing. The handle keeps the counter alive in the page, where the
    // wait below reads it. Without that wait the zoom could be compared before the new point is
    // drawn.
    const redraws = await equity.locator('canvas').evaluateHandle((canvas: HTMLCanvasElement) => {
      const counter = { count: 0 }
      const context = canvas.getContext('2d')!
      const fillText = context.fillText.bind(context)
      context.fillText = (...args) => void (counter.count++, fillText(...args))
      return counter
    })
    await page.getByText('推送新净值').click()
    await page.waitForFunction(counter => counter.count > 0, redraws)
    expect(await firstDateShown(equity)).toBe(zoomed)
  })

  it('draws a card once it is near, switches its series and follows the window', async () => {
    const { page } = await openCharts({ viewport: 'desktop' })
    const excess = chartOf(page, '分组超额收益')
    // The chart must not exist before its card is scrolled near, or the later pixel count would
    // say nothing about drawing on demand.
    expect(await excess.count()).toBe(0)

    const card = page.locator('.chart-card', { hasText: '分组超额收益' })
    await card.scrollIntoViewIfNeeded()
    await expect.poll(() => countPixels(excess, FIRST_GROUP_BLUE)).toBeGreaterThan(100)
    // Enter works the switch by keyboard. Not one pixel of the group's blue may remain afterwards.
    await card.getByRole('button', { name: '第 1 组' }).press('Enter')
    await expect.poll(() => countPixels(excess, FIRST_GROUP_BLUE)).toBe(0)
    await page.getByText('暂无Rank IC 衰减数据').waitFor()
    expect(await accessibilityViolations(page)).toEqual([])

    await page.setViewportSize({ width: 1120, height: 800 })
    const widthOf = async (element: Locator) => Math.round((await element.boundingBox())!.width)
    // The canvas follows the new window size with a delay, so the difference between its width and
    // that of its container is polled until it is 0.
    await expect.poll(async () => (await widthOf(excess.locator('canvas'))) - (await widthOf(excess))).toBe(0)
  })

  it('zooms by pinch, and lets a vertical swipe scroll the page', async () => {
    const { page, context, equity, box } = await openCharts({ viewport: 'phone' })
    const session = await context.newCDPSession(page)
    const [x, y] = [box.x + box.width / 2, box.y + 160]
    // Sends one touchStart at step 0, eight touchMove events, and a touchEnd with no fingers left.
    // The index serves as the id, so a finger keeps its identity from step to step.
    async function gesture(fingersAt: (step: number) => { x: number; y: number }[]) {
      for (let step = 0; step <= 8; step++) {
        const touchPoints = fingersAt(step).map((finger, id) => ({ ...finger, id }))
        await session.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints })
      }
      await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    }

    // Twice the distance leaves the middle half of the year.
    await gesture(step => [-1, 1].map(side => ({ x: x + side * (40 + 5 * step), y })))
    // The fingers start 80 pixels apart and end 160 apart. The half of the year that stays visible
    // begins after its first quarter, hence a date in late March.
    await expect
      .poll(async () => {
        // A tap brings up the tooltip. allInnerTexts gives an empty list instead of waiting when
        // there is none, so the poll simply taps again.
        await equity.tap({ position: { x: 53, y: 120 } })
        return (await equity.locator('.chart-tooltip').allInnerTexts()).join()
      })
      .toMatch(/^2024\/03\/2[6-9]/)

    // One finger moves up by 15 × 8 = 120 pixels. The chart must rise by more than 50, which shows
    // that the page scrolled, and the tooltip must go.
    await gesture(step => [{ x, y: y - 15 * step }])
    await expect.poll(async () => (await equity.boundingBox())!.y).toBeLessThan(box.y - 50)
    await equity.locator('.chart-tooltip').waitFor({ state: 'detached' })
  })

  it('loads the library with the first chart, and again after a failure', async () => {
    const requested: string[] = []
    const main = await openWeb({
      build: 'web-kit',
      signedIn: true,
      // Listening before the app starts also catches its first requests, so the empty list below
      // covers the whole start.
      beforeStart: ({ page }) => page.on('request', request => requested.push(request.url())),
    })
    await main.waitForRoute(MAIN_ROUTE)
    await main.page.getByRole('navigation').first().waitFor()
    expect(requested.filter(url => CHART_LIBRARY.test(url))).toEqual([])

    const { page } = await openWebKit({
      route: CHARTS_ROUTE,
      beforeStart: app => app.page.route(CHART_LIBRARY, route => route.abort()),
    })
    const equity = chartOf(page, '净值曲线')
    await equity.getByText('图表初始化失败，请重试').waitFor()
    // Removes the block by the same pattern that set it. From here on the retry button can really
    // fetch the library.
    await page.unroute(CHART_LIBRARY)
    await equity.getByRole('button', { name: '重试' }).click()
    await expect.poll(() => countPixels(equity, BENCHMARK_BLUE)).toBeGreaterThan(100)
  })
})
