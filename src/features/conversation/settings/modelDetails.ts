import type { ModelEntry } from '@/services/api/records/settings'
import { NO_VALUE } from '@/utils/text'
import { isRecord, listOrEmpty, textOf, type UnknownRecord } from '@/utils/values'
import { formatTokenCount } from '../amounts/counts'
import { acceptsImages } from './modelChoices'

const Weekdays = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']
const TokenClassLabels = { input: '输入', output: '输出', cache_read: '缓存读', cache_write: '缓存写' }
type TokenClass = keyof typeof TokenClassLabels
/** The classes that have other prices at peak times and in a long context. */
const VaryingClasses: TokenClass[] = ['input', 'output', 'cache_read']

interface ModelDetails {
  facts: string[]
  priceHeading: string
  prices: { label: string; amount: string }[]
  notes: string[]
}

export const tokensText = (count: unknown) => `${formatTokenCount(count, '未知')} tokens`

/** A null price is a free one; a missing one is unknown. Never in exponent form. */
function displayTokenPrice(price: unknown, factor: unknown): string {
  const amount = Number(price) * Number(factor)
  return Number.isFinite(amount) ? amount.toFixed(8).replace(/\.?0+$/, '') : NO_VALUE
}

function priceLine(name: string, amountOf: (tokenClass: TokenClass) => string): string {
  return `${name}：${VaryingClasses.map(tokenClass => `${TokenClassLabels[tokenClass]} ${amountOf(tokenClass)}`).join(' · ')}`
}

function timeOfUseNotes(rule: UnknownRecord, factor: unknown): string[] {
  const zone = rule.timezone === 'Asia/Shanghai' ? '北京时间' : (textOf(rule.timezone) ?? '')
  const days = listOrEmpty(rule.peak_weekdays).map(day => Weekdays[Number(day) - 1] ?? '')
  const windows = listOrEmpty(rule.peak_windows).map(span => (isRecord(span) ? `${span.start}–${span.end}` : ''))
  const bandLine = (name: string, prices: unknown) =>
    priceLine(name, tokenClass => displayTokenPrice(isRecord(prices) ? prices[tokenClass] : undefined, factor))

  return [
    `高峰 ${zone} ${days.join('、')} ${windows.join('、')}；其余时段为低峰`,
    bandLine('高峰', rule.peak),
    bandLine('低峰', rule.off_peak),
    ...(rule.basis === 'request_completed' ? ['价格档位以每次请求完成时间为准'] : []),
  ]
}

function longContextNotes(rule: UnknownRecord, plainPriceOf: (tokenClass: TokenClass) => string): string[] {
  const multiplierOf = (tokenClass: TokenClass) =>
    (tokenClass === 'output' ? rule.output_multiplier : rule.input_multiplier) ?? undefined
  return [
    `长上下文阈值：${rule.threshold_inclusive === true ? '≥' : '>'} ${tokensText(rule.input_threshold)}`,
    priceLine('长上下文', tokenClass => displayTokenPrice(plainPriceOf(tokenClass), multiplierOf(tokenClass))),
  ]
}

export function describeModel(model: ModelEntry): ModelDetails {
  const { display_pricing: pricing, display_price_to_compute: factor } = model
  const facts = [
    `上下文：${tokensText(model.context_window)}`,
    `最大输出：${tokensText(model.max_output_tokens)}`,
    `能力：${acceptsImages(model) ? '文本和图片' : '文本'}`,
  ]
  if (!isRecord(pricing)) return { facts, priceHeading: '算力单价暂不可用', prices: [], notes: [] }

  const priceOf = (tokenClass: TokenClass) =>
    tokenClass === 'cache_write' && pricing.cache_write_billing === 'included'
      ? '不单独计费'
      : displayTokenPrice(pricing[tokenClass], factor)

  return {
    facts,
    priceHeading: `算力 / 每 ${tokensText(pricing.token_unit)}`,
    prices: (Object.keys(TokenClassLabels) as TokenClass[]).map(tokenClass => ({
      label: TokenClassLabels[tokenClass],
      amount: priceOf(tokenClass),
    })),
    notes: [
      ...(isRecord(pricing.time_of_use) ? timeOfUseNotes(pricing.time_of_use, factor) : []),
      ...(isRecord(pricing.long_context) ? longContextNotes(pricing.long_context, priceOf) : []),
      ...(pricing.cache_write_ttl ? [`缓存写有效期：${pricing.cache_write_ttl}`] : []),
    ],
  }
}
