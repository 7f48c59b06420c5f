import { isRecord, recordsIn } from '@/utils/values'
import type { TurnsPage } from './sessions'

/** Every turn comes out with a list of messages and a list of runs, both of records only. */
export function readTurnsPage(reply: unknown): TurnsPage {
  if (!isRecord(reply) || !Array.isArray(reply.turns)) throw new Error('对话记录的格式不正确')
  const turns = recordsIn(reply.turns).map(turn => ({
    ...turn,
    messages: recordsIn(turn.messages),
    runs: recordsIn(turn.runs),
  }))
  return { ...reply, turns } as unknown as TurnsPage
}
