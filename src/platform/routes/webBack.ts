/**
 * Web only. Makes the browser's Back behave like a phone's back key: the page on top is asked first and may
 * use the press to close a dialog or a drawer; a press that the first page does not use leaves the app.
 * A link to the page on top that is put into the address bar is a visit of its own, and starts the app anew.
 */
import { openPages, topPage } from './pageStack'
import { currentRoute, routeOf } from './routing'

/** What the browser's history keeps with each entry: the router's number, and our own field. */
interface HistoryEntry {
  position: number
  /** The number of the app's first entry. It is stored with that entry and with the spare one, to survive a reload. */
  enteredAt?: number
}

interface Router {
  options: { history: { state: HistoryEntry; location: string; createHref(location: string): string } }
  go(delta: number): void
}

type BackPressHook = (press: { from: 'backbutton' }) => unknown

interface PageInstance {
  $vm?: PageInstance
  $?: { onBackPress?: BackPressHook[] }
}

/** With no earlier site in the tab, leaving goes nowhere and no event tells so. */
const LEAVE_TIMEOUT_MS = 500

function appRouter(): Router | undefined {
  return (getApp() as { $router?: Router } | undefined)?.$router
}

function isUsedByTopPage(): boolean {
  const page = topPage() as PageInstance | undefined
  const hooks = (page?.$vm ?? page)?.$?.onBackPress ?? []
  return hooks.some(hook => hook({ from: 'backbutton' }) === true)
}

/**
 * A page reads its query once. Left to itself the router would keep the page and ignore the new query, or open the
 * page a second time over the first. The workspace is saved when the tab unloads, as on any reload.
 */
function startAnew(event: PopStateEvent): void {
  event.stopImmediatePropagation()
  location.reload()
}

/** Call it before the router exists: this listener must run before the router's own. */
export function installWebBack(): void {
  /** Who caused the next move in the history: the user, the app, or we, to undo a used press or to leave. */
  let nextMove: 'user' | 'app' | 'undo' | 'leave' = 'user'
  /** The entry at which the app was entered; known once the spare entry stands above it. */
  let entryPosition: number | null = null

  function moveUnseenByRouter(event: PopStateEvent, cause: 'undo' | 'leave', delta: number) {
    event.stopImmediatePropagation()
    nextMove = cause
    history.go(delta)
  }

  function handleHistoryMove(event: PopStateEvent) {
    const cause = nextMove
    nextMove = 'user'
    if (cause === 'undo') return event.stopImmediatePropagation()

    const router = appRouter()
    if (cause === 'app' || !router) return

    // An address that the user typed has no entry of the router's.
    const reached: HistoryEntry | null = event.state
    const address = location.hash.slice(1)
    const namesTopPage = routeOf(address) === currentRoute()
    if (namesTopPage && (!reached || cause === 'leave')) return startAnew(event)
    if (!reached) return
    if (cause === 'leave') {
      // Still in the app, on a page from before a reload. The router closes a page for each step, and only one is open.
      router.options.history.state.position = reached.position + 1
      return
    }
    const stepsBack = router.options.history.state.position - reached.position
    if (stepsBack > 0 && isUsedByTopPage()) return moveUnseenByRouter(event, 'undo', stepsBack)

    const isOtherVisit = address !== router.options.history.location && reached.position !== entryPosition
    if (namesTopPage && isOtherVisit) return startAnew(event)

    const enteredAt = reached.enteredAt ?? entryPosition
    if (stepsBack > 0 && enteredAt !== null && enteredAt <= reached.position && stepsBack >= openPages().length) {
      // No page of the app lies underneath: on to the entry before the app's first.
      moveUnseenByRouter(event, 'leave', enteredAt - reached.position - 1)
      setTimeout(() => (nextMove = 'user'), LEAVE_TIMEOUT_MS)
    }
  }

  /** The app's own step back has asked the page already. */
  function noteOwnMoves(router: Router) {
    const go = router.go.bind(router)
    router.go = delta => {
      nextMove = 'app'
      go(delta)
    }
  }

  /** Without an entry to fall back to, Back on the first page would leave the site before anyone is asked. */
  function addSpareEntry() {
    const router = appRouter()
    const current: HistoryEntry | null = history.state
    if (!router || !current || nextMove !== 'user' || openPages().length !== 1) return
    if (entryPosition === null) {
      entryPosition = current.enteredAt ?? current.position
      noteOwnMoves(router)
    }
    // The first entry is reached again by a Back that found no earlier site, and by a return from that site.
    if (current.position !== entryPosition) return

    const shown = router.options.history
    history.replaceState({ ...current, enteredAt: entryPosition }, '')
    Object.assign(shown.state, { position: entryPosition + 1, enteredAt: entryPosition })
    history.pushState({ ...shown.state }, '', shown.createHref(shown.location))
  }

  window.addEventListener('popstate', handleHistoryMove, true)
  // Browsers skip history entries that were made before the user touched the page.
  window.addEventListener('pointerup', addSpareEntry, true)
  window.addEventListener('keydown', addSpareEntry, true)
}
