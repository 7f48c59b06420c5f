/** What the agent did and does for a turn, run by run. */
import { isTerminalRunStatus, runIdOf, type RunRecord, type TimelineBlock } from '@/services/api/records/runs'
import type { MessageRecord, TurnProcessPage, TurnRecord, UserInputRequest } from '@/services/api/records/sessions'
import { recordsIn, textOf } from '@/utils/values'
import { runIdsOf, splitRunBlocks, tidyTimeline } from '../../turns/views/runBlocks'
import { splitRunImages, withoutRepeatedImages } from '../images/splitRunImages'
import { activityEntries, seqOf, type ActivityEntry } from './activityEntries'
import { isRunningCompaction, isWaitingForUser } from './blockFacts'
import { actionGroupSummary } from './groupSummary'
import { asAnswered, isAnswerOnItsWay, requestsOfRun, withRequest } from './questionBlocks'

export interface RunActivityView {
  run: RunRecord
  id: string
  /** The run goes on, or waits for the user. */
  live: boolean
  waiting: boolean
  /** The user has answered and the run has not gone on yet. */
  resuming: boolean
  entries: ActivityEntry[]
  /** Shown below the process once the run is over. */
  deliveredImages: TimelineBlock[]
  /** Steering messages that came after the last step; also shown below the process. */
  finalSteering: MessageRecord[]
  stage: string
  /** No entry tells what the run does now, so the stage gets a line of its own. */
  stageOnly: boolean
  /** The run has steps, loaded or not. */
  hasProcess: boolean
}

type ActivityTurn = Pick<TurnRecord, 'id' | 'runs' | 'messages'>
type Progress = Pick<RunActivityView, 'live' | 'waiting' | 'resuming'>

const StartingStages = ['queued', 'preparing_sandbox', 'creating_sandbox', 'starting_runtime', 'starting_pi']

function progressOf(run: RunRecord, requests: UserInputRequest[], isLast: boolean): Progress {
  // A suspended run is not finished: it goes on once its question is answered.
  const isUnfinished = !['completed', 'failed', 'cancelled', 'unknown'].includes(run.status ?? '')
  const asks =
    requests.length > 0
      ? requests.some(request => request.status === 'pending')
      : isLast && (run.stage?.code === 'waiting_user_input' || recordsIn(run.timeline).some(isWaitingForUser))

  const waiting = isUnfinished && asks
  const resuming = isUnfinished && requests.some(isAnswerOnItsWay)
  return { waiting, resuming, live: waiting || resuming || (isUnfinished && !isTerminalRunStatus(run.status)) }
}

function processBlocksOf(run: RunRecord, page: TurnProcessPage | undefined): TimelineBlock[] {
  const hasOwnProcess = run.process_loaded === true && Array.isArray(run.timeline)
  const segment = hasOwnProcess ? undefined : page?.segments.find(({ run_id }) => run_id === runIdOf(run))
  return splitRunBlocks(segment ? { ...run, timeline: segment.timeline } : run).processBlocks
}

/** Live image blocks do not name their tool. */
function withReadImagesNamed(blocks: TimelineBlock[]): TimelineBlock[] {
  const readCalls = new Set(
    blocks.flatMap(block => (block.kind === 'tool' && block.name === 'read' ? [block.tool_call_id] : [])),
  )
  return blocks.map(block => {
    const isRead = block.kind === 'image' && !block.name && block.tool_call_id && readCalls.has(block.tool_call_id)
    return isRead ? { ...block, name: 'read' } : block
  })
}

function needsStageLine(code: string, entries: ActivityEntry[], isCompacting: boolean): boolean {
  if (code === 'compacting') return !isCompacting
  if (code === 'waiting_model') return entries[entries.length - 1]?.kind !== 'actions'
  return code === 'summarizing' || (StartingStages.includes(code) && entries.length === 0)
}

function viewOf(
  run: RunRecord,
  turn: ActivityTurn,
  userInputs: readonly UserInputRequest[],
  readProcess: (isLive: boolean) => TimelineBlock[],
): RunActivityView {
  const id = runIdOf(run)
  const runIds = runIdsOf(run)
  const isLast = run === turn.runs[turn.runs.length - 1]
  const requests = requestsOfRun(run, turn, userInputs)
  const { live, waiting, resuming } = progressOf(run, requests, isLast)

  const process = withReadImagesNamed(readProcess(live))
  // A later run has taken over, so what this one asked has been answered.
  const isSuperseded = !isLast && !requests.some(request => request.status === 'pending' || isAnswerOnItsWay(request))
  const withQuestions = requests.reduce(
    (blocks, request) => withRequest(blocks, request, run),
    isSuperseded ? process.map(asAnswered) : process,
  )
  const blocks = withoutRepeatedImages(withQuestions, id)
  const deliveredImages = live
    ? []
    : splitRunImages({ runId: id, blocks, runIds, readAttempts: run.image_read_attempts })
  const steps = blocks.filter(block => !deliveredImages.includes(block))

  const steering = turn.messages.filter(
    message => message.delivery_mode === 'steer' && runIds.includes(message.run_id ?? ''),
  )
  const isAfterLastStep = ({ event_seq }: MessageRecord) =>
    !live && typeof event_seq === 'number' && steps.every(block => event_seq > seqOf(block))

  const code = textOf(run.stage?.code) ?? ''
  const compactionActive = code === 'compacting' && blocks.some(isRunningCompaction)
  const current = { live, waitingModel: code === 'waiting_model', compactionActive }
  const entries = activityEntries(
    id,
    steps,
    steering.filter(message => !isAfterLastStep(message)),
    (group, isLastGroup) => actionGroupSummary(group, isLastGroup ? current : {}),
  )

  return {
    run,
    id,
    live,
    waiting,
    resuming,
    entries,
    deliveredImages,
    finalSteering: steering.filter(isAfterLastStep),
    stage: resuming ? 'user_input_resuming' : waiting ? 'waiting_user_input' : code,
    stageOnly: waiting || resuming || (live && needsStageLine(code, entries, compactionActive)),
    hasProcess: Boolean(run.process_count || run.process_has_more || run.process?.length || process.length),
  }
}

export function buildRunActivity(
  turn: ActivityTurn,
  page?: TurnProcessPage,
  userInputs: readonly UserInputRequest[] = [],
): RunActivityView[] {
  if (turn.runs.length > 0) {
    return turn.runs.map(run =>
      viewOf(run, turn, userInputs, isLive => processBlocksOf(run, isLive ? undefined : page)),
    )
  }

  // Nothing tells which text of such a run is its answer, so all of it counts as process.
  const runs = (page?.segments ?? []).map(({ run_id, timeline }) => ({ id: run_id, status: 'completed', timeline }))
  return runs.map(run => viewOf(run, { ...turn, runs }, userInputs, () => tidyTimeline(run.timeline, run.id)))
}
