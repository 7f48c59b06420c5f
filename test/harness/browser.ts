import { chromium, type Browser } from 'playwright-core'
import { findChromium } from '../../tools/chromium.mjs'
import { TEST_HOST } from './builds'
import { startHostProxy } from './hostProxy'
import type { OpenApp } from './openApps'

const VIEWPORTS = {
  phone: { width: 390, height: 844 },
  tablet: { width: 820, height: 1180 },
  desktop: { width: 1440, height: 900 },
}

export interface DeviceOptions {
  viewport?: keyof typeof VIEWPORTS | { width: number; height: number }
  /** By default only the "phone" viewport has a touch screen. */
  touch?: boolean
  colorScheme?: 'light' | 'dark'
  reducedMotion?: boolean
  /** Device pixels per CSS pixel: 2 gives sharp screenshots. */
  scale?: number
  /** The date of the pages at their start, instead of the real one. */
  now?: number
}

/** Generous, because the whole suite shares the machine. */
const WAIT_MS = 30_000

let sharedBrowser: Promise<Browser> | undefined
let borrowers = 0

/** Starting Chromium costs more than most tests, so all apps of a process share one. */
async function borrowBrowser() {
  borrowers++
  sharedBrowser ??= chromium.launch({ executablePath: findChromium() })
  return sharedBrowser
}

async function returnBrowser(browser: Browser) {
  // A test worker keeps it for its next test and takes it along when it ends; a script could not end with it open.
  if (--borrowers > 0 || process.env.VITEST) return
  sharedBrowser = undefined
  await browser.close()
}

/** A fresh browser context in which the test host leads to the app's gateway and no other host exists. */
export async function openBrowser(app: OpenApp, device: DeviceOptions) {
  const { viewport = 'desktop', touch = viewport === 'phone' } = device
  const [browser, proxy] = await Promise.all([borrowBrowser(), startHostProxy(app.gateway.port)])
  const context = await browser.newContext({
    // Without this rule the test host, being a name of loopback, would go past the proxy.
    proxy: { server: proxy.url, bypass: '<-loopback>' },
    viewport: typeof viewport === 'string' ? VIEWPORTS[viewport] : viewport,
    hasTouch: touch,
    isMobile: touch,
    deviceScaleFactor: device.scale,
    colorScheme: device.colorScheme,
    reducedMotion: device.reducedMotion ? 'reduce' : 'no-preference',
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    permissions: ['clipboard-read', 'clipboard-write'],
  })
  context.setDefaultTimeout(WAIT_MS)
  // tsx names functions through this helper, also those that a script hands to `page.evaluate`.
  await context.addInitScript('globalThis.__name = fn => fn')

  if (device.now) await context.addInitScript(startDateAt, device.now)

  function noteAddress(address: string) {
    const { protocol, hostname } = new URL(address)
    if (/^(http|ws)/.test(protocol) && hostname !== TEST_HOST) app.foreignRequests.push(address)
  }
  context.on('request', request => {
    noteAddress(request.url())
    app.callsUnderWay.add(request)
  })
  context.on('requestfinished', request => app.callsUnderWay.delete(request))
  context.on('requestfailed', request => app.callsUnderWay.delete(request))
  context.on('page', page => page.on('websocket', socket => noteAddress(socket.url())))
  context.on('weberror', failure => app.errors.push(failure.error().stack || failure.error().message))
  // Vue catches what a component throws and only logs it.
  context.on('console', message => {
    if (message.type() === 'error' && /^\w*Error\b/.test(message.text())) app.errors.push(message.text())
  })

  async function close() {
    await context.close()
    proxy.close()
    await returnBrowser(browser)
  }

  return { context, page: await context.newPage(), close }
}

/** Runs in each page. Playwright's own clock counts on this process's date being the real one, which a test may change. */
function startDateAt(now: number) {
  const RealDate = Date
  const shift = now - RealDate.now()
  const shiftedNow = () => RealDate.now() + shift
  globalThis.Date = new Proxy(RealDate, {
    construct: (_, parts) => Reflect.construct(RealDate, parts.length > 0 ? parts : [shiftedNow()]),
    get: (_, key) => (key === 'now' ? shiftedNow : Reflect.get(RealDate, key)),
  })
}
