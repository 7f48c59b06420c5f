import { isTerminalRunStatus, type RunEvent, type RunRecord } from '@/services/api/records/runs'
import { recordsIn } from '@/utils/values'

/**
 * Gives a function that is shown each replayed event and says whether the replay has come as far as the stored run.
 * A stored run does not name its last event, so its last block tells: by its number, and by its length if it is text.
 */
export function trackReplay(stored: RunRecord | undefined): (event: RunEvent) => boolean {
  const blocks = recordsIn(stored?.timeline)
  const last = blocks[blocks.length - 1]
  const lastSeq = last?.seq
  if (typeof lastSeq !== 'number') return () => true

  const isStreamed = last.kind === 'text' || last.kind === 'thinking'
  let missingLength = isStreamed ? (last.content?.length ?? 0) : 0

  return event => {
    if (isTerminalRunStatus(event.type)) return true
    if (typeof event.seq !== 'number' || event.seq < lastSeq) return false
    if (event.type === `${last.kind}_delta`) missingLength -= String(event.delta ?? event.content ?? '').length
    return missingLength <= 0 || event.type === 'assistant_message_end'
  }
}
