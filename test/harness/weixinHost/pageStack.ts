/*
 * Keeps the open pages in order, the last one on top, and carries out the app's navigation calls
 * on them. A forward call checks its route, then hides or closes what is there and opens the new
 * page. Going back closes pages and shows the one beneath. The page's own methods and the engine's
 * lifetimes are triggered side by side, and `onChange` runs whenever a page is shown.
 */
import { answer, type Callbacks } from './callbacks'
import { exparser, type Rendered } from './engine'
import { createRenderer } from './renderer'
import type { Sandbox } from './sandbox'

interface PageInstance {
  route: string
  options: Record<string, string>
  onLoad(query: object): void
  onShow(): void
  onHide(): void
  onUnload(): void
  onShareAppMessage?(source: object): unknown
}

/** WeChat hands a page its query without decoding it. */
export function parseAddress(address: string) {
  // The groups keep all that follows the first separator: `/pages/a?next=b=c%20d` gives the path
  // `pages/a` and `next` as `b=c%20d`.
  const [path, search] = address.replace(/^\//, '').split(/\?(.*)/)
  const entries = search ? search.split('&').map(pair => pair.split(/=(.*)/, 2)) : []
  return { path, query: Object.fromEntries(entries) as Record<string, string> }
}

export function createPageStack(root: string, routes: string[], sandbox: Sandbox, onChange: () => void) {
  const render = createRenderer(root, sandbox, onChange)
  const pages: Rendered<PageInstance>[] = []
  const top = () => pages.at(-1)

  function showTop() {
    top()?.instance.onShow()
    top()?._exparserNode.triggerPageLifeTime('show')
    onChange()
  }

  function hideTop() {
    top()?.instance.onHide()
    top()?._exparserNode.triggerPageLifeTime('hide')
  }

  function open(address: string) {
    const { path, query } = parseAddress(address)
    const page = render<PageInstance>(path)
    // Set before the page is attached and loaded, so that its own code can already read them. The
    // push comes early for the same reason: `getCurrentPages` then includes it.
    Object.assign(page.instance, { route: path, options: query })
    pages.push(page)
    exparser.Element.pretendAttached(page._exparserNode)
    page.instance.onLoad(query)
    showTop()
  }

  // Shows nothing afterwards: the caller must open a page or call `showTop`.
  function closeTop(count: number) {
    for (let closed = 0; closed < count; closed++) {
      const page = top()!
      page.instance.onUnload()
      exparser.Element.pretendDetached(page._exparserNode)
      pages.pop()
    }
  }

  function forwardCall(name: string, leave: () => void) {
    return (call: Callbacks & { url: string }) => {
      // Checked before `leave`, so a wrong address leaves the current page as it is.
      if (!routes.includes(parseAddress(call.url).path)) {
        return answer(sandbox, call, { errMsg: `${name}:fail page "${call.url}" is not found` })
      }
      // Put off, so that the app's code that made the call finishes before its page is hidden or
      // closed.
      sandbox.later(() => {
        leave()
        open(call.url)
        answer(sandbox, call, { errMsg: `${name}:ok` })
      })
    }
  }

  function navigateBack(call: Callbacks & { delta?: number } = {}) {
    sandbox.later(() => {
      if (pages.length < 2)
        return answer(sandbox, call, { errMsg: 'navigateBack:fail cannot navigate back at first page' })
      // The first page always stays: with 3 pages open, a `delta` of 5 closes 2.
      closeTop(Math.min(call.delta ?? 1, pages.length - 1))
      showTop()
      answer(sandbox, call, { errMsg: 'navigateBack:ok' })
    })
  }

  sandbox.provide({ getCurrentPages: () => pages.map(page => page.instance) })

  const calls = {
    navigateTo: forwardCall('navigateTo', hideTop),
    redirectTo: forwardCall('redirectTo', () => closeTop(1)),
    reLaunch: forwardCall('reLaunch', () => closeTop(pages.length)),
    navigateBack,
  }
  return { calls, open, top, showTop, hideTop }
}
