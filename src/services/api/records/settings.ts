/** The models on offer, the user's choices among them, and the examples of the landing. */

type ThinkingLevel = 'off' | 'minimal' | 'low' | 'medium' | 'high' | 'xhigh' | 'max'

export interface ModelEntry {
  id: string
  name: string
  context_window?: number
  max_output_tokens?: number
  input_modalities?: string[]
  thinking?: { levels: ThinkingLevel[]; default: ThinkingLevel }
  display_pricing?: Record<string, unknown>
  display_price_to_compute?: number | string
}

export interface ModelsReply {
  models: ModelEntry[]
  default_model_id?: string
}

export interface CompactionConfig {
  uses_default: boolean
  default_threshold_percent?: number
  threshold_percent: number | null
}

export interface UserConfig {
  /** Empty until the user has chosen one. */
  model_id: string
  thinking_level?: string
  compaction?: CompactionConfig
  default_model_id?: string
}

export interface HomepageCard {
  id: string
  type: 'data_query' | 'factor' | 'strategy' | 'websearch' | 'fetch' | 'schedule'
  market?: string
  title: string
  description: string
  prompt: string
}
