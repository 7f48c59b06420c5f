/** Small records of a conversation. Unless told otherwise they belong to the turn "t1" and its completed run "r1". */
import type { RunRecord, TimelineBlock, ToolDetail } from '@/services/api/records/runs'
import type { MessageRecord, TurnRecord, UserInputRequest } from '@/services/api/records/sessions'

type BlockFields = Partial<TimelineBlock>

/**
 * `fields` is spread last, so whatever a caller passes replaces the default, even an explicit
 * `undefined`. Each call makes its own timeline array.
 */
export function aRun(fields: RunRecord = {}): RunRecord {
  return { id: 'r1', status: 'completed', message_boundaries: true, timeline: [], ...fields }
}

export function aTurn(run: RunRecord, fields: Partial<TurnRecord> = {}): TurnRecord {
  return { id: 't1', ordinal: 1, messages: [], runs: [run], ...fields }
}

/**
 * The id doubles as the content: `aMessage('m1')` is a user message that reads "m1".
 */
export function aMessage(id: string, fields: Partial<MessageRecord> = {}): MessageRecord {
  return { id, role: 'user', content: id, run_id: 'r1', ...fields }
}

export function aRequest(fields: Partial<UserInputRequest> = {}): UserInputRequest {
  return { id: 'u1', version: 1, status: 'pending', questions: [], run_id: 'r1', ...fields }
}

export function aText(id: string, fields: BlockFields = {}): TimelineBlock {
  return { id, kind: 'text', content: id, status: 'completed', ...fields }
}

/**
 * The id comes from the name, so two uses of one tool in a timeline need their own `id` in
 * `fields`. `detail` is merged over the generic kind, while a `detail` inside `fields` replaces
 * the merged one whole.
 */
export function aTool(
  name: string,
  status = 'completed',
  detail: Partial<ToolDetail> = {},
  fields: BlockFields = {},
): TimelineBlock {
  return { id: `tool:${name}`, kind: 'tool', name, status, detail: { kind: 'generic', ...detail }, ...fields }
}

/**
 * Image blocks share this one object unless `fields` brings another, so don't change it in place.
 */
export const StoredImage = { image_id: 'a'.repeat(64), mime_type: 'image/png', size_bytes: 2048, content_index: 0 }

export function anImage(id: string, fields: BlockFields = {}): TimelineBlock {
  return { id, kind: 'image', image: StoredImage, ...fields }
}
