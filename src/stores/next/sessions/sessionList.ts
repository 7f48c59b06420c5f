/*
 * Keeps the list of sessions in step with the gateway, page by page, and marks what has been read.
 * Refreshes and further pages run through `withListRequest`, which compares `sessionsRequest`
 * before and after the wait so that an outdated reply is dropped. Titles and activity are written
 * to the listed row and to the open session alike, because the two can be separate objects.
 */
import { computed } from 'vue'
import type { SessionActivity, SessionListReply, SessionRecord } from '@/services/api/records/sessions'
import { uniqueBy } from '@/utils/lists'
import { isSameData } from '@/utils/sameData'
import type { StoreContext } from '../context'
import { captureScope } from '../scope'

/** The most sessions that the gateway reports on in one call. */
const ACTIVITY_BATCH_SIZE = 100

/**
 * Joins the lists in the order given, which puts pinned sessions ahead of the others, and keeps
 * one record per id.
 */
function mergeSessions(...lists: SessionRecord[][]): SessionRecord[] {
  return uniqueBy(lists.flat(), session => session.id)
}

/** The list of the user's sessions: pages, search, activity and read marks. */
export function useSessionList({ state, api }: StoreContext) {
  const listedById = computed(() => new Map(state.sessions.map(session => [session.id, session])))

  function installFirstPage(reply: SessionListReply): void {
    state.sessions = mergeSessions(reply.pinned_sessions ?? [], reply.sessions)
    state.sessionsCursor = reply.next_cursor ?? null
    state.hasMoreSessions = reply.has_more === true
  }

  /** Runs a list request; `isNewest` turns false as soon as a refresh has started after it. */
  async function withListRequest(load: (isNewest: () => boolean) => Promise<void>): Promise<void> {
    const scope = captureScope(state)
    // Loading more does not raise the number, so only a refresh makes a running request outdated.
    const request = state.sessionsRequest
    const isNewest = () => scope.sameUser() && state.sessionsRequest === request

    state.sessionsLoading = true
    try {
      await load(isNewest)
    } finally {
      // An overtaken request leaves the flag alone, since the newer one is still loading.
      if (isNewest()) state.sessionsLoading = false
    }
  }

  function refreshSessions(query = state.sessionQuery): Promise<void> {
    // Raised before `withListRequest` reads it, so this refresh is the newest and those before it
    // are not.
    state.sessionsRequest += 1
    state.sessionQuery = query
    return withListRequest(async isNewest => {
      const reply = await api.sessions.list(query)
      if (isNewest()) installFirstPage(reply)
    })
  }

  async function loadMoreSessions(): Promise<void> {
    const cursor = state.sessionsCursor
    // Also waits for a running refresh, whose first page will bring another cursor.
    if (state.sessionsLoading || !state.hasMoreSessions || !cursor) return

    await withListRequest(async isNewest => {
      const reply = await api.sessions.list(state.sessionQuery, cursor)
      // Appending to a list that has been replaced meanwhile would mix pages of different queries.
      if (!isNewest() || state.sessionsCursor !== cursor) return
      const nextCursor = reply.next_cursor ?? null
      state.sessions = mergeSessions(state.sessions, reply.pinned_sessions ?? [], reply.sessions)
      state.sessionsCursor = nextCursor
      // A cursor that does not move on would bring the same page for ever.
      state.hasMoreSessions = reply.has_more === true && Boolean(nextCursor) && nextCursor !== cursor
    })
  }

  function putSessionFirst(session: SessionRecord): void {
    // The copy keeps the row apart from the record that was passed in, which may become the open
    // session.
    state.sessions = mergeSessions([{ ...session }], state.sessions)
  }

  function updateListedSession(id: string, fields: Partial<SessionRecord>): void {
    // A session that is not among the loaded pages is skipped, not added.
    const listed = listedById.value.get(id)
    if (listed) Object.assign(listed, fields)
  }

  function setSessionTitle(id: string, title: string): void {
    updateListedSession(id, { title })
    if (state.session?.id === id) state.session.title = title
  }

  /** Writes only what has changed: each write draws a row again. */
  function setActivity(session: SessionRecord | null | undefined, activity: SessionActivity): void {
    if (session && !isSameData(session.activity, activity)) session.activity = activity
  }

  function noteActivity(id: string, activity: SessionActivity): void {
    setActivity(listedById.value.get(id), activity)
    if (state.session?.id === id) setActivity(state.session, activity)
  }

  async function markSessionRead(): Promise<void> {
    if (!state.session?.activity) return
    const { id, activity } = state.session
    // Written as a negated comparison so that a missing number also ends here. With 5 completed
    // and 3 read, 5 is reported as read.
    if (!(activity.completion_seq > activity.read_completion_seq)) return

    const scope = captureScope(state)
    const reply = await api.sessions.read(id, activity.completion_seq)
    // The id was taken before the wait, so the right row is updated even if another session is
    // open by now.
    if (scope.sameUser()) noteActivity(id, reply.activity)
  }

  async function refreshSessionActivities(isStillWanted: () => boolean = () => true): Promise<void> {
    const scope = captureScope(state)
    const isWanted = () => scope.sameUser() && isStillWanted()
    const ids = [...listedById.value.keys()]

    // Batches go out one after another: 250 ids make calls of 100, 100 and 50. The check before
    // and after each call stops the rest once the result is no longer wanted.
    for (let start = 0; start < ids.length && isWanted(); start += ACTIVITY_BATCH_SIZE) {
      const reply = await api.sessions.activity(ids.slice(start, start + ACTIVITY_BATCH_SIZE))
      if (!isWanted()) return
      for (const { id, activity } of reply.sessions) noteActivity(id, activity)
    }
  }

  return {
    mergeSessions,
    installFirstPage,
    refreshSessions,
    loadMoreSessions,
    putSessionFirst,
    updateListedSession,
    setSessionTitle,
    markSessionRead,
    refreshSessionActivities,
  }
}
