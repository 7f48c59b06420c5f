import { MainPagePath } from './routing'

/** The sections that an address of the main page may name. */
const MainPageSections = [
  'chat',
  'files',
  'factors',
  'strategies',
  'market',
  'schedules',
  'profile',
  'trading',
  'notifications',
] as const

const ID_KEYS = [
  'session_id',
  'factor_id',
  'strategy_id',
  'run_id',
  'version_id',
  'tuning_id',
  'symbol',
  'market',
  'account_id',
] as const

export type MainPageIdKey = (typeof ID_KEYS)[number]

const ID_PATTERN = /^[A-Za-z0-9_.:-]{1,160}$/

/** Whether the value may travel in an address of the main page. */
export function isMainPageId(value: unknown): value is string {
  return typeof value === 'string' && ID_PATTERN.test(value)
}

/** An address of the main page. An unknown section becomes the chat; what is no id is left out. */
export function nextPageUrl(section = 'chat', ids: Partial<Record<MainPageIdKey, unknown>> = {}): string {
  const parameters = [`section=${MainPageSections.find(known => known === section) ?? 'chat'}`]
  for (const key of ID_KEYS) {
    const id = ids[key]
    if (isMainPageId(id)) parameters.push(`${key}=${encodeURIComponent(id)}`)
  }
  return `${MainPagePath}?${parameters.join('&')}`
}
