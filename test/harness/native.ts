import { readFileSync } from 'node:fs'
import path from 'node:path'
import { build } from 'esbuild'
import type { BrowserContext, Frame, Page } from 'playwright-core'
import { inProject } from '../../tools/project'
import { openBrowser, type DeviceOptions } from './browser'
import { existingBuild, TEST_ORIGIN } from './builds'
import type { ShellSettings } from './nativeShell/types'
import { beginApp, type OpenApp } from './openApps'
import { initialStorage, storedForms, type StartOptions } from './session'

export interface NativeOptions extends StartOptions, DeviceOptions {
  build?: 'native' | 'native-kit'
  os?: 'android' | 'ios'
}

interface NativeApp extends OpenApp {
  /** The shell, in which the app's logic runs: for screenshots and `evaluate`. What users see is in `view()`. */
  page: Page
  /** The web view of the page on top. Ask again after every page change. */
  view(): Promise<Frame>
  /** Waits until this page is on top and drawn, and gives its web view. */
  waitForRoute(route: string): Promise<Frame>
  route(): Promise<string | undefined>
  /** What the app asked of the system, such as "toast 已复制", "openURL https://…" or "quit". */
  calls(): Promise<string[]>
  /** The storage as it is kept; pass it as `storage` to start the app a second time. */
  storage(): Promise<Record<string, string>>
  pressBack(): Promise<void>
  /** Opens the soft keyboard at this height, as a tap into a field does on a device; 0 closes it. */
  setKeyboard(height: number): Promise<void>
  /** Rotates the device, or gives the app another part of its screen. */
  resize(size: { width: number; height: number }): Promise<void>
  hide(): Promise<void>
  show(): Promise<void>
  setColorScheme(scheme: 'light' | 'dark'): Promise<void>
}

// Served from the gateway's origin, so that the browser lets the shell call the gateway.
const SHELL_URL = `${TEST_ORIGIN}/native-shell/`

/** Runs the built native bundle: its logic and views are real, the shell around them is a stand-in in Chromium. */
export async function openNative(options: NativeOptions = {}): Promise<NativeApp> {
  const directory = existingBuild(options.build ?? 'native')
  const { app, onClose } = await beginApp(options)
  const { context, page, close } = await openBrowser(app, { viewport: 'phone', ...options })
  onClose(close)

  await serveShell(context, directory, {
    os: options.os ?? 'android',
    colorScheme: options.colorScheme ?? 'light',
    storage: storedForms(initialStorage('native', app.gateway, options)),
    route: options.route,
  })
  await page.goto(SHELL_URL)

  async function view() {
    const frame = await page.waitForFunction(() => {
      const top = window.shell.topView()
      return top?.contentDocument?.querySelector('#app *') && top
    })
    return (await frame.asElement()!.contentFrame())!
  }

  async function waitForRoute(route: string) {
    await page.waitForFunction(wanted => {
      const shown = window.shell.topView()?.contentWindow as { __PAGE_INFO__?: { route: string } } | undefined
      return window.shell.route() === wanted && shown?.__PAGE_INFO__?.route === wanted
    }, route)
    return view()
  }

  await view().catch(failure => Promise.reject(new Error(`${failure.message}\n${app.errors.join('\n')}`)))
  return {
    ...app,
    page,
    view,
    waitForRoute,
    route: () => page.evaluate(() => window.shell.route()),
    calls: () => page.evaluate(() => window.shell.calls),
    storage: () => page.evaluate(() => Object.fromEntries(window.shell.storage)),
    pressBack: () => page.evaluate(() => window.shell.pressBack()),
    setKeyboard: height => page.evaluate(given => window.shell.setKeyboard(given), height),
    resize: size => page.setViewportSize(size),
    hide: () => page.evaluate(() => window.shell.hide()),
    show: () => page.evaluate(() => window.shell.show()),
    setColorScheme: scheme => page.evaluate(next => window.shell.setColorScheme(next), scheme),
  }
}

async function serveShell(context: BrowserContext, directory: string, settings: ShellSettings) {
  const files = await shellFiles(directory, settings)

  await context.route(`${SHELL_URL}**`, route => {
    const file = route.request().url().slice(SHELL_URL.length).split('?')[0] || 'index.html'
    const contentType = `text/${file.endsWith('.js') ? 'javascript' : 'html'}; charset=utf-8`
    if (file in files) return route.fulfill({ contentType, body: files[file] })
    const built = path.join(directory, file.replace(/^app\//, ''))
    return route.fulfill({ path: built }).catch(() => route.fulfill({ status: 404 }))
  })
}

/** What a browser gets below the shell's address instead of a built file or beside them. The other files stay as built. */
export async function shellFiles(builtFolder: string, settings: ShellSettings): Promise<Record<string, string>> {
  const built = (file: string) => readFileSync(path.join(builtFolder, file), 'utf8')
  const bridge = '<script>window.plus = parent.plusForView(frameElement.dataset.id)</script>'
  const given = JSON.stringify(settings).replaceAll('<', '\\u003c')
  return {
    'index.html': `<!doctype html><meta name="viewport" content="width=device-width"><link rel="icon" href="data:,">
      <script>window.shellSettings = ${given}</script>
      <body style="margin:0"><script src="shell.js"></script>`,
    'shell.js': await bundleShell(),
    'app/__uniappview.html': built('__uniappview.html').replace('<head>', `<head>${bridge}`),
    // A served page may not load "file://" addresses, and the app's own pictures would stay empty.
    'app/uni-app-view.umd.js': built('uni-app-view.umd.js').replaceAll('"file://"+', '""+'),
  }
}

async function bundleShell() {
  const { outputFiles } = await build({
    entryPoints: [inProject('test/harness/nativeShell/main.ts')],
    bundle: true,
    write: false,
    format: 'iife',
    logLevel: 'error',
    alias: { vue: inProject('node_modules/@dcloudio/uni-app-vue/dist/vue.runtime.esm.prod.js') },
    define: {
      'process.env.NODE_ENV': '"production"',
      'process.env.UNI_DEBUG': 'false',
      __VUE_OPTIONS_API__: 'true',
      __VUE_PROD_DEVTOOLS__: 'false',
    },
  })
  return outputFiles[0].text
}
