import type { StoreContext } from '../context'
import type { Scope } from '../scope'

/** After a run's end no push may ever come, so a failed reload is also tried again by the clock, a few times. */
export const RELOAD_RETRY_MS = [1_500, 5_000, 15_000]

/**
 * A reload that failed and has not been made up for. The snapshot may have moved on meanwhile,
 * so that no later one tells that the turns are out of date.
 */
export function createOwedReload(realtime: StoreContext['realtime'], reload: (scope: Scope) => void) {
  let owed: { scope: Scope; order: number } | null = null
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopListening: (() => void) | undefined

  const isOwed = () => owed?.scope.sameSession() === true

  function retry(): void {
    if (owed && isOwed()) reload(owed.scope)
  }

  function retryOnReconnecting(): () => void {
    let known = realtime.state
    return realtime.onState(state => {
      if (state === 'connected' && known !== 'connected') retry()
      known = state
    })
  }

  /** `order` counts the reloads: only a later one makes up for this one. */
  function noteFailure(scope: Scope, order: number): void {
    if (!scope.sameSession() || order < (owed?.order ?? 0)) return
    if (!isOwed()) failures = 0
    owed = { scope, order }
    stopListening ??= retryOnReconnecting()
    clearTimeout(timer)
    if (failures < RELOAD_RETRY_MS.length) timer = setTimeout(retry, RELOAD_RETRY_MS[failures++])
  }

  function noteSuccess(order: number): void {
    if (owed && order > owed.order) clear()
  }

  function clear(): void {
    owed = null
    clearTimeout(timer)
    stopListening?.()
    stopListening = undefined
  }

  return { isOwed, noteFailure, noteSuccess, clear }
}
