import type { ContextJob, SessionContext } from '../../../src/services/api/records/sessions'
import { fieldsOf, integerField } from '../../core/body'
import { Refusal } from '../../core/routes'
import type { Area } from '../area'
import type { Session } from '../state'
import { contextOf, pushSnapshot } from '../views'

export function changeContext(session: Session, state: SessionContext['state']): void {
  session.contextState = state
  session.contextRevision += 1
  pushSnapshot(session)
}

/** Tells for each message that nobody has checked yet whether it can be edited. */
function verifyMessages(session: Session): void {
  for (const message of session.turns.flatMap(turn => turn.messages)) {
    if (message.edit_capability_state !== 'unverified') continue
    message.edit_capability_state = 'verified'
    message.can_edit = !message.edit_unavailable_reason
  }
}

/** The session's context, and the jobs that check and repair it. A job ends when it is next read, so none needs a timer. */
export function serveContext({ routes, state, ledger }: Area): void {
  const jobs = new Map<string, ContextJob>()

  function finish(job: ContextJob, session: Session): void {
    const failure = session.contextJobFailures.shift()
    job.status = failure ? 'failed' : 'completed'
    if (failure) job.error = { message: failure }
    else verifyMessages(session)
    changeContext(session, failure ? 'recovery_required' : 'ready')
  }

  routes.add('GET', 'sessions/:id/context', call => {
    const session = state.sessionOf(call)
    // Left behind by a client that went away in the middle of its job.
    for (const job of jobs.values()) if (job.session_id === session.id && job.status === 'running') finish(job, session)
    return contextOf(session)
  })

  for (const action of ['ensure', 'restore']) {
    ledger.addOnce(`sessions/:id/context/${action}`, call => {
      const session = state.sessionOf(call)
      if (integerField(fieldsOf(call.body), 'expected_revision') !== session.contextRevision) {
        throw new Refusal(409, 'session_context_changed', '会话上下文已变化，请刷新后重试')
      }
      const job = { id: state.nextId('job'), status: 'running', session_id: session.id }
      jobs.set(job.id, job)
      if (action === 'restore') changeContext(session, 'recovering')
      return job
    })
  }

  routes.add('GET', 'session-context-jobs/:id', ({ user, params }) => {
    const job = jobs.get(params.id)
    const session = state.ownSession(user.id, job?.session_id ?? '')
    if (job?.status === 'running') finish(job, session)
    return job
  })
}
