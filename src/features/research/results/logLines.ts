/** A strategy's log holds whatever its author printed: plain lines, prefixed lines, JSON lines and records. */
import { NO_VALUE } from '@/utils/text'
import { isRecord, objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { firstPresent, isPresent, valueText } from './format/looseValues'
import { formatResearchTime, parseResearchTime } from './format/researchTime'

const TimeFields = ['ts', 'time', 'timestamp', 'datetime', 'created_at']
const LEVEL_NAME = /^(?:trace|debug|info|warn|warning|error|critical|fatal)$/i
/**
 * Needs white space after the time. Lines arrive trimmed, so one that is nothing but a time does
 * not match and stays a message.
 */
const LEADING_TIME = /^(\d{4}-\d{2}-\d{2}[ T]\d{2}:\d{2}:\d{2}(?:\.\d+)?)\s+/
const LEADING_GROUP = /^\[([^\]]+)\]\s*/

interface LogLine {
  time?: unknown
  level?: unknown
  message: string
}

type LogRow = { display_ts: string; level: string; message: string }

/**
 * Applying it twice changes nothing, which matters because a level parsed from a line passes
 * through here again for the row.
 */
export function normalizeLogLevel(value: unknown): string {
  const level = valueText(value).trim().toUpperCase()
  return level === 'WARNING' ? 'WARN' : level || NO_VALUE
}

/**
 * Broken JSON is no error: the line is then read as plain text with prefixes.
 */
function jsonObjectIn(line: string): UnknownRecord | undefined {
  if (!line.startsWith('{')) return undefined
  try {
    const value: unknown = JSON.parse(line)
    return isRecord(value) ? value : undefined
  } catch {
    return undefined
  }
}

/**
 * Peels off a leading time, then at most two bracketed groups. An unknown first group hands back
 * the whole line, even a time already recognized, so no part of the text is lost.
 */
function parsePrefixes(line: string): LogLine {
  const stamp = LEADING_TIME.exec(line)
  let time = stamp?.[1]
  let level: string | undefined
  // Without a stamp this is `slice(undefined)`, which keeps the whole line.
  let rest = line.slice(stamp?.[0].length)

  const first = LEADING_GROUP.exec(rest)
  if (first) {
    const content = first[1].trim()
    if (LEVEL_NAME.test(content)) level = normalizeLogLevel(content)
    // The dash keeps a bracketed order number of eight digits from passing for a date.
    else if (content.includes('-') && parseResearchTime(content) !== null) time = content
    else return { message: line }
    rest = rest.slice(first[0].length)
  }

  // The second group can only be a level, and it replaces one from the first group: "[INFO]
  // [ERROR] x" ends as ERROR.
  const second = LEADING_GROUP.exec(rest)
  if (second && LEVEL_NAME.test(second[1])) {
    level = normalizeLogLevel(second[1])
    rest = rest.slice(second[0].length)
  }
  // A line made up of prefixes alone, such as "[ERROR]", keeps its full text as the message.
  return { time, level, message: rest || line }
}

function parseLogLine(text: string): LogLine {
  const line = text.trim()
  if (!line) return { message: text }
  const record = jsonObjectIn(line)
  if (!record) return parsePrefixes(line)
  // A JSON line without any message member is shown whole.
  const message = valueText(firstPresent(record, ['message', 'msg', 'text']) ?? line)
  return { time: firstPresent(record, TimeFields), level: record.level, message }
}

/**
 * The record's own time and level win over those found in its message, which is still stripped of
 * its prefixes.
 */
export function normalizeLogEntry(entry: unknown): LogRow {
  const record = objectOrEmpty(entry)
  const sent = typeof entry === 'string' ? entry : firstPresent(record, ['message', 'msg', 'text', 'log'])
  const line: LogLine =
    typeof sent === 'string' ? parseLogLine(sent) : { message: valueText(isPresent(sent) ? sent : entry) }
  return {
    display_ts: formatResearchTime(firstPresent(record, TimeFields) ?? line.time),
    level: normalizeLogLevel(record.level ?? line.level),
    message: line.message,
  }
}
