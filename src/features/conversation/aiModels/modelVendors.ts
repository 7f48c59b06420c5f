/**
 * Finds the vendor of a model from its id and name, so that the UI can show a company and a mark.
 * resolveModelVendor searches the ordered ModelVendors table for the first row with a term inside
 * the model's text, and returns that row without its terms. The icon fields are optional, as an
 * unknown model yields a vendor without any.
 */
interface ModelVendor {
  company: string
  name: string
  icon?: string
  darkIcon?: string
  /** "theme-pair": the dark theme has a mark of its own. "foreground-mask": a black mark, inverted on dark. */
  iconPresentation?: 'theme-pair' | 'foreground-mask'
}

export interface NamedModel {
  id: string
  name: string
}

/** Of two rows that match a model, the earlier one wins. Terms are in lower case. */
export const ModelVendors: readonly (ModelVendor & { terms: readonly string[] })[] = [
  { company: '字节跳动', name: '豆包', icon: '/model-icons/bytedance.svg', terms: ['doubao', '豆包'] },
  { company: 'DeepSeek', name: 'DeepSeek', icon: '/model-icons/deepseek.svg', terms: ['deepseek'] },
  { company: '智谱 AI', name: 'GLM', icon: '/model-icons/zhipu.svg', terms: ['zhipu', 'glm', 'chatglm', '智谱'] },
  {
    company: '月之暗面',
    name: 'Kimi',
    icon: '/model-icons/kimi.svg',
    darkIcon: '/model-icons/kimi-dark.svg',
    iconPresentation: 'theme-pair',
    terms: ['kimi', 'moonshot', '月之暗面'],
  },
  { company: '阿里巴巴', name: '通义千问', icon: '/model-icons/qwen.svg', terms: ['qwen', '通义', '千问'] },
  { company: 'Anthropic', name: 'Claude', icon: '/model-icons/claude.svg', terms: ['claude', 'anthropic'] },
  {
    company: 'OpenAI',
    name: 'GPT',
    icon: '/model-icons/openai.svg',
    iconPresentation: 'foreground-mask',
    terms: ['openai', 'gpt'],
  },
  {
    company: 'xAI',
    name: 'Grok',
    icon: '/model-icons/grok.svg',
    iconPresentation: 'foreground-mask',
    terms: ['grok', 'xai'],
  },
]

export function resolveModelVendor(model: NamedModel): ModelVendor {
  // Terms are matched as plain substrings, so the text must be lower-cased like them: 'ChatGLM-6B'
  // is found by 'glm'.
  const searched = `${model.id} ${model.name}`.toLowerCase()
  const row = ModelVendors.find(({ terms }) => terms.some(term => searched.includes(term)))
  // The model's own name stands in for the vendor's product name.
  if (!row) return { company: '未知厂商', name: model.name }
  const { terms, ...vendor } = row
  return vendor
}
