import { attempt } from '@/utils/attempt'

interface ForegroundTracker {
  handleShow(): void
  handleHide(): void
}

/** Turns any run of shows and hides into strict alternation. The app counts as shown when it starts. */
export function createForegroundTracker(actions: {
  onForeground(): unknown
  onBackground(): unknown
}): ForegroundTracker {
  let foreground = true

  function moveTo(next: boolean, action: () => unknown) {
    if (foreground === next) return
    foreground = next
    attempt(action)
  }

  return {
    handleShow: () => moveTo(true, actions.onForeground),
    handleHide: () => moveTo(false, actions.onBackground),
  }
}
