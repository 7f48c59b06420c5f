/*
 * Turns a factor run into the metric cards of its result, one for each entry of CardRules and in
 * that order. A rule's names are looked up in the summary metrics, cardOf makes text and tone from
 * the figure found, and the drawdown card then goes through a second step that may change its
 * label, unit and help. A rule without a filled figure still gives a card, so the layout doesn't
 * depend on what was sent.
 */
import { NO_VALUE } from '@/utils/text'
import type { UnknownRecord } from '@/utils/values'
import { toneOf } from '../format/colors'
import { isFilled, ratioOrNull } from '../format/looseValues'
import type { MetricCard } from '../metricCard'
import { formatNumberText, percentPointsText, type NumberTextOptions } from '../format/numberText'
import { factorMetricMap, factorSummaryMetrics, hasOwnDrawdown, type FactorDrawdownMode } from '../runMetrics'

interface CardRule {
  key: string
  /**
   * Tried in this order after `key`. The first filled name wins, so an earlier name hides a later
   * one.
   */
  aliases?: string[]
  label: string
  help: string
  format?: NumberTextOptions
  /** Its sign says nothing about gain or loss. */
  isNeutral?: boolean
}

/**
 * The two digits are fixed, so 0.12 reads 12.00%.
 */
const ReturnFormat = { percent: true, fractionDigits: 2 }

const CardRules: CardRule[] = [
  {
    key: 'total_return',
    aliases: ['return'],
    label: '因子收益',
    format: ReturnFormat,
    help: '区间内相对初始值的累计收益。',
  },
  {
    key: 'sharpe',
    aliases: ['sharpe_ratio', 'sharpeRatio'],
    label: '夏普比率',
    help: '单位波动对应的收益，用于衡量风险调整后的表现。',
  },
  {
    key: 'annual_return',
    aliases: ['annualized_return', 'annualizedReturn'],
    label: '年化收益',
    format: ReturnFormat,
    help: '将区间收益折算到一年，短区间可能放大数值。',
  },
  {
    key: 'max_drawdown',
    aliases: ['maximum_drawdown', 'maxDrawdown'],
    label: '最大回撤',
    format: { percent: true },
    help: '历史高点到后续低点的最大回落幅度，幅度越小越好。',
  },
  { key: 'IC_mean', aliases: ['ic_mean', 'ic'], label: 'IC 均值', help: '因子值与下期收益的相关系数均值。' },
  { key: 'Rank_IC', aliases: ['rank_ic_mean', 'rank_ic'], label: 'Rank IC', help: '因子排序与下期收益排序的相关性。' },
  { key: 'IC_std', aliases: ['ic_std'], label: 'IC 标准差', isNeutral: true, help: 'IC 的波动程度。' },
  { key: 'IC_IR', aliases: ['ic_ir'], label: 'IC IR', help: 'IC 均值与 IC 标准差的比值。' },
  { key: 'IR', aliases: ['informationRatio'], label: '信息比率', help: '超额收益相对跟踪误差的比值。' },
  { key: 'P(IC<-0.02)', label: 'P(IC < -0.02)', isNeutral: true, help: 'IC 显著为负的概率，越低越好。' },
  { key: 'P(IC>0.02)', label: 'P(IC > 0.02)', isNeutral: true, help: 'IC 显著为正的概率，越高越好。' },
  { key: 't_stat', label: 't 统计量', isNeutral: true, help: '衡量 IC 是否显著偏离零。' },
  { key: 'p_value', aliases: ['p-value'], label: 'p 值', isNeutral: true, help: '对应统计检验的显著性概率。' },
  {
    key: 'monotonicity',
    label: '单调性',
    help: '单调性 = 组年化收益与组序（1 至 N）的 Pearson 相关绝对值，保留两位小数。它表示线性趋势强度。正负相关得分相同，因此无法区分高因子组或低因子组哪组收益更高。',
  },
]

/**
 * The tone is taken from the parsed figure, but the text from `sent` itself. Without the null
 * check, text that is no number would be shown as it came.
 */
function cardOf({ key, label, help, format, isNeutral }: CardRule, sent: unknown): MetricCard {
  const figure = ratioOrNull(sent)
  // The sign survives rounding: -0.00004 at two digits reads -0.00, which agrees with its negative
  // tone.
  const value = figure === null ? NO_VALUE : formatNumberText(sent, { ...format, preserveNegativeSign: true })
  return { key, label, help, value, tone: isNeutral ? 'neutral' : toneOf(figure, key === 'max_drawdown') }
}

/** Says whose drawdown it is, and in which unit. */
function drawdownCard(card: MetricCard, sent: unknown, run: UnknownRecord, mode: FactorDrawdownMode): MetricCard {
  const isTopGroups = mode !== 'selected' && !hasOwnDrawdown(factorMetricMap(run))
  const label = isTopGroups ? '最高组最大回撤' : card.label
  if (run.market !== 'future') return { ...card, label }

  // `card.value` is already written as a percentage, so the figure is restated from `sent`: 0.1234
  // becomes 12.34, and the unit moves to the label.
  const value = card.value === NO_VALUE ? NO_VALUE : (percentPointsText(sent) ?? NO_VALUE)
  return { ...card, label: `${label}（百分点）`, help: `${card.help} 数值单位为百分点。`, value }
}

export function factorCards(run: UnknownRecord, mode: FactorDrawdownMode): MetricCard[] {
  const metrics = factorSummaryMetrics(run, mode)
  return CardRules.map(rule => {
    const sent = [rule.key, ...(rule.aliases ?? [])].map(name => metrics[name]).find(isFilled)
    const card = cardOf(rule, sent)
    return rule.key === 'max_drawdown' ? drawdownCard(card, sent, run, mode) : card
  })
}
