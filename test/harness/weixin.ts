import { readFileSync } from 'node:fs'
import path from 'node:path'
import { existingBuild, KIT_ROUTE } from './builds'
import { beginApp, type BegunApp } from './openApps'
import { initialStorage, type StartOptions } from './session'
import { createRecordingCanvas } from './weixinHost/canvas'
import { createDevice } from './weixinHost/device'
import { createBlindDisplay, layoutCalls, type Display } from './weixinHost/display'
import { idleWx } from './weixinHost/engine'
import { createWeixinFiles, type WeixinFiles } from './weixinHost/files'
import { networkCalls } from './weixinHost/network'
import { createPageStack, parseAddress } from './weixinHost/pageStack'
import type { Rectangle } from './weixinHost/phone'
import { createSandbox } from './weixinHost/sandbox'
import { createScreen } from './weixinHost/screen'

export interface WeixinOptions extends StartOptions {
  build?: 'weixin' | 'weixin-kit'
  /** Calls that replace those of the stand-in `wx`. */
  wx?: object
  /** A disk and answers of the file chooser that are there before the start. */
  files?: WeixinFiles
}

interface BlindOptions extends WeixinOptions {
  /** There is no layout: this says where an element lies. Without an answer it counts as missing, unless it is a chart. */
  rectangleOf?: (selector: string) => Rectangle | undefined
}

export type WeixinApp = Awaited<ReturnType<typeof openWeixin>>

interface AppHooks {
  onLaunch(start: object): void
  onShow(start: object): void
  onHide(): void
}

/** Runs the built mini-program in Node, on WeChat's own template compiler and component engine. */
export async function openWeixin(options: BlindOptions = {}) {
  const canvasCalls: unknown[][] = []
  const display = createBlindDisplay(() => createRecordingCanvas(canvasCalls), options.rectangleOf)
  return { ...startWeixin(await beginApp(options), display, options), canvasCalls }
}

/** The display learns of every change to the page on top. */
export function startWeixin({ app, onClose }: BegunApp, display: Display, options: WeixinOptions) {
  const root = existingBuild(options.build ?? 'weixin')
  const sandbox = createSandbox(root, app.errors)
  onClose(sandbox.stop)

  const routes = routesOf(root)
  const address = options.route ?? routes[0]
  const start = { ...parseAddress(address), scene: 1001 }
  const pages = createPageStack(root, routes, sandbox, () => display.changed(pages.top()?.dom))
  const stored = initialStorage('weixin', app.gateway, options)
  const { calls, ...device } = createDevice(sandbox, stored, options.colorScheme ?? 'light')
  const files = options.files ?? createWeixinFiles()
  const screen = createScreen(() => pages.top()?.dom, app.errors)

  const hooks = {} as AppHooks
  sandbox.provide({
    App: (definition: AppHooks) => Object.assign(hooks, definition),
    getApp: () => hooks,
    wx: {
      ...idleWx,
      ...calls,
      ...pages.calls,
      ...networkCalls(app, sandbox, files.disk, onClose),
      ...layoutCalls(sandbox, display),
      ...files.wx,
      getLaunchOptionsSync: () => start,
      ...options.wx,
    },
  })
  sandbox.run('app')
  hooks.onLaunch(start)
  hooks.onShow(start)
  pages.open(address)

  const route = () => pages.top()?.instance.route
  return {
    ...app,
    ...device,
    ...screen,
    route,
    files,
    updateBytes: sandbox.updateBytes,
    /** The query of the page on top, undecoded. */
    query: () => pages.top()?.instance.options,
    waitForRoute: (wanted: string) => screen.waitFor(`the page ${wanted}`, () => route() === wanted),
    /** The system's way back, which a mini-program cannot intercept. */
    pressBack: () => new Promise(complete => pages.calls.navigateBack({ complete })),
    share: () => pages.top()?.instance.onShareAppMessage?.({ from: 'menu' }),
    hide() {
      pages.hideTop()
      hooks.onHide()
    },
    show() {
      hooks.onShow(start)
      pages.showTop()
    },
  }
}

/** Opens the page that shows the UI kit; it needs the build "weixin-kit". */
export function openWeixinKit(options: BlindOptions = {}) {
  return openWeixin({ build: 'weixin-kit', route: KIT_ROUTE, signedIn: true, ...options })
}

export function routesOf(root: string) {
  const config: { pages: string[]; subPackages: { root: string; pages: string[] }[] } = JSON.parse(
    readFileSync(path.join(root, 'app.json'), 'utf8'),
  )
  return [...config.pages, ...config.subPackages.flatMap(sub => sub.pages.map(page => `${sub.root}/${page}`))]
}
