/** Counts what a page holds on to, for finding leaks. */
import type { Page } from 'playwright-core'

type Counts = Record<string, number>
type CountingWindow = { heldResources(): Counts }

/** Runs in the page, before the app. */
function keepBooks() {
  // The cast lets the browser's functions be looked up by name and replaced, so one helper can
  // wrap each start and stop pair.
  const host = window as unknown as Record<string, (...args: unknown[]) => unknown>

  // Swaps a start and stop pair for versions that record ids, and returns the live set of ids
  // still outstanding. Its size is read later, when the counts are asked for.
  function pending(start: string, stop: string, endsByRunning = true) {
    const ids = new Set<unknown>()
    // Bound to `window` because the browser rejects these functions when they are called on
    // another object.
    const [realStart, realStop] = [host[start].bind(window), host[stop].bind(window)]
    host[start] = (callback, ...rest) => {
      const id = realStart(
        (...args: unknown[]) => {
          // A timeout or frame is over once it runs. Its id goes before the callback is called, so
          // a callback that throws is not counted as pending. An interval keeps its id until it is
          // cleared.
          if (endsByRunning) ids.delete(id)
          return (callback as (...args: unknown[]) => unknown)(...args)
        },
        ...rest,
      )
      ids.add(id)
      return id
    }
    host[stop] = id => (ids.delete(id), realStop(id))
    return ids
  }
  const timers = pending('setTimeout', 'clearTimeout')
  const intervals = pending('setInterval', 'clearInterval', false)
  const frames = pending('requestAnimationFrame', 'cancelAnimationFrame')

  // Targets are kept per observer, so an element watched by two observers counts twice, while
  // observing it again with the same one adds nothing.
  const observed = new Map<object, Set<Node>>()
  for (const { prototype } of [ResizeObserver, IntersectionObserver, MutationObserver]) {
    const { observe, unobserve, disconnect } = prototype as ResizeObserver
    Object.assign(prototype, {
      observe(target: Element, options?: object) {
        observed.set(this, (observed.get(this) ?? new Set<Node>()).add(target))
        observe.call(this, target, options)
      },
      unobserve(target: Element) {
        observed.get(this)?.delete(target)
        unobserve.call(this, target)
      },
      disconnect() {
        // Disconnecting ends all of an observer's targets at once, so its whole entry goes.
        observed.delete(this)
        disconnect.call(this)
      },
    })
  }

  const sockets = new Set<WebSocket>()
  // The `extends` clause is evaluated before the assignment, so the base is still the browser's
  // own class. A socket counts from its construction until its close event, not merely until
  // `close()` is called.
  window.WebSocket = class extends WebSocket {
    constructor(url: string | URL, protocols?: string | string[]) {
      super(url, protocols)
      sockets.add(this)
      this.addEventListener('close', () => sockets.delete(this))
    }
  }

  // The charting library marks a chart's element, and empties the mark when the chart is disposed of.
  const charts = new Set<Element>()
  const { setAttribute } = Element.prototype
  Element.prototype.setAttribute = function (name, value) {
    // A non-empty value adds the element and an empty one removes it. Other attributes pass
    // straight through.
    if (name === '_echarts_instance_') charts[value ? 'add' : 'delete'](this)
    setAttribute.call(this, name, value)
  }

  ;(window as unknown as CountingWindow).heldResources = () => ({
    timers: timers.size,
    intervals: intervals.size,
    frames: frames.size,
    observedElements: [...observed.values()].reduce((sum, targets) => sum + targets.size, 0),
    sockets: sockets.size,
    charts: charts.size,
  })
}

/** Call it before the page opens its first address. Answers the function that counts. */
export async function watchResources(page: Page): Promise<() => Promise<Counts>> {
  // Playwright sends the function to the page as source text, so `keepBooks` may use nothing from
  // this module's scope. It runs again in each new document, where the counts start from zero.
  await page.addInitScript(keepBooks)
  const devTools = await page.context().newCDPSession(page)

  async function listenersOn(expression: string) {
    const { result } = await devTools.send('Runtime.evaluate', { expression })
    return (await devTools.send('DOMDebugger.getEventListeners', { objectId: result.objectId! })).listeners.length
  }

  return async () => {
    // Collected first, so that objects nobody refers to any more do not appear in the counts
    // below.
    await devTools.send('HeapProfiler.collectGarbage')
    // These include what has left the document and is still held.
    const { nodes, jsEventListeners } = await devTools.send('Memory.getDOMCounters')
    return {
      ...(await page.evaluate(() => (window as unknown as CountingWindow).heldResources())),
      globalListeners: (await listenersOn('window')) + (await listenersOn('document')),
      listeners: jsEventListeners,
      nodes,
    }
  }
}
