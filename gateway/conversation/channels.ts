/*
 * Feeds two kinds of subscription: a session channel opens with a whole snapshot, a run channel
 * with the logged events past the subscriber's position, and both then pass on live events until
 * the returned function takes the listener away.
 */
import type { Realtime } from '../realtime'
import type { ConversationState } from './state'
import { snapshotOf } from './views'

export function serveChannels(realtime: Realtime, state: ConversationState): void {
  realtime.serve('session', ({ user, id, send }) => {
    const session = state.ownSession(user.id, id)
    // After a reconnect this is how the client learns what it missed.
    send('snapshot', snapshotOf(session))
    session.listeners.add(send)
    return () => session.listeners.delete(send)
  })

  realtime.serve('run', ({ user, id, after = 0, send }) => {
    const run = state.ownRun(user.id, id)
    const latestStage = run.log.filter(event => event.type === 'stage').pop()
    if (latestStage && !run.hasEnded) send('stage', latestStage)
    // With `after` 1 the replay begins at event 2; unnumbered events are left out.
    for (const event of run.log) {
      if (event.seq !== undefined && event.seq > after) send('runtime', event)
    }
    // Replay and registration share one synchronous step, so no event can slip in between them.
    run.listeners.add(send)
    return () => run.listeners.delete(send)
  })
}
