import { openNative } from '@test/harness/native'
import type { StartOptions } from '@test/harness/session'
import { openWeb } from '@test/harness/web'
import { openWeixinView } from '@test/harness/weixinView'
import type { Frame, Page } from 'playwright-core'

/** Where a visitor looks for things. */
export type Place = Pick<Page, 'getByLabel' | 'getByRole' | 'getByText' | 'locator'>

/**
 * On the web the tight windows get the largest font and a finger's larger controls, the usual ones the usual settings.
 * Axe is slow, so it audits one screen of each theme.
 */
export const WEB_SCREENS = [
  { build: 'web', width: 320, height: 640, theme: 'dark', font: 'lg', touch: true, isAudited: true },
  { build: 'web', width: 390, height: 844, theme: 'light', font: 'md', touch: true },
  { build: 'web', width: 768, height: 1024, theme: 'dark', font: 'lg', touch: true },
  { build: 'web', width: 1440, height: 900, theme: 'light', font: 'md', touch: false, isAudited: true },
] as const

const PHONE = { width: 390, height: 844, theme: 'light', font: 'md', touch: true } as const

export const PHONE_SCREENS = [
  { build: 'weixin', ...PHONE },
  { build: 'native', ...PHONE },
] as const

export interface Screen {
  build: 'web' | 'weixin' | 'native'
  width: number
  height: number
  theme: 'light' | 'dark'
  font: 'md' | 'lg'
  touch: boolean
  isAudited?: boolean
}

/** Opens a build as a place to look around in. `drawn` gives the document that shows what the app has sent so far. */
export async function openScreen({ build, width, height, theme, font, touch }: Screen, start: StartOptions) {
  const options = { ...start, storage: { 'mirt.ui.theme': theme, 'mirt.ui.font-size': font } }
  const inBrowser = { viewport: { width, height }, touch, reducedMotion: true, now: Date.now() }

  if (build === 'weixin') {
    const app = await openWeixinView(options)
    const drawn = async (): Promise<Page | Frame> => {
      await app.drawn()
      return app.page
    }
    return { app, place: app.page as Place, drawn, platformFaults: app.platformFaults }
  }

  const platformFaults = async (): Promise<string[]> => []
  if (build === 'native') {
    const app = await openNative({ ...options, ...inBrowser })
    // Each page has a web view of its own; the newest one is on top.
    const place: Place = app.page.locator('iframe[style*="visibility: visible"]').last().contentFrame()
    return { app, place, drawn: app.view as () => Promise<Page | Frame>, platformFaults }
  }
  const app = await openWeb({ ...options, ...inBrowser })
  return { app, place: app.page as Place, drawn: async (): Promise<Page | Frame> => app.page, platformFaults }
}
