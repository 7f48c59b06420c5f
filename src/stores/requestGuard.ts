import { onScopeDispose, watch } from 'vue'
import { useAuthStore } from './auth'

/** Asked after each wait. Once it has answered false it never answers true again. */
export type IsWanted = () => boolean

export interface RequestGuard {
  /** For a load that replaces the one before it: only the newest is wanted. */
  begin(): IsWanted
  /** For work that goes on beside others; `begin` does not end it. */
  capture(): IsWanted
  /** Nothing that was started so far is wanted any more. */
  cancel(): void
}

/**
 * Tells a screen whether an answer is still wanted: the screen is mounted, and neither the signed-in user nor any of
 * `scope` has changed since, not even there and back. Take one guard for each thing that loads by itself.
 */
export function useRequestGuard(...scope: (() => unknown)[]): RequestGuard {
  const auth = useAuthStore()
  let epoch = 0
  let newestRequest = 0
  let isDisposed = false

  function cancel() {
    epoch++
  }

  function capture(): IsWanted {
    const startEpoch = epoch
    return () => !isDisposed && epoch === startEpoch
  }

  function begin(): IsWanted {
    const request = ++newestRequest
    const isInScope = capture()
    return () => request === newestRequest && isInScope()
  }

  watch([() => auth.session?.user.id, ...scope], cancel, { flush: 'sync' })
  onScopeDispose(() => (isDisposed = true))

  return { begin, capture, cancel }
}
