/** The model catalogue, each user's choices in it, and the examples of the landing. */
import type { CompactionConfig, HomepageCard, ModelEntry, UserConfig } from '../src/services/api/records/settings'
import { fieldsOf, integerField, invalid, textField, type Fields } from './core/body'
import type { Routes } from './core/routes'

/**
 * Must stay the id of an entry in Models, since it is also the choice of a user who has saved
 * nothing.
 */
export const DEFAULT_MODEL_ID = 'claude-test'
/**
 * Anchored at both ends, so a longer word such as "highest" does not match.
 */
const THINKING_LEVEL = /^(off|minimal|low|medium|high|xhigh|max)$/
const Threshold = { min: 50, max: 95, default: 80 }

/** One of no known vendor, one that reads text only, one that reads images, and one with every kind of price rule. */
const Models: ModelEntry[] = [
  { id: 'acme-1', name: '自有模型', context_window: 64_000, max_output_tokens: 4096, input_modalities: ['text'] },
  { id: 'glm-test', name: 'GLM Test', context_window: 128_000, max_output_tokens: 8192, input_modalities: ['text'] },
  {
    id: DEFAULT_MODEL_ID,
    name: 'Claude Test',
    context_window: 200_000,
    max_output_tokens: 8192,
    input_modalities: ['text', 'image'],
    thinking: { levels: ['off', 'low', 'high'], default: 'low' },
    display_pricing: { token_unit: 1_000_000, input: 3, output: 15, cache_read: 0.3, cache_write: 3.75 },
    display_price_to_compute: 7.2,
  },
  {
    id: 'deepseek-test',
    name: 'DeepSeek Test',
    context_window: 1_000_000,
    max_output_tokens: 64_000,
    input_modalities: ['text'],
    thinking: { levels: ['off', 'medium', 'high', 'max'], default: 'medium' },
    display_pricing: {
      token_unit: 1_000_000,
      input: 2,
      output: 8,
      cache_read: 0.2,
      cache_write_billing: 'included',
      time_of_use: {
        timezone: 'Asia/Shanghai',
        peak_weekdays: [1, 2, 3, 4, 5],
        peak_windows: [{ start: '09:00', end: '18:00' }],
        basis: 'request_completed',
        peak: { input: 2, output: 8, cache_read: 0.2 },
        off_peak: { input: 1, output: 4, cache_read: 0.1 },
      },
      long_context: {
        input_threshold: 200_000,
        threshold_inclusive: false,
        input_multiplier: 2,
        output_multiplier: 1.5,
      },
    },
    display_price_to_compute: 1,
  },
]

/**
 * The homepage-cards route sends the whole list in this order. Cards of type websearch, fetch and
 * schedule have no market.
 */
const Cards: HomepageCard[] = [
  {
    id: 'valuation',
    type: 'data_query',
    market: 'stock',
    title: '查看指数估值',
    description: '市盈率、股息率与历史分位',
    prompt: '沪深300现在的估值处于什么水平？',
  },
  {
    id: 'reversal',
    type: 'factor',
    market: 'stock',
    title: '检验反转因子',
    description: '分组收益、IC 与换手率',
    prompt: '检验20日反转因子在全A股的表现',
  },
  {
    id: 'rotation',
    type: 'strategy',
    market: 'stock',
    title: '回测动量轮动',
    description: '按月持有最强的八只股票',
    prompt: '写一个龙头股动量轮动策略并回测',
  },
  {
    id: 'basis',
    type: 'data_query',
    market: 'future',
    title: '跟踪股指期货基差',
    description: '各合约的年化升贴水',
    prompt: '股指期货贴水意味着什么？',
  },
  {
    id: 'review',
    type: 'websearch',
    title: '本月市场复盘',
    description: '检索公开信息，整理成报告',
    prompt: '写一份本月行业轮动的复盘报告',
  },
  {
    id: 'announcement',
    type: 'fetch',
    title: '读懂一份公告',
    description: '提取要点与风险提示',
    prompt: '阅读这份年度报告，列出三个要点：',
  },
  {
    id: 'briefing',
    type: 'schedule',
    title: '每日盘前简报',
    description: '交易日早上自动整理',
    prompt: '每个交易日 8:30 给我一份盘前简报',
  },
  {
    id: 'dividend',
    type: 'data_query',
    market: 'stock',
    title: '筛选高股息公司',
    description: '连续三年分红，股息率高于 4%',
    prompt: '列出连续三年股息率高于 4% 的 A 股公司',
  },
  {
    id: 'low-volatility',
    type: 'factor',
    market: 'stock',
    title: '构建低波动因子',
    description: '行业与市值中性后的表现',
    prompt: '构建60日低波动因子，做行业和市值中性化',
  },
  {
    id: 'carry',
    type: 'factor',
    market: 'future',
    title: '检验展期收益因子',
    description: '商品期货的期限结构',
    prompt: '检验商品期货展期收益因子近五年的表现',
  },
  {
    id: 'breakout',
    type: 'strategy',
    market: 'future',
    title: '回测通道突破',
    description: '螺纹钢主力合约，按波动止损',
    prompt: '为螺纹钢写一个20日通道突破策略并回测',
  },
  {
    id: 'policy',
    type: 'websearch',
    title: '追踪政策动向',
    description: '汇总本周新规及其影响',
    prompt: '汇总本周资本市场的新政策及其影响',
  },
]

/**
 * A missing, null or unknown id gives undefined here, where modelChoiceOf would throw.
 */
export const modelNameOf = (id?: string | null) => Models.find(model => model.id === id)?.name

/** The model and thinking level of a message or of the user's configuration, checked. */
export function modelChoiceOf(fields: Fields): Pick<UserConfig, 'model_id' | 'thinking_level'> {
  const model_id = textField(fields, 'model_id')
  if (!Models.some(model => model.id === model_id)) throw invalid('model_id')
  // The key is left out and not set to undefined. Spread over an existing configuration, a missing
  // key keeps the old level, while an undefined one would erase it.
  if (fields.thinking_level === undefined) return { model_id }
  return { model_id, thinking_level: textField(fields, 'thinking_level', THINKING_LEVEL) }
}

/**
 * uses_default is derived from the percentage, so the two cannot disagree. Null gives true, 80 and
 * null; 70 gives false, 80 and 70.
 */
function compactionAt(percent: number | null): CompactionConfig {
  return { uses_default: percent === null, default_threshold_percent: Threshold.default, threshold_percent: percent }
}

function thresholdOf(fields: Fields): number | null {
  // Null is a valid value that goes back to the default. A field that is left out is not null and
  // goes on to integerField.
  if (fields.threshold_percent === null) return null
  const percent = integerField(fields, 'threshold_percent')
  // Both ends are allowed: 50 and 95 pass, 49 and 96 are refused.
  if (percent < Threshold.min || percent > Threshold.max) throw invalid('threshold_percent')
  return percent
}

export function createSettings({ routes }: { routes: Routes }) {
  // Holds only users for whom something has been set, and only in memory.
  const configs = new Map<number, UserConfig>()

  function configOf(userId: number): UserConfig {
    // Reading stores nothing: a user without an entry gets a new default object each time.
    // setConfig builds on this, so the first save also fills in the fields it was not given.
    return configs.get(userId) ?? { model_id: DEFAULT_MODEL_ID, thinking_level: 'low', compaction: compactionAt(null) }
  }

  /** Lays the fields over the user's configuration, unchecked. */
  function setConfig(userId: number, fields: Partial<UserConfig>): void {
    // The merge is shallow, so a given compaction replaces the old one whole. A new object is
    // stored, and a configuration handed out earlier keeps its values.
    configs.set(userId, { ...configOf(userId), ...fields })
  }

  routes.add('GET', 'models', () => ({ models: Models, default_model_id: DEFAULT_MODEL_ID }))
  routes.add('GET', 'homepage-cards', () => ({ cards: Cards }))
  routes.add('GET', 'user/config', ({ user }) => ({ ...configOf(user.id), default_model_id: DEFAULT_MODEL_ID }))

  routes.add('PUT', 'user/config', ({ user, body }) => {
    const choice = modelChoiceOf(fieldsOf(body))
    // The undefined comes first and the choice is laid over it, so a body without a level clears
    // the saved one. After "low", sending only the model glm-test leaves no level, while
    // compaction stays as it was.
    setConfig(user.id, { thinking_level: undefined, ...choice })
    return choice
  })

  routes.add('PUT', 'user/config/compaction', ({ user, body }) => {
    // The whole body is checked before anything is stored, so a refused request leaves the
    // configuration unchanged.
    const compaction = compactionAt(thresholdOf(fieldsOf(body)))
    setConfig(user.id, { compaction })
    return compaction
  })

  // A caller of setConfig that passes on request fields has to check them first, as the PUT route
  // does with modelChoiceOf.
  return { configOf, setConfig }
}
