import type { PageId } from '@/stores/next/types'
import type { ResearchTabKind } from '@/stores/next/workbench/types'

export const WorkspaceSections: readonly { id: PageId; label: string }[] = [
  { id: 'chat', label: '对话工作台' },
  { id: 'files', label: '文件' },
  { id: 'factors', label: '因子库' },
  { id: 'strategies', label: '策略库' },
  { id: 'trading', label: '仿真盘' },
  { id: 'market', label: '行情' },
  { id: 'schedules', label: '定时任务' },
  { id: 'profile', label: '个人中心' },
  { id: 'notifications', label: '通知中心' },
]

export type DocumentKind = 'file' | ResearchTabKind

/** The section on which a kind of document stands by itself. It also names that kind's pane of the navigator. */
export const SECTION_OF_DOCUMENT = { file: 'files', factor: 'factors', strategy: 'strategies' } as const

export const RESEARCH_KINDS: readonly ResearchTabKind[] = ['factor', 'strategy']

export function findSection(id: string | undefined) {
  return WorkspaceSections.find(section => section.id === id)
}
