import type { Area } from './area'
import type { SessionSeed } from './controls'
import { chooseScript } from './scripts'
import { titleFrom } from './state'
import { plainSubmission } from './submission'

export const FIRST_USER_ID = 1001
const TURN_GAP_MS = 4 * 60_000
const AGED_BEAT_MS = 120

/** Plays the turns through the agent itself, so a seeded history is one that could have happened. */
export function seedSession({ state, agent }: Area, seed: SessionSeed = {}): string {
  const { userId = FIRST_USER_ID, pinned = false, unread = false, ageMs = 0 } = seed
  const turns = (seed.turns ?? []).map(turn => (typeof turn === 'string' ? { text: turn, script: undefined } : turn))
  const lastTurnAt = Date.now() - ageMs
  const session = state.createSession(userId, seed.title ?? titleFrom(turns[0]?.text ?? ''), lastTurnAt)

  // A history that ends just now takes no time, or it would reach into the future.
  const beatMs = ageMs >= TURN_GAP_MS ? AGED_BEAT_MS : 0
  for (const [index, { text, script }] of turns.entries()) {
    if (session.activeRun) throw new Error('Only the last turn of a seed may ask a question')
    const at = lastTurnAt - (turns.length - 1 - index) * TURN_GAP_MS
    agent.startTurn(session, plainSubmission(text), { at, script: script ?? chooseScript(text, false) })
    agent.playAtOnce(session, at, beatMs)
  }
  session.pinned = pinned
  session.readCompletionSeq = Math.max(0, session.completionSeq - (unread ? 1 : 0))
  return session.id
}
