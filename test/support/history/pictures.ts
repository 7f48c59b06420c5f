/** States as a user would describe them: without ids and times. */
import type { Gateway } from '@gateway/index'
import type { SessionSnapshot, TurnRecord } from '@/services/api/records/sessions'
import type { NextStore } from '@/stores/next'

function pictureOfTurn({ messages, runs }: TurnRecord) {
  return {
    asked: messages.filter(message => message.role === 'user').map(message => message.content),
    runs: runs.map(({ status, error_code, final_message_id, timeline = [] }) => ({
      status,
      errorCode: error_code || null,
      isBusy: timeline.some(block => block.status === 'running'),
      answer: timeline
        .filter(block => block.kind === 'text' && (status === 'failed' || block.message_id === final_message_id))
        // Links in an answer carry ids.
        .map(block => block.content?.replace(/[0-9a-f]{24}/g, 'id')),
    })),
  }
}

function pictureOf(turns: TurnRecord[], snapshot: SessionSnapshot | null) {
  return {
    turns: turns.map(pictureOfTurn),
    isRunning: Boolean(snapshot?.session.active_run_id),
    isBlocked: snapshot?.user_inputs?.blocked,
    queued: snapshot?.queue?.messages.map(message => message.text),
  }
}

export function shownConversation(next: NextStore) {
  return pictureOf(next.shownTurns, next.snapshot)
}

export function storedConversation({ conversation }: Gateway, sessionId: string) {
  return pictureOf(conversation.turns(sessionId), conversation.snapshot(sessionId))
}

/** The run that a session has going, and what it has streamed so far. */
export function streamingRun({ conversation }: Gateway, sessionId: string) {
  const runId = conversation.snapshot(sessionId).session.active_run_id
  if (!runId) return null
  const events = conversation.runEvents(runId)
  const deltas = events.filter(event => event.type === 'text_delta')
  return { runId, seqs: events.map(event => event.seq), text: deltas.map(event => event.delta).join('') }
}

/** What the gateway did for a user, sorted. Whether a message had to queue is a matter of timing. */
export function effectsFor({ conversation }: Gateway, userId: number): string[] {
  const titles = new Map(conversation.sessions(userId).map(session => [session.id, session.title]))
  return conversation
    .effects()
    .filter(effect => titles.has(effect.sessionId))
    .map(({ kind, sessionId, text = '' }) => `${titles.get(sessionId)} ${kind === 'queue' ? 'send' : kind} ${text}`)
    .sort()
}

export function shownRun({ currentRunId: runId, runEvents, liveText }: NextStore) {
  const events = (runId && runEvents[runId]?.events) || []
  return { runId, seqs: events.flatMap(event => event.seq ?? []), text: liveText }
}
