/** The agent's questions inside a run's process. The session's list of them is newer than the run's blocks. */
import type { RunRecord, TimelineBlock } from '@/services/api/records/runs'
import type { TurnRecord, UserInputRequest } from '@/services/api/records/sessions'
import { runIdsOf } from '../../turns/views/runBlocks'
import { detailOf, isPendingQuestion } from './blockFacts'

/** Answered, but the run has not taken the answer up yet. */
export function isAnswerOnItsWay({ status, delivery_state }: UserInputRequest): boolean {
  return status === 'answered' && !['consumed', 'resumed', 'failed'].includes(delivery_state ?? '')
}

/** The last run also takes the turn's questions whose run is not loaded. */
export function requestsOfRun(
  run: RunRecord,
  turn: Pick<TurnRecord, 'id' | 'runs'>,
  requests: readonly UserInputRequest[],
): UserInputRequest[] {
  const isLast = run === turn.runs[turn.runs.length - 1]
  return requests.filter(({ run_id = '', root_turn_id }) => {
    if (runIdsOf(run).includes(run_id)) return true
    const isOfTurn = root_turn_id === (run.root_turn_id || turn.id)
    return isLast && isOfTurn && !turn.runs.some(other => runIdsOf(other).includes(run_id))
  })
}

export function asAnswered(block: TimelineBlock): TimelineBlock {
  if (!isPendingQuestion(block)) return block
  return { ...block, status: 'answered', detail: { ...detailOf(block), kind: 'user_input', status: 'answered' } }
}

function asksFor(block: TimelineBlock, request: UserInputRequest): boolean {
  if (block.kind !== 'tool') return false
  const detail = detailOf(block)
  if ([detail.user_input_id, detail.request_id, block.user_input_id].includes(request.id)) return true
  return Boolean(request.tool_call_id) && block.tool_call_id === request.tool_call_id
}

/** Lays the request over the block that asked it, or adds a block for it. */
export function withRequest(blocks: TimelineBlock[], request: UserInputRequest, run: RunRecord): TimelineBlock[] {
  const linked = blocks.find(block => asksFor(block, request))
  const asking: TimelineBlock = linked ?? {
    id: `user-input:${request.id}`,
    kind: 'tool',
    seq: request.requested_seq ?? run.last_seq ?? 0,
    name: 'request_user_input',
    content: '',
  }
  const updated: TimelineBlock = {
    ...asking,
    status: request.status === 'pending' ? 'waiting_user_input' : request.status,
    detail: {
      ...detailOf(asking),
      kind: 'user_input',
      status: request.status,
      user_input_id: request.id,
      questions: request.questions,
      answers: request.answers ?? undefined,
    },
  }
  return linked ? blocks.map(block => (block === linked ? updated : block)) : [...blocks, updated]
}
