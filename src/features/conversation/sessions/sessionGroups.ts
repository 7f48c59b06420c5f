import { localDateText } from '@/components/popups/calendar/dateText'
import type { SessionRecord } from '@/services/api/records/sessions'

interface SessionGroup {
  /** "pinned", "today", a month such as "2026-03", or "unknown". */
  key: string
  label: string
  sessions: SessionRecord[]
}

const Labels: Record<string, string> = { pinned: '置顶', today: '今天', unknown: '日期未知' }

/** The calendar date on this device, as "2026-03-09". */
export function localDate(timeMs: number): string {
  return localDateText(new Date(timeMs))
}

function groupKeyOf(session: SessionRecord, today: string): string {
  if (session.pinned) return 'pinned'
  const timeMs = Date.parse(session.updated_at)
  if (Number.isNaN(timeMs)) return 'unknown'
  const date = localDate(timeMs)
  return date === today ? 'today' : date.slice(0, 7)
}

function newestFirst(a: SessionRecord, b: SessionRecord): number {
  return (Date.parse(b.updated_at) || 0) - (Date.parse(a.updated_at) || 0)
}

/** Pinned, today, the months from the newest, then those without a date. `today` is a `localDate`. */
export function groupSessions(sessions: readonly SessionRecord[], today: string): SessionGroup[] {
  const members = new Map<string, SessionRecord[]>()
  for (const session of [...sessions].sort(newestFirst)) {
    const key = groupKeyOf(session, today)
    const group = members.get(key)
    if (group) group.push(session)
    else members.set(key, [session])
  }

  const months = [...members.keys()].filter(key => !Labels[key])
  return ['pinned', 'today', ...months, 'unknown']
    .map(key => ({ key, label: Labels[key] ?? key, sessions: members.get(key) ?? [] }))
    .filter(group => group.sessions.length > 0)
}

/** What a row shows beside its title. */
export function sessionMarker({ activity }: SessionRecord): 'running' | 'unread' | null {
  if (!activity) return null
  if (activity.state === 'running') return 'running'
  return activity.completion_seq > activity.read_completion_seq ? 'unread' : null
}

/** Enter in the rename dialog types a line break, and other clients may have stored some. */
export function oneLineTitle(title: string): string {
  return title.replace(/\s*[\r\n]\s*/g, ' ').trim()
}
