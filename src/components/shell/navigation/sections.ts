/*
 * Holds the fixed list of sections the shell's navigation can offer, with their wording read from
 * SectionLabels so that a section carries one name throughout. The list is exported only in two
 * parts, the chat entry and the remainder.
 */
import { SectionLabels } from '../sections'

export interface NavigationSection {
  id: 'chat' | 'factors' | 'strategies' | 'trading' | 'market' | 'schedules'
  label: string
  icon: string
  /** Tints the square behind the icon. */
  tone: 'blue' | 'green' | 'purple' | 'gray'
}

const NavigationSections: readonly NavigationSection[] = [
  { id: 'chat', label: SectionLabels.chat, icon: 'chat', tone: 'blue' },
  { id: 'factors', label: SectionLabels.factors, icon: 'factors', tone: 'green' },
  { id: 'strategies', label: SectionLabels.strategies, icon: 'strategies', tone: 'purple' },
  { id: 'trading', label: SectionLabels.trading, icon: 'line-chart', tone: 'green' },
  { id: 'market', label: SectionLabels.market, icon: 'trending-up', tone: 'blue' },
  { id: 'schedules', label: SectionLabels.schedules, icon: 'tasks', tone: 'gray' },
]

/**
 * Splits by position, not by id: the chat entry must stay first in the array, or another section
 * would be exported as ChatSection.
 */
export const [ChatSection, ...OtherSections] = NavigationSections

export type NavigationLayout = 'drawer' | 'sidebar' | 'rail'
