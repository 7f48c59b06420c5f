import { CommandNames } from '../model/commandNames'
import type { SlashCommand } from '../suggestions/types'

interface CommandFacts {
  /** The store is loading, or the session is being cloned or forked. */
  isLocked: boolean
  hasSession: boolean
  running: boolean
  needsAnswer: boolean
  deliveryBlocked: boolean
  contextBlocked: boolean
  canStop: boolean
  stopping: boolean
}

export function slashCommands(facts: CommandFacts): SlashCommand[] {
  const isAtRest = facts.hasSession && !facts.running && !facts.deliveryBlocked && !facts.contextBlocked
  const command = (name: string, label: string, description: string, icon: string, isAvailable: boolean) => ({
    name,
    label,
    description,
    icon,
    disabled: facts.isLocked || !isAvailable,
  })

  return [
    command(CommandNames.clone, '复制会话', '复制当前会话进度', 'copy', isAtRest),
    command(CommandNames.compact, '压缩上下文', '压缩当前会话上下文，保留摘要', 'shrink', isAtRest),
    command(CommandNames.new, '新建会话', '新建一个空白会话', 'add', !facts.needsAnswer),
    command(CommandNames.stop, '停止运行', '停止当前运行', 'pause', facts.canStop && !facts.stopping),
    command(CommandNames.createSkill, '创建个人技能', '描述需求，创建个人技能', 'sparkles', !facts.needsAnswer),
  ]
}

/** These go to the gateway as a message, and more words may follow them. */
export function takesText(name: string): boolean {
  return name === CommandNames.compact || name === CommandNames.createSkill
}
