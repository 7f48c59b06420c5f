import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { freePort } from '../../tools/freePort'
import { existingBuild, TEST_ORIGIN } from './builds'
import { startHostProxy } from './hostProxy'
import { shellFiles } from './native'
import { beginApp } from './openApps'
import { initialStorage, storedForms, type StartOptions } from './session'

const PHONE = { width: 390, height: 844 }
/** Generous, because the whole suite shares the machine. */
const WAIT_MS = 60_000

interface SafariOptions extends StartOptions {
  build: 'web' | 'native'
}

type Release = (release: () => unknown) => void

/**
 * Shows the built app in WebKitGTK, which lays pages out as Safari and the web views of iOS do. Playwright can't drive it,
 * so this speaks WebDriver and knows only a few steps. Its only pointer is a mouse.
 */
export async function openSafari(options: SafariOptions) {
  const isNative = options.build === 'native'
  const folder = isNative ? mkdtempSync(path.join(tmpdir(), 'mirt-shell-')) : existingBuild('web')
  const { app, onClose } = await beginApp(options, folder)
  if (isNative) onClose(() => rmSync(folder, { recursive: true }))
  const stored = storedForms(initialStorage(options.build, app.gateway, options))
  if (isNative) await writeShell(folder, { os: 'ios', colorScheme: 'light', storage: stored, route: options.route })

  const proxy = await startHostProxy(app.gateway.port)
  onClose(proxy.close)
  const call = await startBrowser(proxy.url, onClose)

  // The browser's window can't be as narrow as a phone, but a frame in it can.
  await call('window/rect', { x: 0, y: 0, width: 1000, height: 1000 })
  await call('url', { url: `${TEST_ORIGIN}/static/none` })
  const openFrame = `const [stored, src, { width, height }] = arguments
    for (const [key, text] of stored) localStorage.setItem(key, text)
    const frame = Object.assign(document.createElement('iframe'), { src, width, height })
    document.body.replaceChildren(frame)`
  const address = isNative ? '/native-shell/index.html' : `/#/${options.route ?? ''}`
  await call('execute/sync', { script: openFrame, args: [isNative ? [] : stored, address, PHONE] })

  /** Runs a function in the page that is on top. */
  async function evaluate<Result, Args extends unknown[]>(run: (...args: Args) => Result, ...args: Args) {
    await call('frame', { id: null })
    await call('frame', { id: 0 })
    if (isNative) {
      const views = await call<object[]>('elements', {
        using: 'css selector',
        value: 'iframe[style*="visibility: visible"]',
      })
      await call('frame', { id: views.at(-1) })
    }
    // tsx names functions through this helper.
    const script = `const __name = fn => fn; return (${run})(...arguments)`
    return call<Result>('execute/sync', { script, args })
  }

  /** Tries again until there is an answer. */
  async function waitFor<Result>(what: string, ask: () => Promise<Result>): Promise<NonNullable<Result>> {
    let failure: unknown
    for (const end = Date.now() + WAIT_MS; Date.now() < end; await sleep(50)) {
      const answer = await ask().catch(error => void (failure = error))
      if (answer) return answer
    }
    const text = await evaluate(() => document.body.innerText).catch(String)
    throw new Error(`Waited in vain for ${what}. ${failure ?? ''} The page shows:\n${text}`)
  }

  /** Presses the first shown control whose name begins so. */
  const press = (name: string) =>
    waitFor(`the press on "${name}"`, async () => {
      const control = await evaluate(findControl, name)
      // Asked once it shows: what slides in was at rest before.
      if (!control || !(await evaluate(isAtRest))) return false
      await call(`element/${idOf(control)}/click`)
      return true
    })

  /** The driver closes each chooser at once. The app doesn't hear of it, so the file can still be handed over. */
  async function pick(button: string, file: string) {
    await evaluate(keepNextChooser)
    await press(button)
    const input = await waitFor('the file chooser', () => evaluate(() => document.querySelector('[data-opened]')))
    await call(`element/${idOf(input)}/value`, { text: file })
  }

  const sees = (text: string) =>
    waitFor(`"${text}"`, async () => (await evaluate(isTextShown, text)) && (await evaluate(isAtRest)))
  return { ...app, evaluate, press, pick, sees }
}

/** In the driver's answers an element is a record that holds its id. */
const idOf = (element: object) => Object.values(element)[0]

async function writeShell(folder: string, settings: Parameters<typeof shellFiles>[1]) {
  const built = existingBuild('native')
  cpSync(built, path.join(folder, 'native-shell/app'), { recursive: true })
  for (const [file, text] of Object.entries(await shellFiles(built, settings)))
    writeFileSync(path.join(folder, 'native-shell', file), text)
}

/** Starts a screen in memory and the browser on it, and answers with the way to call its driver. */
async function startBrowser(proxy: string, onClose: Release) {
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1200x1100x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  onClose(() => screen.kill())
  const [display] = await once(screen.stdout, 'data')

  const port = await freePort(0)
  const env = { ...process.env, DISPLAY: `:${String(display).trim()}`, TZ: 'Asia/Shanghai' }
  const driver = spawn('WebKitWebDriver', ['-p', String(port)], { env, stdio: 'ignore' })
  onClose(() => driver.kill())

  async function ask<Answer>(method: string, address: string, body?: object): Promise<Answer> {
    const reply = await fetch(`http://127.0.0.1:${port}/${address}`, { method, body: JSON.stringify(body) })
    const { value } = (await reply.json()) as { value: Answer & { error?: string; message?: string } }
    if (value?.error) throw new Error(`${address}: ${value.message}`)
    return value
  }
  while (!(await ask('GET', 'status').catch(() => false))) await sleep(50)
  const settings = { args: ['--automation', '--private', `--proxy=${proxy}`] }
  const wanted = { capabilities: { alwaysMatch: { 'webkitgtk:browserOptions': settings } } }
  const { sessionId } = await ask<{ sessionId: string }>('POST', 'session', wanted)
  onClose(() => ask('DELETE', `session/${sessionId}`).catch(() => {}))
  return <Answer>(command: string, body: object = {}) => ask<Answer>('POST', `session/${sessionId}/${command}`, body)
}

// These run in the page.

/** A press on something that still moves would miss it. Until the next frame, what has ended lies where it was before. */
async function isAtRest() {
  await new Promise(requestAnimationFrame)
  const goesOn = (it: Animation) => it.playState === 'running' && it.effect?.getTiming().iterations !== Infinity
  return !document.getAnimations().some(goesOn)
}

function isTextShown(text: string) {
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const isShown = (one: Element) => one.checkVisibility({ visibilityProperty: true, opacityProperty: true })
  while (texts.nextNode())
    if (texts.currentNode.textContent!.includes(text) && isShown(texts.currentNode.parentElement!)) return true
  return false
}

function findControl(name: string) {
  const nameOf = (one: Element) => one.getAttribute('aria-label') ?? one.textContent!.trim()
  const isShown = (one: Element) => one.checkVisibility({ visibilityProperty: true, opacityProperty: true })
  return [...document.querySelectorAll('button, [role]')].find(one => nameOf(one).startsWith(name) && isShown(one))
}

function keepNextChooser() {
  const keep = (event: Event) => {
    event.stopImmediatePropagation()
    ;(event.target as HTMLElement).dataset.opened = 'true'
  }
  addEventListener('cancel', keep, { capture: true, once: true })
}
