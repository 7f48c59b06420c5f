import { onScopeDispose, watch } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'

/** One round of reading. `isWanted` turns false once the loop was stopped or restarted: drop what arrives then. */
type PollRound = (isWanted: () => boolean) => unknown

export interface PollOptions {
  /** From the end of a round to the start of the next; asked after each round. Null rests until `restart`. */
  pauseMs: number | (() => number | null)
  /** Whether to poll at all, while the page can be seen. */
  active?: () => boolean
  /** For a screen that has just loaded by itself: every start begins with the pause. */
  startsWithPause?: boolean
}

interface Poller {
  /** Drops the round under way and starts afresh, if the loop is running. */
  restart(): void
  /** Counts the pause anew, after what `pauseMs` depends on has changed. A round under way is left alone. */
  reschedule(): void
}

/** The loop without a page, for modules that are told when they can be seen. It ends with the current scope. */
export function usePollingWhile(
  isRunning: () => boolean,
  round: PollRound,
  options: Omit<PollOptions, 'active'>,
): Poller {
  let currentLoop = 0
  let isInRound = false
  let isDisposed = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const mayRun = () => !isDisposed && isRunning()

  function reschedule() {
    clearTimeout(timer)
    if (isInRound || !mayRun()) return
    const pauseMs = typeof options.pauseMs === 'number' ? options.pauseMs : options.pauseMs()
    if (pauseMs !== null) timer = setTimeout(runRound, pauseMs)
  }

  async function runRound() {
    const loop = currentLoop
    isInRound = true
    try {
      await round(() => loop === currentLoop && mayRun())
    } catch {
      // A round tells its own failure; the loop goes on.
    }
    if (loop !== currentLoop) return
    isInRound = false
    reschedule()
  }

  function restart() {
    clearTimeout(timer)
    currentLoop++
    isInRound = false
    if (options.startsWithPause) reschedule()
    else if (mayRun()) void runRound()
  }

  watch(isRunning, restart, { immediate: true })
  onScopeDispose(() => {
    isDisposed = true
    restart()
  })

  return { restart, reschedule }
}

/** The next round starts after the last one ended; none runs while hidden or inactive, and one at once on return. */
export function usePolling(round: PollRound, { active = () => true, ...options }: PollOptions): Poller {
  const isVisible = usePageVisible()
  return usePollingWhile(() => isVisible.value && active(), round, options)
}
