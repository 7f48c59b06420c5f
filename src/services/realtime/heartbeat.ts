import type { CancelTimer, Clock } from './clock'

const BEAT_MS = 15_000
/** Three pings: a phone that changes networks often loses one. */
const SILENCE_MS = 45_000
/** More than a busy script thread delays a timer, less than a hidden tab does. */
const LATE_BEAT_MS = BEAT_MS + 5_000

export interface Heartbeat {
  notePong(): void
  stop(): void
}

/**
 * Pings the server and reports when it has gone silent. Browsers slow the timers of a hidden tab to one a minute;
 * the silence before such a late beat is ours, not the server's, so its ping gets until the next beat.
 */
export function startHeartbeat(clock: Clock, listener: { ping(): void; onSilence(): void }): Heartbeat {
  let lastPongAt = clock.now()
  let lastBeatAt = lastPongAt
  let isLatePingUnanswered = false
  let cancelBeat: CancelTimer = clock.after(BEAT_MS, beat)

  function beat(): void {
    const now = clock.now()
    const isLate = now - lastBeatAt > LATE_BEAT_MS
    const isExcused = isLate && !isLatePingUnanswered
    if (now - lastPongAt > SILENCE_MS && !isExcused) return listener.onSilence()

    lastBeatAt = now
    if (isLate) isLatePingUnanswered = true
    cancelBeat = clock.after(BEAT_MS, beat)
    listener.ping()
  }

  return {
    notePong() {
      lastPongAt = clock.now()
      isLatePingUnanswered = false
    },
    stop: () => cancelBeat(),
  }
}
