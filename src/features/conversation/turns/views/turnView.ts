/** A turn prepared for display. */
import { runIdOf, type RunRecord } from '@/services/api/records/runs'
import type { MessageRecord, TurnRecord, UserInputRequest } from '@/services/api/records/sessions'
import { isNonBlankText, ownValue, recordsIn, textOf } from '@/utils/values'
import { appendReferenceLinks } from '../../model/referenceLinks'
import { answersOf, hasAnswerMaterial } from './answers'
import { durationText } from './durationText'
import { runIdsOf } from './runBlocks'

export interface MessageEntry {
  kind: 'message'
  message: MessageRecord
  /** The content, with a link for each reference that it does not link itself. */
  renderContent: string
  websiteSources: unknown[]
}

/** The activity entry marks where the work of the turn's runs is shown. Every view has exactly one. */
type TurnEntry = MessageEntry | { kind: 'activity' }

export interface TurnView extends TurnRecord {
  entries: TurnEntry[]
  processTitle: string
  /** All answers of the turn, for copying. */
  answerContent: string
  lastAnswerId?: string
  userInputs: UserInputRequest[]
}

const NO_SOURCES: unknown[] = []
const CommandTitles = { fork: '创建分支', compact: '压缩上下文' }

export function lastRunOf({ runs }: Pick<TurnRecord, 'runs'>): RunRecord | undefined {
  return runs[runs.length - 1]
}

function runWithId(turn: TurnRecord, runId?: string | null): RunRecord | undefined {
  return runId ? turn.runs.find(run => runIdsOf(run).includes(runId)) : undefined
}

export function runOfMessage(turn: TurnRecord, message: MessageRecord): RunRecord | undefined {
  return runWithId(turn, message.run_id) ?? lastRunOf(turn)
}

export function websiteSourcesOf(run: RunRecord | undefined): unknown[] {
  return Array.isArray(run?.website_sources) ? run.website_sources : NO_SOURCES
}

export function messageEntriesOf(view: TurnView | undefined, role: MessageRecord['role']): MessageEntry[] {
  return (view?.entries ?? []).flatMap(entry =>
    entry.kind === 'message' && entry.message.role === role ? [entry] : [],
  )
}

export function contentWithLinks(message: MessageRecord): string {
  return appendReferenceLinks(textOf(message.content) ?? '', message.workspace_references, message.asset_references)
}

/** A message that steered one of the turn's runs is shown inside that run's activity. */
function userMessagesOf(turn: TurnRecord): MessageRecord[] {
  const hasSteered = (message: MessageRecord) => message.delivery_mode === 'steer' && runWithId(turn, message.run_id)
  return recordsIn(turn.messages).filter(message => message.role === 'user' && !hasSteered(message))
}

function assistantMessagesOf(turn: TurnRecord): MessageRecord[] {
  const answering = turn.runs.filter(hasAnswerMaterial)
  const stored = recordsIn(turn.messages).filter(message => {
    if (message.role !== 'assistant' || answering.some(run => runIdOf(run) === message.run_id)) return false
    return isNonBlankText(message.content) || message.workspace_references?.length || message.asset_references?.length
  })
  return [...stored, ...answering.flatMap(answersOf)]
}

function processTitleOf(turn: TurnRecord): string {
  const run = lastRunOf(turn)
  if (run?.inherited_partial) return '继承的执行过程'
  if (run?.status === 'suspended') return '已挂起'

  const durations = turn.runs.flatMap(({ duration_ms: ms }) =>
    Number.isFinite(ms) && Number(ms) >= 0 ? [Number(ms)] : [],
  )
  const took = durations.length > 0 && `用时 ${durationText(durations.reduce((sum, ms) => sum + ms))}`
  return [ownValue(CommandTitles, run?.command ?? ''), took].filter(Boolean).join(' · ') || '查看执行过程'
}

export function buildTurnView(turn: TurnRecord, userInputs: UserInputRequest[] = []): TurnView {
  function entryOf(message: MessageRecord): MessageEntry {
    const websiteSources = websiteSourcesOf(runOfMessage(turn, message))
    return { kind: 'message', message, renderContent: contentWithLinks(message), websiteSources }
  }

  const answers = assistantMessagesOf(turn)
  return {
    ...turn,
    messages: recordsIn(turn.messages),
    entries: [...userMessagesOf(turn).map(entryOf), { kind: 'activity' }, ...answers.map(entryOf)],
    processTitle: processTitleOf(turn),
    answerContent: answers.map(message => message.content).join('\n'),
    lastAnswerId: answers[answers.length - 1]?.id,
    userInputs,
  }
}

export function userInputsOf(turn: TurnRecord, requests: readonly UserInputRequest[]): UserInputRequest[] {
  return requests.filter(request => request.root_turn_id === turn.id || runWithId(turn, request.run_id))
}
