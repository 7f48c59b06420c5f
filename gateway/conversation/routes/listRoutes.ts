/*
 * Serves the session list with search and paging, reports activity, and handles marking as read,
 * renaming, pinning and deleting. The list is computed anew for each request from the user's
 * sessions, so the cursor carries all the paging state. Changes to a session's title, pin or read
 * mark are followed by a pushed snapshot.
 */
import { fieldsOf, integerField, invalid, textField } from '../../core/body'
import type { Area } from '../area'
import { cursorParts, limitOf } from '../../core/paging'
import { end } from '../script'
import type { Session } from '../state'
import { activityOf, pushSnapshot, sessionRecord } from '../views'

const MAX_ACTIVITY_IDS = 100

/**
 * Expects `searchText` in lower case, as only the texts are lowered here. A blank search matches
 * every session, because any text includes the empty string.
 */
function mentions(session: Session, searchText: string): boolean {
  const contents = session.turns.flatMap(turn => turn.messages.map(message => message.content))
  return [session.title, ...contents].some(text => text.toLowerCase().includes(searchText))
}

/** The session list, and what its screen does to a session. */
export function serveList({ routes, state, agent }: Area): void {
  routes.add('GET', 'sessions', ({ user, query }) => {
    const limit = limitOf(query, 30)
    const searchText = (query.get('q') ?? '').trim().toLowerCase()
    const found = state.sessionsOf(user.id).filter(session => mentions(session, searchText))

    // The cursor is a place in the order, not a count, so deleting a session between two pages skips nothing.
    const [time, number] = cursorParts(query, 'cursor', /^(\d+)-(\d+)$/)?.map(Number) ?? [Infinity, 0]
    // Depends on the sessions being ordered newest first, with the higher serial first on equal
    // times. The cursor `5000-7` lets through time 4999 and time 5000 with serial 6, but not
    // serial 7 again. Without a cursor the time is Infinity, so everything passes.
    const rest = found.filter(({ updatedAt, serial }) => updatedAt < time || (updatedAt === time && serial < number))
    const page = rest.slice(0, limit)
    const hasMore = rest.length > limit
    // Pinned sessions come from all matches, not from the page, so they are complete on each page
    // and may also appear in `sessions`.
    return {
      sessions: page.map(sessionRecord),
      pinned_sessions: found.filter(session => session.pinned).map(sessionRecord),
      next_cursor: hasMore ? `${page[limit - 1].updatedAt}-${page[limit - 1].serial}` : null,
      has_more: hasMore,
    }
  })

  routes.add('POST', 'sessions/activity', ({ user, body }) => {
    const ids = fieldsOf(body).session_ids
    if (!Array.isArray(ids) || ids.length > MAX_ACTIVITY_IDS) throw invalid('session_ids')
    // Ids that are not among the user's sessions are left out without an error, so the answer can
    // be shorter than the question.
    const asked = state.sessionsOf(user.id).filter(session => ids.includes(session.id))
    return { sessions: asked.map(session => ({ id: session.id, activity: activityOf(session) })) }
  })

  routes.add('POST', 'sessions/:id/read', call => {
    const session = state.sessionOf(call)
    // Capped at what has really completed: a client that reports 9 when the session stands at 5
    // records 5, and later completions still count as unread.
    const readSeq = Math.min(integerField(fieldsOf(call.body), 'completion_seq'), session.completionSeq)
    // The mark only moves forward. A late request with a lower number changes nothing and pushes
    // nothing.
    if (readSeq > session.readCompletionSeq) {
      session.readCompletionSeq = readSeq
      pushSnapshot(session)
    }
    return { activity: activityOf(session) }
  })

  routes.add('PATCH', 'sessions/:id', call => {
    const session = state.sessionOf(call)
    const fields = fieldsOf(call.body)
    if (fields.title === undefined && fields.pinned === undefined) throw invalid('body')
    // The default applies only when the field is absent. An explicit null fails the type check
    // below.
    const { pinned = session.pinned } = fields
    if (typeof pinned !== 'boolean') throw invalid('pinned')
    // The pin was checked above and the title is checked here before either is assigned, so a bad
    // field leaves both unchanged.
    if (fields.title !== undefined) session.title = textField(fields, 'title', /\S/).trim()
    session.pinned = pinned
    pushSnapshot(session)
    return sessionRecord(session)
  })

  routes.add('DELETE', 'sessions/:id', call => {
    const session = state.sessionOf(call)
    // The run is cancelled while the session is still in the state; after the deletion it could no
    // longer be looked up.
    if (session.activeRun) agent.emit(session, end('cancelled'))
    state.sessions.delete(session.id)
    return {}
  })
}
