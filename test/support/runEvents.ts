/** Builders for run events and statistics. */
import type { RunEvent, SessionStats } from '@/services/api/records/runs'

/** The time so many seconds into a test's run. */
export function atSecond(second: number): string {
  return new Date(Date.UTC(2026, 2, 2, 1, 0, second)).toISOString()
}

/** Numbers the runtime events from 1; event n happens at second n unless it names its own time. */
export function numbered(...events: RunEvent[]): RunEvent[] {
  let seq = 0
  return events.map(event => (event.type === 'stage' ? event : { seq: ++seq, at: atSecond(seq), ...event }))
}

export function aStageEvent(code: string, second: number): RunEvent {
  return { type: 'stage', stage: { code, at: atSecond(second) } }
}

export function someStats(input: number, fields: Partial<SessionStats> = {}): SessionStats {
  return {
    sessionId: 'runtime-1',
    userMessages: 1,
    assistantMessages: 1,
    toolCalls: 0,
    toolResults: 0,
    totalMessages: 2,
    tokens: { input, output: 0, cacheRead: 0, cacheWrite: 0, total: input },
    cost: input / 1000,
    ...fields,
  }
}
