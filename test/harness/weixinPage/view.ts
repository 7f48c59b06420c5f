/*
 * Keeps a browser page in step with the running app and carries events, observations and faults
 * back. Changes of the tree and steps on canvases are collected, and `drawSoon` sends them on
 * after a short pause. Whatever needs an answer from the page goes through `inTurn`, which runs
 * one step after the other and draws before each.
 */
import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { build } from 'esbuild'
import type { Page } from 'playwright-core'
import { inProject } from '../../../tools/project'
import { TEST_ORIGIN } from '../builds'
import { createCanvas } from '../weixinHost/canvas'
import type { Display } from '../weixinHost/display'
import { dispatchEvent } from '../weixinHost/engine'
import type { WeixinFiles } from '../weixinHost/files'
import { oldCanvasCalls } from './oldCanvas'
import { compileStyles } from './styles'
import { createTree } from './tree'
import type { Painting, ViewHost } from './types'

/**
 * The pause before each drawing, in which further changes gather and go along.
 */
const FRAME_MS = 16

/** Draws the mini-program in a browser's page, live: what is touched and typed there goes to the app. */
export async function openView(page: Page, root: string, routes: string[], files: WeixinFiles) {
  const tree = createTree()
  // By the key of the element, so that asking again gives the same canvas with its state.
  const canvases = new Map<number, ReturnType<typeof createCanvas>>()
  const reports = new Map<number, (result: { intersectionRatio: number }) => void>()
  // A set, so a fault that repeats is listed once.
  const faults = new Set<string>()
  let paintings: Painting[] = []
  let hasNewTree = false
  let isDrawing = false
  let isOpen = true
  let lastObservation = 0
  let queue: Promise<unknown> = Promise.resolve()

  /** Brings the page up to date, then runs the step. After the end it never answers. */
  function inTurn<T>(step: () => Promise<T>) {
    const turn = queue.then(async () => {
      await draw()
      return step()
    })
    // The queue goes on after a failure, while the caller still gets it from the promise returned
    // below.
    queue = turn.catch(() => {})
    // Once the view is stopped, a failure, as from a closed page, leaves the caller waiting
    // instead of rejecting.
    return turn.catch(failure => (isOpen ? Promise.reject(failure) : new Promise<never>(() => {})))
  }

  async function draw() {
    if (!hasNewTree && paintings.length === 0) return
    // Both are taken and reset before the wait below. What the app paints meanwhile lands in the
    // new array and goes with the next drawing.
    const [drawnTree, drawnPaintings] = [hasNewTree ? tree.read() : null, paintings]
    hasNewTree = false
    paintings = []
    // As one text, because Playwright is slow to pass on large objects.
    const text = JSON.stringify({ drawnTree, drawnPaintings })
    await page.evaluate(text => {
      const { drawnTree, drawnPaintings } = JSON.parse(text)
      window.view.draw(drawnTree, drawnPaintings)
    }, text)
  }

  async function drawSoon() {
    // One loop is enough: it looks again after each drawing and so picks up what came in between.
    if (isDrawing) return
    isDrawing = true
    while ((hasNewTree || paintings.length > 0) && isOpen) {
      await sleep(FRAME_MS)
      // The step is empty because `inTurn` itself does the drawing.
      await inTurn(async () => {})
    }
    isDrawing = false
  }

  /** The app goes on while the page is drawn, so an element that it asks for may be newer than the last drawing. */
  async function findDrawn(selector: string | undefined, owner: unknown) {
    const key = selector === undefined ? undefined : tree.find(selector, owner)
    // This runs inside a turn, so it calls `draw` directly. Going through `inTurn` would wait for
    // the very turn it is in.
    await draw()
    return key
  }

  function canvasOf(key: number) {
    const known = canvases.get(key)
    if (known) return known
    const canvas = createCanvas((...step) => {
      // The key goes in front of the step, which tells the browser whose canvas to paint on.
      paintings.push([key, ...step])
      void drawSoon()
    })
    canvases.set(key, canvas)
    return canvas
  }

  const display: Display = {
    changed(top) {
      tree.noteUpdate(top)
      hasNewTree = true
      void drawSoon()
    },

    find(selector, owner) {
      return inTurn(async () => {
        const key = await findDrawn(selector, owner)
        // Without a key the browser isn't asked, and without a box the answer is undefined.
        const box = key && (await page.evaluate(key => window.view.measure(key), key))
        return box ? { box, canvas: () => canvasOf(key) } : undefined
      })
    },

    observe({ selector, owner, frame, margins, thresholds, initialRatio }, report) {
      const id = ++lastObservation
      let lastRatio = initialRatio
      reports.set(id, result => {
        // Just the first report can be held back, when it equals the ratio the app starts from.
        // NaN equals nothing, so later ones all pass: from 0, a first 0 is dropped and a second 0
        // is reported.
        if (result.intersectionRatio !== lastRatio) report(result)
        lastRatio = NaN
      })
      void inTurn(async () => {
        // The app may have ended the observation before its turn came.
        if (!reports.has(id)) return
        const element = {
          key: await findDrawn(selector, owner),
          frame: await findDrawn(frame, owner),
          margins,
          thresholds,
        }
        await page.evaluate(([id, element]) => window.view.observe(id, element), [id, element] as const)
      })
      return () => {
        // Reports stop at once. The browser is told in a later turn than that of `observe`, so the
        // two can't change places.
        reports.delete(id)
        void inTurn(() => page.evaluate(id => window.view.unobserve(id), id))
      }
    },
  }

  const host: ViewHost = {
    sendEvent(key, type, detail, touches, timeStamp, data) {
      // An event for an unknown key, or one after the stop, is dropped.
      const element = tree.elementOf(key)
      if (isOpen && element) dispatchEvent(element, type, detail, touches, timeStamp, data)
    },
    reportIntersection: (id, result) => reports.get(id)?.(result as { intersectionRatio: number }),
    notePlatformFault: fault => void faults.add(fault),
  }
  // The functions and routes must be in place before `goto`, as the page's script runs on loading
  // and its address exists through a route alone.
  for (const [name, call] of Object.entries(host)) await page.exposeFunction(name, call)

  await servePage(page, root, routes, files, host.notePlatformFault)
  await page.goto(`${TEST_ORIGIN}/weixin-view/`)

  const contextOf = (key: number) => canvasOf(key).getContext()
  return {
    display,
    calls: oldCanvasCalls(page, files, { keyOf: tree.find, contextOf, inTurn }),
    faults,
    /** Resolves when the page shows what the app has sent so far. */
    drawn: () => inTurn(async () => {}),
    coveredByMenuButton: () => page.evaluate(() => window.view.coveredByMenuButton()),
    stop: () => void (isOpen = false),
  }
}

async function servePage(
  page: Page,
  root: string,
  routes: string[],
  files: WeixinFiles,
  note: (fault: string) => void,
) {
  // The built-in styles come before the app's, so at equal weight the app's rules win.
  const html = `<!doctype html><html lang="zh-CN"><meta charset="utf-8">
    <meta name="viewport" content="width=device-width"><link rel="icon" href="data:,">
    <style>${readFileSync(inProject('test/harness/weixinPage/builtIns.css'), 'utf8')}</style>
    <style>${compileStyles(root, routes)}</style><body><script>${await bundleScript()}</script>`
  await page.route(`${TEST_ORIGIN}/weixin-view/`, route => route.fulfill({ contentType: 'text/html', body: html }))

  await page.route(`${TEST_ORIGIN}/{static,assets,pages-sub}/**`, route => {
    const file = path.join(root, new URL(route.request().url()).pathname)
    if (existsSync(file)) return route.fulfill({ path: file })
    note(`${route.request().url()} is not in the package`)
    return route.abort()
  })
  await page.route(`${TEST_ORIGIN}/wxfile/**`, route => {
    const file = decodeURI(route.request().url()).replace(/.*\/wxfile\//, 'wxfile://')
    return route.fulfill({ body: files.disk.get(file) })
  })
}

async function bundleScript() {
  const entryPoints = [inProject('test/harness/weixinPage/browser/main.ts')]
  // The bundle stays in memory, and as an `iife` it runs from a plain script tag.
  const { outputFiles } = await build({ entryPoints, bundle: true, write: false, format: 'iife', logLevel: 'error' })
  return outputFiles[0].text
}
