/** Checks the replies that fill the list of sessions. An odd record costs only itself. */
import { filledText, isRecord } from '@/utils/values'
import type { SessionActivity, SessionListReply, SessionRecord } from '../records/sessions'
import { list } from '../shape'
import { sessionIn } from './sessionReplies'

const MALFORMED = '会话列表数据异常，请重试'

/**
 * A value that is no list, such as a missing `pinned_sessions`, becomes an empty one.
 */
const sessionsIn = (value: unknown) => (list(sessionIn)(value) ?? []) as SessionRecord[]

/**
 * Only `sessions` must be a list; otherwise a broken reply would look like an account without
 * conversations.
 */
export function readSessionList(reply: unknown): SessionListReply {
  if (!isRecord(reply) || !Array.isArray(reply.sessions)) throw new Error(MALFORMED)
  return {
    sessions: sessionsIn(reply.sessions),
    pinned_sessions: sessionsIn(reply.pinned_sessions),
    next_cursor: filledText(reply.next_cursor) ?? null,
    has_more: reply.has_more === true,
  }
}

/**
 * Needs a `sessions` list just as the full reply does. Sessions without an activity vanish,
 * because `flatMap` flattens `[]` to nothing.
 */
export function readActivities(reply: unknown): { sessions: { id: string; activity: SessionActivity }[] } {
  const { sessions } = readSessionList(reply)
  return { sessions: sessions.flatMap(({ id, activity }) => (activity ? { id, activity } : [])) }
}
