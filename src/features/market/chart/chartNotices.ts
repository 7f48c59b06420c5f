/*
 * Collects the notices that belong to the chart's current bars, period and volume mode; several
 * can apply at once.
 */
import { barTurnover, multiplierOf } from '../bars/turnover'
import type { MarketChartInput } from './chartInput'

/** What the chart cannot show, or shows only in part. */
export function chartNotices({ bars, period, market, volume, contractMultiplier }: MarketChartInput): string[] {
  const multiplier = multiplierOf(market, contractMultiplier)
  const notices = []
  // The length is tested because every is true for an empty list, which would report missing
  // turnover before any bar exists.
  if (volume === 'turnover' && bars.length > 0 && bars.every(bar => barTurnover(bar, multiplier).value === undefined)) {
    notices.push('成交额不可用：缺少成交量或合约乘数')
  }
  if (bars.some(bar => bar.partial)) notices.push('当前周期只有已观察行情，开高低可能不完整，量额等待历史校准。')
  if (period === '1w' || period === '1M') notices.push('价格随行情更新；周期量额保留历史校准值。')
  return notices
}
