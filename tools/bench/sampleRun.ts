/*
 * Makes up a research run whose model thinks, writes and calls two tools, request after request
 * without end, and cuts the wanted number of socket frames from it. The generators are nested: the
 * run hands over to its steps, and each step to the streams of its two blocks. They know nothing
 * of the transport; run id, times and sequence numbers are added when the frames are made. No
 * clock or chance is involved, so the same count gives the same frames.
 */
import type { RunEvent, SessionStats } from '../../src/services/api/records/runs'

export const RUN_ID = 'run-6f1c2a9d4b7e'

const StartTime = Date.parse('2026-03-02T01:30:00.000Z')
const Words = [
  '沪深300',
  '近三年',
  '的年化收益',
  '为 8.4%，',
  '最大回撤',
  '出现在',
  '二月；',
  '换手率',
  '明显高于',
  '基准。\n',
]

function statsAfter(requests: number): SessionStats {
  // These are the sums of the `usage` events so far. After two requests: 1800 + 600 + 8000 =
  // 10,400 in total, which is 5200 for each.
  const tokens = { input: 900 * requests, output: 300 * requests, cacheRead: 4000 * requests, cacheWrite: 0 }
  return {
    sessionId: 'runtime-1',
    userMessages: 1,
    assistantMessages: requests,
    toolCalls: 2 * requests,
    toolResults: 2 * requests,
    totalMessages: 1 + 3 * requests,
    tokens: { ...tokens, total: 5200 * requests },
    cost: 0.004 * requests,
    contextUsage: { tokens: 52_000, contextWindow: 200_000, percent: 26 },
  }
}

/**
 * Yields the deltas and returns the whole block, which `yield*` hands to the step. The content is
 * put together from the same deltas, so the closing message agrees with what was streamed. The
 * words start over after the tenth: 14 deltas are the full list and its first four.
 */
function* stream(kind: 'thinking' | 'text', messageId: string, contentIndex: number, deltas: number) {
  let content = ''
  for (let index = 0; index < deltas; index++) {
    const delta = Words[index % Words.length]
    content += delta
    yield { type: `${kind}_delta`, message_id: messageId, content_index: contentIndex, delta }
  }
  return { kind, content, content_index: contentIndex }
}

/** One request to the model and the tools it asks for: fifty runtime events. */
function* step(number: number): Generator<RunEvent> {
  const messageId = `message-${number}`
  yield { type: 'assistant_message_start', message_id: messageId }
  const thinking = yield* stream('thinking', messageId, 0, 14)
  const text = yield* stream('text', messageId, 1, 25)
  yield { type: 'assistant_message_end', message_id: messageId, stop_reason: 'toolUse', blocks: [thinking, text] }
  yield { type: 'usage', usage: { input: 900, output: 300, cacheRead: 4000, cacheWrite: 0, totalTokens: 5200 } }

  const read = { tool_call_id: `call-${number}-read`, name: 'read' }
  yield { type: 'tool_start', ...read, detail: { kind: 'file', path: `data/prices-${number}.csv` } }
  yield { type: 'tool_end', ...read, is_error: false, duration_ms: 40, detail: { output: Words.join('') } }

  const bash = { tool_call_id: `call-${number}-bash`, name: 'bash' }
  const operation = { ...bash, operation_id: `operation-${number}` }
  yield { type: 'tool_start', ...bash, detail: { kind: 'command', command: 'python backtest.py --years 3' } }
  yield { type: 'tool_operation_started', ...operation, fingerprint: 'b5d4045c3f466fa9' }
  // Comes on top of the fifty: `sampleFrames` sends it as a `stage` frame, not as a runtime event.
  yield { type: 'stage', stage: { code: 'tool_running' } }
  yield { type: 'tool_update', ...bash, detail: { output: 'loading 732 trading days\n' } }
  yield { type: 'tool_operation_finished', ...operation, success: true, duration_ms: 900 }
  yield { type: 'tool_end', ...bash, is_error: false, duration_ms: 910, detail: { output: 'done\n', exitCode: 0 } }
  yield { type: 'session_stats', phase: 'update', stats: statsAfter(number) }
}

function* endlessRun(): Generator<RunEvent> {
  yield { type: 'started', root_turn_id: 'turn-1' }
  yield { type: 'session_stats', phase: 'baseline', stats: statsAfter(0) }
  // Has no end of its own, so whoever reads it must stop.
  for (let number = 1; ; number++) yield* step(number)
}

/** The first events of a long research run, as the socket frames that carry them. */
export function sampleFrames(count: number): string[] {
  const frames: string[] = []
  let seq = 0
  for (const event of endlessRun()) {
    // Looked at before a frame is added, so a count of 0 gives an empty list. The count must be a
    // whole number from 0 up, or the two never meet.
    if (frames.length === count) break
    // Frames are 20 ms apart, stages included: the one at index 50 comes a second after the first.
    const at = new Date(StartTime + frames.length * 20).toISOString()
    // A stage carries its time inside and uses up no number, so the runtime events are numbered
    // without gaps. The start takes 1 and 2, the first step 3 to 52.
    const data = event.stage
      ? { ...event, run_id: RUN_ID, stage: { ...event.stage, at } }
      : { ...event, run_id: RUN_ID, seq: ++seq, at }
    frames.push(
      JSON.stringify({ type: 'event', channel: `run:${RUN_ID}`, event: event.stage ? 'stage' : 'runtime', data }),
    )
  }
  return frames
}
