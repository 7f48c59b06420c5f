import type { ModelEntry } from '@/services/api/records/settings'
import { ownValue } from '@/utils/values'
import { ThinkingLevelLabels } from '../model/thinkingLevels'
import { resolveModelVendor } from '../aiModels/modelVendors'

const ModelVendorOrder = ['Claude', 'GPT', 'DeepSeek', '通义千问', 'Kimi', 'GLM', '豆包']

const ThinkingLevelShortLabels = { ...ThinkingLevelLabels, off: '关', low: '低', medium: '中', high: '高' }

export const levelLabel = (level: string) => ownValue(ThinkingLevelLabels, level) ?? level

export function modelsInListOrder(models: readonly ModelEntry[]): ModelEntry[] {
  const rankOf = (model: ModelEntry) => {
    const rank = ModelVendorOrder.indexOf(resolveModelVendor(model).name)
    return rank < 0 ? ModelVendorOrder.length : rank
  }
  return [...models].sort((a, b) => rankOf(a) - rankOf(b))
}

export function allowedLevels(model: ModelEntry | undefined): string[] {
  const levels = model?.thinking?.levels
  return Array.isArray(levels) ? levels : []
}

export function effectiveLevel(model: ModelEntry | undefined, chosen: string | undefined): string | undefined {
  return chosen && allowedLevels(model).includes(chosen) ? chosen : model?.thinking?.default
}

/** Empty for a model that has no levels. */
export function shortLevelLabel(model: ModelEntry | undefined, chosen: string | undefined): string {
  if (allowedLevels(model).length === 0) return ''
  const level = effectiveLevel(model, chosen) ?? ''
  return ownValue(ThinkingLevelShortLabels, level) || level || chosen || '思考'
}

export function acceptsImages(model: ModelEntry | undefined): boolean {
  return Array.isArray(model?.input_modalities) && model.input_modalities.includes('image')
}
