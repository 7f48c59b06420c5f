import type { ResearchAssetKind } from '@/services/api/records/research'
import type { PageId } from '@/stores/next/types'
import { hasOwn } from '@/utils/values'

export const SectionLabels: Readonly<Record<PageId, string>> = {
  chat: '对话工作台',
  files: '文件',
  factors: '因子库',
  strategies: '策略库',
  trading: '仿真盘',
  market: '行情',
  schedules: '定时任务',
  profile: '个人中心',
  notifications: '通知中心',
}

export type DocumentKind = 'file' | ResearchAssetKind

/** The section on which a kind of document stands by itself. It also names that kind's pane of the navigator. */
export const SECTION_OF_DOCUMENT = { file: 'files', factor: 'factors', strategy: 'strategies' } as const

export const RESEARCH_KINDS: readonly ResearchAssetKind[] = ['factor', 'strategy']

export function findSection(id: string | undefined): PageId | undefined {
  return id !== undefined && hasOwn(SectionLabels, id) ? (id as PageId) : undefined
}
