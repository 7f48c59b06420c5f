import type { SlashCommand } from '../suggestions/types'

export const CREATE_SKILL = '/create_skill'
export const COMPACT = '/compact'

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
    command('/clone', '复制会话', '复制当前会话进度', 'copy', isAtRest),
    command(COMPACT, '压缩上下文', '压缩当前会话上下文，保留摘要', 'shrink', isAtRest),
    command('/new', '新建会话', '新建一个空白会话', 'add', !facts.needsAnswer),
    command('/stop', '停止运行', '停止当前运行', 'pause', facts.canStop && !facts.stopping),
    command(CREATE_SKILL, '创建个人技能', '描述需求，创建个人技能', 'sparkles', !facts.needsAnswer),
  ]
}

/** These go to the gateway as a message, and more words may follow them. */
export function takesText(name: string): boolean {
  return name === COMPACT || name === CREATE_SKILL
}
