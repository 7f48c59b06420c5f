/*
 * Decides, without side effects, what a composer text leads to: nothing, a refusal with its
 * reason, a local action or a send with its delivery mode. `decideSend` first runs the checks that
 * hold for every text, then settles the mode, and passes slash texts through the command rules
 * before the message rules. All state comes in through `SendFacts`, so the caller has to gather it
 * fresh for each decision.
 */
import type { DeliveryMode } from '@/services/api/records/sessions'
import { REFERENCE_LIMIT } from '@/stores/next/limits'
import { CommandNames } from '../model/commandNames'
import { takesText } from './commands'
import { TOO_MANY_REFERENCES } from './draftReferences'

export const TEXT_ONLY_MODEL = '当前模型仅支持文本，请切换到多模态模型后分析图片。'

export interface SendFacts {
  /** Something is loading or on its way. */
  isOccupied: boolean
  needsAnswer: boolean
  deliveryBlocked: boolean
  chosenMode: DeliveryMode
  hasContent: boolean
  uploadsBusy: boolean
  referenceCount: number
  canStop: boolean
  contextBlocked: boolean
  hasRun: boolean
  /** A round has been answered and none is running. */
  canCompact(): boolean
  /** An image is attached that the model which would get the message cannot read. */
  isImageRefused(mode: DeliveryMode): boolean
}

type SendDecision =
  | { action: 'ignore' | 'new' | 'stop' | 'clone' }
  | { action: 'refuse'; reason: string }
  | { action: 'send'; mode: DeliveryMode }

const refuse = (reason: string): SendDecision => ({ action: 'refuse', reason })
const headOf = (text: string) => text.split(/\s/, 1)[0]

/**
 * A blocked delivery or a create-skill text forces the queue: a chosen "steer" with
 * `deliveryBlocked` true still gives "queue". The refused-image hint outside uses it too, so hint
 * and send agree on the mode.
 */
export function deliveryModeFor(text: string, chosenMode: DeliveryMode, deliveryBlocked: boolean): DeliveryMode {
  return deliveryBlocked || headOf(text) === CommandNames.createSkill ? 'queue' : chosenMode
}

/** None for a command that goes on as a message. */
function decideCommand(text: string, mode: DeliveryMode, facts: SendFacts): SendDecision | undefined {
  const head = headOf(text)
  if (head !== CommandNames.createSkill && facts.referenceCount > 0) {
    return refuse('控制命令不能携带资源引用；引用和文字已保留，请先移除引用再执行命令。')
  }
  // These compare the whole text, not its head, so the command followed by more words does not
  // match here. They also stand before the blocked check, which leaves both usable while a choice
  // is being processed.
  if (text === CommandNames.new) return { action: 'new' }
  if (text === CommandNames.stop) return facts.canStop ? { action: 'stop' } : refuse('当前没有运行中的任务')
  if (facts.deliveryBlocked && (head === CommandNames.clone || head === CommandNames.compact))
    return refuse('请等待选择处理完成')
  if (text === CommandNames.clone) return { action: 'clone' }
  if (!takesText(head)) return refuse('未知命令，输入 / 查看可用命令')
  if (mode === 'steer') return refuse('运行中只能插入普通消息')
  if (text === CommandNames.createSkill) return refuse('请描述需求，再发送以创建个人技能')
}

function decideMessage(text: string, mode: DeliveryMode, facts: SendFacts): SendDecision {
  const steers = mode === 'steer'
  const compacts = headOf(text) === CommandNames.compact
  // The mode decides which model is asked, so an image refused for steering may still pass when
  // queued.
  if (facts.isImageRefused(mode)) {
    return refuse(steers ? '当前任务使用的模型仅支持文本，请使用排队发送分析图片。' : TEXT_ONLY_MODEL)
  }
  if ((steers || compacts) && facts.contextBlocked) return refuse('会话上下文恢复完成后才能执行此操作')
  if (compacts && !facts.canCompact()) return refuse('请先完成一轮对话，再压缩上下文')
  if (steers && !facts.hasRun) return refuse('当前没有可引导的运行')
  return { action: 'send', mode }
}

/** What becomes of a trimmed text. The order of the checks decides which reason the user reads. */
export function decideSend(text: string, facts: SendFacts): SendDecision {
  if (facts.isOccupied) return { action: 'ignore' }
  if (facts.needsAnswer) return refuse('请先完成上方选择，或停止本轮等待')
  // Empty text alone is not enough to stop: attached content can go out without words.
  if (!text && !facts.hasContent) return { action: 'ignore' }
  if (facts.uploadsBusy) return refuse('请等待文件保存完成，或移除失败的上传项后再发送。')
  if (facts.referenceCount > REFERENCE_LIMIT) return refuse(TOO_MANY_REFERENCES)

  const mode = deliveryModeFor(text, facts.chosenMode, facts.deliveryBlocked)
  // An undefined command decision falls through to the message rules, which is how a command that
  // takes text gets sent.
  return (text.startsWith('/') && decideCommand(text, mode, facts)) || decideMessage(text, mode, facts)
}
