/** The one line that stands for a group of actions. */
import type { TimelineBlock } from '@/services/api/records/runs'
import { hasOwn } from '@/utils/values'
import {
  ActivityLabels,
  activityBlockLabel,
  compactionLabel,
  pickTranslation,
  questionLabel,
  thinkingLabel,
  type Translate,
} from './activityLabels'
import { activityCategory, fetchErrorOf, isQuestion, outcomeOf, statusOf, type ActivityCategory } from './blockFacts'

export type SummaryIcon = 'compaction' | 'brain' | 'book' | 'pen' | 'terminal' | 'search' | 'wrench'

export interface GroupSummary {
  text: string
  icon: SummaryIcon
}

interface SummaryOptions {
  /** The group is where the run works now. */
  live?: boolean
  waitingModel?: boolean
  compactionActive?: boolean
  translate?: Translate
}

interface Headline {
  text: string
  icon?: SummaryIcon
  /** A status that the text tells already. */
  ownStatus?: string
}

/**
 * Typed as a full Record, so a category added to ActivityCategory does not compile until it has an
 * icon here.
 */
const CategoryIcons: Record<ActivityCategory, SummaryIcon> = {
  read: 'book',
  file: 'book',
  web_fetch: 'book',
  write: 'pen',
  edit: 'pen',
  command: 'terminal',
  search: 'search',
  web_search: 'search',
  other: 'wrench',
  compaction: 'compaction',
}

/**
 * Thinking is tested first because it has its own icon. A block without a category falls back to
 * 'other' and so gets the wrench.
 */
function summaryIcon(block: TimelineBlock): SummaryIcon {
  return block.kind === 'thinking' ? 'brain' : CategoryIcons[activityCategory(block) ?? 'other']
}

/** A fetch that brought an error has failed, though the call itself completed. */
const resultOf = (block: TimelineBlock) => (fetchErrorOf(block) ? 'failed' : statusOf(block))
/**
 * The three forms are simplified Chinese, traditional Chinese and English, in the order that the
 * other pickTranslation calls here follow too.
 */
const separator = (translate?: Translate) => pickTranslation(translate, ['、', '、', ', '])

/**
 * Picks the one step that tells what a live group is doing, and the first match wins: active
 * compaction, a compaction as last block, the latest tool still at work, waiting for the model,
 * then the last block. It reads `last.kind` unchecked, so `blocks` must not be empty.
 */
function currentStep(blocks: TimelineBlock[], { waitingModel, compactionActive, translate }: SummaryOptions): Headline {
  const stepOf = (block: TimelineBlock) => ({
    text: activityBlockLabel(block, resultOf(block), translate),
    icon: summaryIcon(block),
  })
  const last = blocks[blocks.length - 1]
  if (compactionActive) return { text: compactionLabel('running', translate), icon: 'compaction' }
  // The label is built from this same status, so ownStatus keeps actionGroupSummary from adding it
  // again as a note.
  if (last.kind === 'compaction') return { ...stepOf(last), ownStatus: resultOf(last) }

  // Looks past later blocks that are not at work: for a running `ls` followed by a thought, the
  // command is still the headline. `filter` makes a new array, so `pop` leaves the caller's blocks
  // alone.
  const working = blocks
    .filter(block => block.kind === 'tool' && ['running', 'observed'].includes(resultOf(block)))
    .pop()
  if (working) return stepOf(working)
  // Comes before the last block, so a completed read with waitingModel set gives '等待模型' and not
  // the finished read.
  if (waitingModel)
    return { text: pickTranslation(translate, ['等待模型', '等待模型', 'Waiting for model']), icon: 'brain' }
  // A command's label names its status, other labels leave that to the note: a cancelled bash
  // gives '已取消运行命令', a cancelled read gives '文件读取 · 已取消'.
  return { ...stepOf(last), ownStatus: activityCategory(last) === 'command' ? resultOf(last) : undefined }
}

/**
 * One success outweighs any number of failures, and 'completed' is preferred to 'skipped'. Without
 * a success the latest failure speaks for the group, and with neither the label is asked for an
 * empty status.
 */
function compactionOutcome(statuses: string[], translate?: Translate): Headline {
  const success = ['completed', 'skipped'].find(status => statuses.includes(status))
  if (success) return { text: compactionLabel(success, translate) }
  const failure = statuses.filter(status => status === 'failed' || status === 'cancelled').pop()
  // Just the latest failure counts as told. For 'cancelled' followed by 'failed' the headline
  // tells the failure, and the cancellation is still added as a note.
  return { text: compactionLabel(failure ?? '', translate), ownStatus: failure }
}

/**
 * Reached when no block in the group has a category, so the line can speak only of the thoughts,
 * or of activity in general when there are none.
 */
function thinkingOutcome(blocks: TimelineBlock[], translate?: Translate): Headline {
  const thoughts = blocks.filter(block => block.kind === 'thinking')
  if (thoughts.length === 0) return { text: pickTranslation(translate, ['操作过程', '操作過程', 'Activity']) }
  return { text: thinkingLabel(thoughts.some(block => statusOf(block) === 'completed') ? 'completed' : '', translate) }
}

function pastWork(blocks: TimelineBlock[], translate?: Translate): Headline {
  // `?? []` makes flatMap drop blocks without a category. The Set keeps first-seen order, so the
  // texts follow the order in which each kind of work began.
  const categories = [...new Set(blocks.flatMap(block => activityCategory(block) ?? []))]
  const resultsOf = (category: ActivityCategory) =>
    blocks.filter(block => activityCategory(block) === category).map(resultOf)
  if (categories.length === 0) return thinkingOutcome(blocks, translate)
  // Compaction gets its own wording only when it stands alone; next to other work it is one more
  // text in the list below.
  if (categories.length === 1 && categories[0] === 'compaction')
    return compactionOutcome(resultsOf('compaction'), translate)

  const texts = categories.map(category => {
    // One completed block is enough for the done form. Two completed reads and a cancelled bash
    // give '读取了文件、命令操作', while a single fetch that brought an error counts as failed and stays at
    // the plain '网页读取'.
    const forms = resultsOf(category).includes('completed') ? ActivityLabels.done : ActivityLabels.plain
    return pickTranslation(translate, forms[category])
  })
  return { text: texts.join(separator(translate)) }
}

/** `blocks` is never empty. */
export function actionGroupSummary(blocks: TimelineBlock[], options: SummaryOptions = {}): GroupSummary {
  const { live, translate } = options
  const last = blocks[blocks.length - 1]
  // A question at the end of the group replaces the whole summary, live or not, so neither other
  // work nor status notes appear beside it.
  if (isQuestion(last) || (last.kind === 'tool' && ['waiting_user_input', 'answered'].includes(statusOf(last)))) {
    return { text: questionLabel(outcomeOf(last), translate), icon: 'wrench' }
  }

  const headline = live ? currentStep(blocks, options) : pastWork(blocks, translate)
  // The Set makes two cancelled blocks yield one note. Statuses without a note text drop out, and
  // hasOwn keeps a status that matches an inherited property name from being looked up.
  const notes = [...new Set(blocks.map(resultOf))]
    .filter(status => hasOwn(ActivityLabels.notes, status) && status !== headline.ownStatus)
    .map(status => pickTranslation(translate, ActivityLabels.notes[status]))
  // When the headline brings no icon, the first block that is not a thought supplies it. A group
  // of thoughts alone falls back to `last` and so shows the brain.
  return {
    text: notes.length > 0 ? `${headline.text} · ${notes.join(separator(translate))}` : headline.text,
    icon: headline.icon ?? summaryIcon(blocks.find(block => block.kind !== 'thinking') ?? last),
  }
}
