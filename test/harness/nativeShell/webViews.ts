/*
 * Plays the native web views as stacked iframes in the shell's page, with a grey block for the
 * soft keyboard. Creating a view adds it to a shared map, from which the bridge finds it by id and
 * closing removes it. Which view is on top is not stored but worked out from visibility and
 * z-index, so showing and hiding need only change the frame's style. The keyboard acts on
 * whichever view is then on top.
 */
import { createEvents } from './events'

export const LAUNCH_VIEW_ID = '1'
export const SAFE_AREA_INSETS = { top: 24, bottom: 0, left: 0, right: 0 }

type ViewWindow = Window & { UniViewJSBridge?: object; eval(code: string): unknown }

export const views = new Map<string, ReturnType<typeof createWebView>>()
let topLayer = 0

/** Each native web view is an iframe that runs the framework's real view layer. */
export function createWebView(id: string, style: { softinputMode?: string } = {}) {
  const events = createEvents()
  const frame = document.createElement('iframe')
  frame.dataset.id = id
  frame.src = 'app/__uniappview.html'
  frame.style.cssText = 'position:absolute;inset:0;width:100%;height:100%;border:0;background:#fff;z-index:0'
  // The launch view is visible from the start at layer 0; any other stays hidden until show is
  // called.
  frame.style.visibility = id === LAUNCH_VIEW_ID ? 'visible' : 'hidden'
  document.body.append(frame)
  const inside = () => frame.contentWindow as ViewWindow | null
  whenResized(frame, size => events.fire('resize', size))

  const view = {
    ...events,
    id,
    frame,
    evalJS(code: string) {
      try {
        // Code sent before the view layer has set up its bridge is dropped, not queued.
        if (inside()?.UniViewJSBridge) inside()?.eval(code)
      } catch (error) {
        // On a device the view is another process: what it throws never reaches the caller, who might swallow it.
        reportError(error)
      }
    },
    evalJSSync: (code: string) => inside()?.eval(code),
    show(_animation?: string, _duration?: number, done?: () => void) {
      frame.style.visibility = 'visible'
      // The counter only grows, so the view shown last lies above all others, even when it was
      // shown before.
      frame.style.zIndex = String(++topLayer)
      // Listeners and the callback run after the caller has finished, so handlers added right
      // after show still hear it.
      setTimeout(() => {
        events.fire('show')
        done?.()
      })
    },
    hide() {
      frame.style.visibility = 'hidden'
    },
    close() {
      frame.remove()
      // The view leaves the map before the event, so a close listener no longer finds it there.
      views.delete(id)
      events.fire('close')
    },
    isVisible: () => frame.style.visibility === 'visible',
    // Changes the same object that getStyle returns, so a new softinputMode counts the next time
    // the keyboard opens.
    setStyle: (changes: object) => void Object.assign(style, changes),
    getStyle: () => style,
    getURL: () => '/www/__uniappview.html',
    getSafeAreaInsets: () => SAFE_AREA_INSETS,
    canBack: (answer: (result: object) => void) => answer({ canBack: false }),
    children: () => [],
    parent() {},
    setSoftinputTemporary() {},
    opener() {},
    append() {},
  }
  views.set(id, view)
  return view
}

function whenResized(element: HTMLElement, report: (size: { width: number; height: number }) => void) {
  let isFirst = true // an observer reports the present size too
  const observer = new ResizeObserver(() => {
    if (!isFirst) report({ width: element.clientWidth, height: element.clientHeight })
    isFirst = false
  })
  observer.observe(element)
}

const keyboard = document.createElement('div')
keyboard.style.cssText = `position:absolute;inset:auto 0 0;z-index:${2 ** 31 - 1};background:#c8ccd4`

/** Android makes a page with "adjustResize" shorter. On iOS the keyboard lies over the page, which keeps its height. */
export function showKeyboard(height: number, os: 'android' | 'ios') {
  // Needs at least one visible view; with none the destructuring throws.
  const { frame, getStyle } = [...views.values()].find(view => view.frame === topView())!
  const isResized = os === 'android' && getStyle().softinputMode === 'adjustResize'
  // A height of 300 leaves the frame "calc(100% - 300px)", and its size observer then fires
  // "resize". A height of 0 restores the full height.
  frame.style.height = isResized ? `calc(100% - ${height}px)` : '100%'
  keyboard.style.height = `${height}px`
  // Appending an element that is already in the page moves it, so repeated calls never leave two
  // keyboards.
  document.body.append(keyboard)
  frame.contentDocument?.dispatchEvent(Object.assign(new Event('keyboardchange'), { height }))
}

export function topView() {
  const visible = [...views.values()].filter(view => view.isVisible()).map(view => view.frame)
  // Highest layer first: with the launch view at 0 and others at 1 and 2, the one at 2 wins. With
  // none visible the result is undefined.
  return visible.sort((a, b) => Number(b.style.zIndex) - Number(a.style.zIndex))[0]
}
