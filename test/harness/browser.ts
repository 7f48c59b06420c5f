import { chromium } from 'playwright-core'
import { findChromium } from '../../tools/chromium.mjs'
import { TEST_HOST } from './builds'
import type { OpenApp } from './openApps'

export const VIEWPORTS = {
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
}

/** Generous, because the whole suite shares the machine. */
const WAIT_MS = 30_000

/** A Chromium in which the test host leads to the app's gateway and no other host exists. */
export async function openBrowser(app: OpenApp, device: DeviceOptions) {
  const { viewport = 'desktop', touch = viewport === 'phone' } = device
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: [
      `--host-resolver-rules=MAP ${TEST_HOST} 127.0.0.1:${app.gateway.port}, MAP * ~NOTFOUND`,
      '--no-proxy-server',
      // A page that the test serves itself counts as public, and Chromium keeps those away from loopback.
      `--ip-address-space-overrides=127.0.0.1:${app.gateway.port}=public`,
    ],
  })
  const context = await browser.newContext({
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

  function noteAddress(address: string) {
    const { protocol, hostname } = new URL(address)
    if (/^(http|ws)/.test(protocol) && hostname !== TEST_HOST) app.foreignRequests.push(address)
  }
  context.on('request', request => noteAddress(request.url()))
  context.on('page', page => page.on('websocket', socket => noteAddress(socket.url())))
  context.on('weberror', failure => app.errors.push(failure.error().stack || failure.error().message))
  // Vue catches what a component throws and only logs it.
  context.on('console', message => {
    if (message.type() === 'error' && /^\w*Error\b/.test(message.text())) app.errors.push(message.text())
  })

  return { browser, context, page: await context.newPage() }
}
