export interface NavigationSection {
  id: 'chat' | 'factors' | 'strategies' | 'trading' | 'market' | 'schedules'
  label: string
  icon: string
  /** Tints the square behind the icon. */
  tone: 'blue' | 'green' | 'purple' | 'gray'
}

export const NavigationSections: readonly NavigationSection[] = [
  { id: 'chat', label: '对话工作台', icon: 'chat', tone: 'blue' },
  { id: 'factors', label: '因子库', icon: 'factors', tone: 'green' },
  { id: 'strategies', label: '策略库', icon: 'strategies', tone: 'purple' },
  { id: 'trading', label: '仿真盘', icon: 'line-chart', tone: 'green' },
  { id: 'market', label: '行情', icon: 'trending-up', tone: 'blue' },
  { id: 'schedules', label: '定时任务', icon: 'tasks', tone: 'gray' },
]

export const [ChatSection, ...OtherSections] = NavigationSections

export type NavigationLayout = 'drawer' | 'sidebar' | 'rail'
