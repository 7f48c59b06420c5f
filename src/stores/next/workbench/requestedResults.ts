import type { ResearchTarget } from './outputs'

/** Where a capture stands in time. */
export interface CapturePosition {
  runId: string
  /** The event's number within its run; unknown for outputs of the resource list. */
  seq: number | undefined
  order: number
}

/** "repeated": the tab was asked for this target before, and the user may have moved on since. */
type TargetVerdict = 'new' | 'repeated' | 'stale'

function isOlder(capture: CapturePosition, than: CapturePosition): boolean {
  if (capture.runId === than.runId && capture.seq !== undefined && than.seq !== undefined && capture.seq !== than.seq) {
    return capture.seq < than.seq
  }
  return capture.order < than.order
}

/**
 * Remembers which run or tuning each research tab was asked to bring up.
 * Captures that needed a look-up arrive late; without this they would pull a tab back to an older run.
 */
export function createRequestedResults() {
  const lastByTab = new Map<string, CapturePosition & { targetKey: string }>()
  const askedTargets = new Set<string>()

  /** With `isChosen`, only what a run announces changes the tab: the session lists what it did before the choice. */
  function claim(tabKey: string, target: ResearchTarget, position: CapturePosition, isChosen: boolean): TargetVerdict {
    const last = lastByTab.get(tabKey)
    if (last && isOlder(position, last)) return 'stale'

    const targetKey = [tabKey, position.runId, target.type, target.id].join(':')
    const isNew = !askedTargets.has(targetKey)
    if (isNew || last?.targetKey === targetKey) lastByTab.set(tabKey, { ...position, targetKey })
    askedTargets.add(targetKey)
    const yieldsToUser = position.seq === undefined && isChosen
    return isNew && !yieldsToUser ? 'new' : 'repeated'
  }

  function clear() {
    lastByTab.clear()
    askedTargets.clear()
  }

  return { claim, clear }
}
