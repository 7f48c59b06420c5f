/**
 * Every page change of the app goes through here, so that each runs inside a navigation transition.
 * Replacing the framework's calls instead would miss the web build, which compiles them to imports.
 */

interface NavigationResult {
  errMsg?: string
}

interface NavigationCallbacks {
  success?: (result: NavigationResult) => void
  fail?: (result: NavigationResult) => void
  complete?: (result: NavigationResult) => void
}

interface ForwardOptions extends NavigationCallbacks {
  url: string
  animationType?: UniNamespace.NavigateToOptions['animationType']
}

interface BackOptions extends NavigationCallbacks {
  delta?: number
  animationType?: UniNamespace.NavigateBackOptions['animationType']
}

interface TransitionListener {
  begin(target: string): void
  complete(): void
}

/** The transition target of a step back. */
const BackTarget = '__back__'

let listener: TransitionListener | null = null

/** There is one listener; a second call replaces the first. */
export function setTransitionListener(next: TransitionListener | null): void {
  listener = next
}

function runInTransition<Options extends NavigationCallbacks>(
  target: string,
  options: Options,
  changePage: (options: Options) => void,
): void {
  let isCompleted = false

  function completeOnce() {
    if (isCompleted) return
    isCompleted = true
    listener?.complete()
  }

  function afterCompleting(callback: NavigationCallbacks['success']) {
    return (result: NavigationResult) => {
      completeOnce()
      callback?.(result)
    }
  }

  listener?.begin(target)
  try {
    changePage({
      ...options,
      success: afterCompleting(options.success),
      fail: afterCompleting(options.fail),
      complete: afterCompleting(options.complete),
    })
  } catch (failure) {
    completeOnce()
    throw failure
  }
}

function goForward(options: ForwardOptions, changePage: (options: ForwardOptions) => void): void {
  runInTransition(options.url, { ...options, animationType: options.animationType ?? 'slide-in-right' }, changePage)
}

/** Opens a page on top of the current one. */
export function navigateTo(options: ForwardOptions): void {
  goForward(options, given => uni.navigateTo(given))
}

/** Replaces the current page. */
export function redirectTo(options: ForwardOptions): void {
  goForward(options, given => uni.redirectTo(given))
}

/** Closes every page and opens this one. */
export function reLaunch(options: ForwardOptions): void {
  goForward(options, given => uni.reLaunch(given))
}

export function navigateBack(options: BackOptions = {}): void {
  const animated: BackOptions = { ...options, animationType: options.animationType ?? 'slide-out-right' }
  runInTransition(BackTarget, animated, given => uni.navigateBack(given))
}
