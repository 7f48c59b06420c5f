import { readFileSync } from 'node:fs'
import path from 'node:path'
import { compileFunction } from 'node:vm'
import { MISSING_OUTSIDE_WEB } from '../missingNames'

export type Sandbox = ReturnType<typeof createSandbox>

/** Runs the built scripts with WeChat's globals and without those of Node or a browser. Each start gets its own. */
export function createSandbox(root: string, errors: string[]) {
  const modules = new Map<string, { exports: object }>()
  const timers = new Set<NodeJS.Timeout>()
  const scope = Object.create(globalThis)
  let isStopped = false

  const noteError = (error: unknown) => errors.push(error instanceof Error ? String(error.stack) : String(error))

  /** Enters the app's code as the platform does: what it throws is noted, and after the end nothing runs. */
  function enter(callback: () => unknown) {
    if (isStopped) return
    try {
      callback()
    } catch (error) {
      noteError(error)
    }
  }

  function timerFunction(start: (callback: () => void, ms?: number) => NodeJS.Timeout) {
    return (callback: () => void, ms?: number) => {
      if (isStopped) return 0
      const timer = start(() => enter(callback), ms)
      timers.add(timer)
      return Number(timer)
    }
  }
  const later = timerFunction(setTimeout)

  function provide(globals: Record<string, unknown>) {
    for (const [name, value] of Object.entries(globals)) {
      Object.defineProperty(scope, name, { value, writable: true, configurable: true })
    }
  }

  /** `file` is relative to the root and has no extension. */
  function run(file: string) {
    const known = modules.get(file)
    if (known) return known.exports

    const module = { exports: {} }
    modules.set(file, module)
    const filename = path.join(root, `${file}.js`)
    const require = (reference: string) =>
      run(path.posix.join(path.posix.dirname(file), reference).replace(/\.js$/, ''))
    const options = { filename, contextExtensions: [scope] }
    const script = compileFunction(readFileSync(filename, 'utf8'), ['require', 'module', 'exports'], options)
    script(require, module, module.exports)
    return module.exports
  }

  function stop() {
    isStopped = true
    timers.forEach(clearTimeout)
  }

  provide(Object.fromEntries(MISSING_OUTSIDE_WEB.map(name => [name, undefined])))
  provide({
    globalThis: scope,
    global: scope,
    setTimeout: later,
    setInterval: timerFunction(setInterval),
    // Vue catches what a component throws and only logs it.
    console: { ...console, log() {}, info() {}, debug() {}, error: noteError },
  })

  /** The size of each update that the scripts have sent to the view. */
  const updateBytes: number[] = []

  return { provide, run, enter, later, stop, updateBytes }
}
