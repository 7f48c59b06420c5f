import { apiRequest } from './http'
import { apiGet, apiSend, type Query } from './operations/calls'
import { profile } from './operations/profile'
import { createResearchApi, searchEtfs } from './operations/research'
import { readCapabilities } from './operations/researchReplies'
import { channels, schedules } from './operations/schedules'
import { sessions } from './operations/sessions'
import { readCompaction, readHomepageCards, readModels, readUserConfig } from './operations/settingsReplies'
import { workspace } from './operations/workspace'
import type { UserConfig } from './records/settings'

/**
 * Every operation of the gateway API. Each is one call, and gives the checked reply or fails with that call's
 * `ApiError`. A reply that no code reads stays `unknown`.
 */
export const GatewayApi = {
  capabilities: () => apiRequest('/api/capabilities', { auth: 'public' }).then(readCapabilities),
  models: () => apiGet('models').then(readModels),
  pricing: () => apiGet('pricing'),
  userConfig: () => apiGet('user/config').then(readUserConfig),
  updateUserConfig: ({ model_id, thinking_level }: UserConfig) =>
    apiSend('user/config', thinking_level ? { model_id, thinking_level } : { model_id }, 'PUT').then(readUserConfig),
  /** Null returns to the platform's default. */
  updateCompaction: (threshold: number | null) =>
    apiSend('user/config/compaction', { threshold_percent: threshold }, 'PUT').then(readCompaction),
  homepageCards: () => apiGet('homepage-cards', { locale: 'zh-CN' }).then(readHomepageCards),

  sessions,
  factors: createResearchApi('factors'),
  strategies: createResearchApi('strategies'),
  research: { list: (path: string, query?: Query) => apiGet(path, query), searchEtfs },
  workspace,
  schedules,
  profile,
  channels,
}
