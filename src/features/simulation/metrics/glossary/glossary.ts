import { ownValue } from '@/utils/values'
import type { MetricGlossaryEntry } from './entry'
import { ExposureMetrics } from './exposureMetrics'
import { ReturnMetrics } from './returnMetrics'
import { TradeMetrics } from './tradeMetrics'

export const MetricGlossary = { ...ReturnMetrics, ...TradeMetrics, ...ExposureMetrics }

export type MetricId = keyof typeof MetricGlossary

export function glossaryEntry(metric: string): MetricGlossaryEntry | undefined {
  return ownValue<MetricGlossaryEntry>(MetricGlossary, metric)
}

/** Only bold spans and line breaks take effect; all else shows as it is written. */
export function sanitizeGlossaryHtml(text: string): string {
  return text.replace(/&(?!(?:amp|lt|gt|quot|#\d+);)/g, '&amp;').replace(/<(?!(?:\/?b|br\/?)>)/g, '&lt;')
}
