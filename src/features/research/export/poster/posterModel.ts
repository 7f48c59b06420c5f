/** What the share poster says, read from the result that the gateway hands out with a share. */
import type { ColorTheme } from '@/components/colors/themeTokens'
import type { ResearchAssetKind } from '@/services/api/records/research'
import { objectOrEmpty, ownValue, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { toneOf, type Tone } from '../../results/format/colors'
import { MarketLabels } from '../../results/format/labels'
import { hasMembers, trimmedText } from '../../results/format/looseValues'
import type { MetricCard } from '../../results/metricCard'
import { researchMetricCards } from '../../results/metricCards'
import { periodRangeText } from '../../results/format/researchTime'
import { factorShareChart, strategyShareChart, type ShareChart } from './shareCharts'

export interface ShareMetricTile {
  label: string
  value: string
  tone: Tone
  note?: string
}

/**
 * The chart's fields lie flat beside the texts, so one object carries the content through the
 * drawing.
 */
export interface SharePosterModel extends ShareChart {
  kind: ResearchAssetKind
  title: string
  context: string
  primary: ShareMetricTile[]
  secondary: ShareMetricTile[]
}

/**
 * Picks the large tiles by card key and sets their order.
 */
const SharePrimaryMetricKeys = ['total_return', 'annual_return', 'max_drawdown', 'sharpe']

/**
 * The keys pick the small tiles of a factor, in this order, and the texts become their notes.
 */
const ShareFactorMetricNotes = {
  IC_mean: '全区间均值',
  Rank_IC: '秩相关',
  IC_IR: 'IC 均值／标准差',
  IC_std: 'IC 波动幅度',
  t_stat: 'IC 均值显著性',
  monotonicity: '分组收益趋势',
}

const ShareStrategyMetricNotes = {
  final_equity: '含累计盈亏',
  trade_count: '买卖成交记录',
  benchmark_return: '基准同期累计',
  benchmark_return_year: '按年折算',
  sortino: '按下行风险调整',
  kama_ratio: '年化收益／最大回撤',
}

const FrequencyLabels: Record<string, string> = { '1d': '日线', '1M': '分钟' }

const isOverseas = (result: UnknownRecord) => ['hk', 'us'].includes(trimmedText(result.market))

function tileOf({ key, label, value, tone }: MetricCard): ShareMetricTile {
  // t_stat is coloured by its sign, so -2.1 counts as negative. Zero or an unreadable value keeps
  // the card's own tone.
  const signedFigure = key === 't_stat' ? toNumberOrNull(value) : null
  return { label, value, tone: signedFigure ? toneOf(signedFigure) : tone }
}

function shareMetrics(kind: ResearchAssetKind, result: UnknownRecord) {
  // The status follows the spread, so it replaces one in the result.
  const cards = researchMetricCards(kind, { ...result, status: 'succeeded' }, { factorDrawdownMode: 'selected' })
  // A key without a card gives an empty list, so its tile is left out instead of being drawn
  // blank.
  const tilesOf = (key: string) => cards.filter(card => card.key === key).map(tileOf)
  // An 'hk' or 'us' result that names no benchmark loses both benchmark tiles, which takes a
  // strategy from six small tiles to four.
  const lacksBenchmark = isOverseas(result) && !result.benchmark
  return {
    primary: SharePrimaryMetricKeys.flatMap(tilesOf),
    secondary: Object.entries(kind === 'factor' ? ShareFactorMetricNotes : ShareStrategyMetricNotes)
      .filter(([key]) => !(lacksBenchmark && key.startsWith('benchmark_')))
      .flatMap(([key, note]) => tilesOf(key).map(tile => ({ ...tile, note }))),
  }
}

function factorContext(result: UnknownRecord): string[] {
  const params = objectOrEmpty(result.params)
  const pool = trimmedText(trimmedText(result.market) === 'future' ? params.market_type : params.stock_pool)
  // An empty pool means the whole market for an overseas result; elsewhere it stays empty and
  // drops out of the context.
  const isWholeMarket = pool === 'all' || (pool === '' && isOverseas(result))
  return [isWholeMarket ? '全市场' : pool, periodRangeText(params.period_start, params.period_end)]
}

function strategyContext({ period_start, period_end, frequency }: UnknownRecord): string[] {
  // An unknown frequency becomes an empty text, which the context leaves out.
  return [periodRangeText(period_start, period_end), ownValue(FrequencyLabels, trimmedText(frequency)) ?? '']
}

export function sharePosterModel(
  kind: ResearchAssetKind,
  result: unknown,
  documentTitle: string,
  theme: ColorTheme,
): SharePosterModel {
  // Throws before a model exists, so an empty result does not become a poster without content.
  if (!hasMembers(result)) throw new Error('分享结果为空')
  const marketLabel = ownValue(MarketLabels, trimmedText(result.market))
  const details = kind === 'factor' ? factorContext(result) : strategyContext(result)
  return {
    kind,
    title: trimmedText(result.title) || documentTitle,
    context: [marketLabel, ...details].filter(Boolean).join(' · '),
    ...shareMetrics(kind, result),
    ...(kind === 'factor' ? factorShareChart(result) : strategyShareChart(result, theme)),
  }
}
