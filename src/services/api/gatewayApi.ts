import { apiRequest } from './http'
import { apiGet, apiSend, type Query } from './operations/calls'
import { profile } from './operations/profile'
import { createResearchApi, searchEtfs } from './operations/research'
import { channels, schedules } from './operations/schedules'
import { sessions } from './operations/sessions'
import { workspace } from './operations/workspace'
import type { CompactionConfig, HomepageCard, ModelsReply, UserConfig } from './records/settings'

/**
 * Every operation of the gateway API. Each is one call, and gives the reply as it came or fails with that call's
 * `ApiError`. A reply stays `unknown` until there is code that reads it.
 */
export const GatewayApi = {
  capabilities: () => apiRequest('/api/capabilities', { auth: 'public' }),
  models: () => apiGet<ModelsReply>('models'),
  pricing: () => apiGet('pricing'),
  userConfig: () => apiGet<UserConfig>('user/config'),
  updateUserConfig: ({ model_id, thinking_level }: UserConfig) =>
    apiSend<Partial<UserConfig>>('user/config', thinking_level ? { model_id, thinking_level } : { model_id }, 'PUT'),
  /** Null returns to the platform's default. */
  updateCompaction: (threshold: number | null) =>
    apiSend<CompactionConfig>('user/config/compaction', { threshold_percent: threshold }, 'PUT'),
  homepageCards: () => apiGet<{ cards: HomepageCard[] }>('homepage-cards', { locale: 'zh-CN' }),

  sessions,
  factors: createResearchApi('factors'),
  strategies: createResearchApi('strategies'),
  research: { list: (path: string, query?: Query) => apiGet(path, query), searchEtfs },
  workspace,
  schedules,
  profile,
  channels,
}
