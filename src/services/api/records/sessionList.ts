/** The door for the replies that fill the list of sessions. */
import { filledText, isRecord, recordsIn, textOf } from '@/utils/values'
import type { SessionActivity, SessionListReply, SessionRecord } from './sessions'

const MALFORMED = '会话列表数据异常，请重试'

function activityOf(value: unknown): SessionActivity | undefined {
  return isRecord(value) ? (value as unknown as SessionActivity) : undefined
}

/** A record without an id is left out. An odd field costs only itself, not the row or the list. */
function sessionsIn(list: unknown): SessionRecord[] {
  return recordsIn(list).flatMap(record => {
    const id = filledText(record.id)
    if (!id) return []
    return {
      ...record,
      id,
      title: textOf(record.title) ?? '',
      pinned: Boolean(record.pinned),
      updated_at: textOf(record.updated_at) ?? '',
      activity: activityOf(record.activity),
    }
  })
}

export function readSessionList(reply: unknown): SessionListReply {
  if (!isRecord(reply) || !Array.isArray(reply.sessions)) throw new Error(MALFORMED)
  return {
    sessions: sessionsIn(reply.sessions),
    pinned_sessions: sessionsIn(reply.pinned_sessions),
    next_cursor: filledText(reply.next_cursor) ?? null,
    has_more: reply.has_more === true,
  }
}

export function readActivities(reply: unknown): { sessions: { id: string; activity: SessionActivity }[] } {
  const { sessions } = readSessionList(reply)
  return { sessions: sessions.flatMap(({ id, activity }) => (activity ? { id, activity } : [])) }
}
