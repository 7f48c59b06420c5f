import { firstPresent, isPresent, valueText } from '@/features/research/results/format/looseValues'
import { firstOfEach } from '@/utils/lists'
import { ownValue, type UnknownRecord } from '@/utils/values'
import { itemsOf } from '../api/records'
import { parseTime } from '../format/dates'

export const LOG_PAGE_SIZE = 50

type LogLevel = 'INFO' | 'WARN' | 'ERROR' | 'DEBUG'

interface SimulationLogEntry {
  /** Two entries with the same key are one. */
  key: string
  ts: string
  level: LogLevel
  message: string
}

export interface LogList {
  /** Newest first. */
  entries: SimulationLogEntry[]
  /** Leads to the next older page; empty when there is none. */
  cursor: string
}

const LogLevelCodes: Record<string, LogLevel> = {
  2: 'WARN',
  30: 'WARN',
  warn: 'WARN',
  warning: 'WARN',
  risk: 'WARN',
  4: 'ERROR',
  40: 'ERROR',
  50: 'ERROR',
  error: 'ERROR',
  10: 'DEBUG',
  debug: 'DEBUG',
}

function readEntry(raw: UnknownRecord): SimulationLogEntry {
  const ts = valueText(firstPresent(raw, ['exhibitTime', 'insertTime', 'createdAt']))
  const message = valueText(firstPresent(raw, ['runInfo', 'message', 'content']))
  const level = ownValue(LogLevelCodes, valueText(raw.level).trim().toLowerCase()) ?? 'INFO'
  return { key: isPresent(raw.id) ? valueText(raw.id) : JSON.stringify([ts, level, message]), ts, level, message }
}

function newestFirst(a: SimulationLogEntry, b: SimulationLogEntry): number {
  const [timeOfA, timeOfB] = [a, b].map(entry => parseTime(entry.ts) ?? -Infinity)
  if (timeOfA !== timeOfB) return timeOfB > timeOfA ? 1 : -1
  // As texts alone, entry 99 would stand above entry 100 of the same second.
  if (/^\d+$/.test(a.key + b.key) && a.key.length !== b.key.length) return b.key.length - a.key.length
  return Number(b.key > a.key) - Number(b.key < a.key)
}

/** One reply as a list. `usedCursor` is what it was asked with: a gateway that repeats it has nothing older. */
export function readLogPage(reply: UnknownRecord, usedCursor: string): LogList {
  const items = itemsOf(reply)
  const cursor = valueText(reply.lastId ?? items[items.length - 1]?.id)
  return {
    entries: items.map(readEntry).sort(newestFirst),
    cursor: items.length >= LOG_PAGE_SIZE && cursor !== usedCursor ? cursor : '',
  }
}

function withoutRepeats(entries: SimulationLogEntry[]): SimulationLogEntry[] {
  return firstOfEach(entries, entry => entry.key)
}

export function withOlderPage(list: LogList, page: LogList): LogList {
  return { entries: withoutRepeats([...list.entries, ...page.entries]), cursor: page.cursor }
}

export function withNewestPage(list: LogList, page: LogList): LogList {
  const known = new Set(list.entries.map(entry => entry.key))
  // Between a full page and a list that it does not touch, any number of lines may be missing.
  const mayLeaveGap = page.entries.length >= LOG_PAGE_SIZE && !page.entries.some(entry => known.has(entry.key))
  if (mayLeaveGap || known.size === 0) return { ...page, entries: withoutRepeats(page.entries) }
  return { entries: withoutRepeats([...page.entries, ...list.entries]), cursor: list.cursor }
}
