import type { WorkspaceTab } from '@/stores/next/workbench/types'

/** A browser may follow a long press with a click and a context-menu event, up to a moment after the finger left. */
const ECHO_MS = 300

/** Opens a tab's menu on a long press, and keeps the rest of that gesture from undoing it. */
export function useTabPress(toggleMenu: (tab: WorkspaceTab) => void) {
  let isHeld = false
  let quietUntil = 0

  function longPress(tab: WorkspaceTab) {
    isHeld = true
    toggleMenu(tab)
  }

  function release() {
    if (isHeld) quietUntil = Date.now() + ECHO_MS
    isHeld = false
  }

  /** A tab that is closed under the finger reports no release, so every new touch starts afresh. */
  function startAfresh() {
    isHeld = false
    quietUntil = 0
  }

  function unlessEcho(action: () => void) {
    if (!isHeld && Date.now() >= quietUntil) action()
  }

  return { longPress, release, startAfresh, unlessEcho }
}
