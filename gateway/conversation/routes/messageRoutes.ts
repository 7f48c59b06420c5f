/*
 * Takes in user messages and decides whether each starts a run, steers the live one or waits in
 * the queue. Starting and sending go through the ledger's `addOnce` and record an effect, while
 * the queue routes are plain routes. Steering, whether from a new message or a queued one, must
 * first pass `steerableRun`.
 */
import { Refusal, type Call } from '../../core/routes'
import { requireUsableContext, type Area } from '../area'
import { titleFrom, type Run, type Session } from '../state'
import { submissionOf } from '../submission'
import { isUndelivered, pushSnapshot, sessionRecord } from '../views'

/**
 * Throws unless the context is usable, a run is live that is not a command such as clone or fork,
 * and no question to the user is still undelivered. It changes nothing, so callers use it before
 * touching the session.
 */
function steerableRun(session: Session): Run {
  requireUsableContext(session)
  const run = session.activeRun
  if (!run || run.base.command) throw new Refusal(409, 'steer_unavailable', '当前没有可以引导的运行')
  if (session.userInputs.some(isUndelivered)) throw new Refusal(409, 'user_input_pending', '请先完成上方选择')
  return run
}

/** New messages, and the queue in which they wait while a run is live. */
export function serveMessages({ routes, state, agent, ledger, research }: Area): void {
  ledger.addOnce('sessions/start', (call, requestId) => {
    // Read before the session is created, so that an invalid body leaves no empty session behind.
    const submission = submissionOf(call, research)
    const session = state.createSession(call.user.id, titleFrom(submission.text))
    const run = agent.startTurn(session, submission)
    ledger.effects.push({ requestId, kind: 'start', sessionId: session.id, runId: run.id, text: submission.text })
    return { session: sessionRecord(session), submission: { run_id: run.id } }
  })

  ledger.addOnce('sessions/:id/messages', (call, requestId) => {
    const session = state.sessionOf(call)
    const submission = submissionOf(call, research)
    // The fields that the three outcomes share. Each branch adds its kind and, where there is one,
    // the run.
    const effect = { requestId, sessionId: session.id, text: submission.text }

    // A message meant to steer a run that has just ended starts the next one.
    if (submission.deliveryMode === 'steer' && session.activeRun) {
      const steered = steerableRun(session)
      agent.steer(session, steered, submission)
      ledger.effects.push({ ...effect, kind: 'steer', runId: steered.id })
      return {}
    }
    // Returns no run when the message has to wait. The effect is then recorded as `queue`, and
    // `run_id` is undefined in the response.
    const run = agent.startOrQueue(session, submission)
    ledger.effects.push(run ? { ...effect, kind: 'send', runId: run.id } : { ...effect, kind: 'queue' })
    return { run_id: run?.id }
  })

  // Removes the queued message and hands back its submission. A second request for the same id
  // gets a 404, so one queued message cannot be taken twice.
  function takeQueued(session: Session, { params }: Call) {
    const queued = session.queue.find(candidate => candidate.id === params.queueId)
    if (!queued) throw new Refusal(404, 'queued_message_not_found', '这条消息已不在队列中')
    session.queue = session.queue.filter(other => other !== queued)
    // A pause must not outlive the messages it held back, or the next message to be queued would
    // be stuck behind it.
    if (session.queue.length === 0) session.isQueuePaused = false
    return queued.submission
  }

  routes.add('DELETE', 'sessions/:id/queue/:queueId', call => {
    const session = state.sessionOf(call)
    takeQueued(session, call)
    pushSnapshot(session)
    return {}
  })

  routes.add('POST', 'sessions/:id/queue/:queueId/steer', call => {
    const session = state.sessionOf(call)
    // Checked before the message is taken. A refused steer thus leaves it in the queue, where it
    // would otherwise be lost.
    const run = steerableRun(session)
    agent.steer(session, run, takeQueued(session, call))
    return {}
  })

  routes.add('POST', 'sessions/:id/queue/resume', call => {
    const session = state.sessionOf(call)
    // The pause is lifted before `dispatchQueue` is called, and the snapshot shows the session as
    // it stands before any queued message is dispatched.
    session.isQueuePaused = false
    pushSnapshot(session)
    agent.dispatchQueue(session)
    return {}
  })
}
