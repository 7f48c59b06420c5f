/** The realised P&L by symbol, as bars from a centre line. */
import { ChartGreen, ChartRed } from '@/components/colors/chartPalette'
import { valueText } from '@/features/research/results/format/looseValues'
import { NO_VALUE } from '@/utils/text'
import { plainFieldsOf, recordsIn, type UnknownRecord } from '@/utils/values'
import { formatMetricValue, signColor, signedMoney } from '../metrics/metricFormat'
import { isCostAvailable, qualityFigure } from '../metrics/performanceRecord'
import { NO_TEXT } from '../table/columns'

/**
 * The centre line is at 50%, so the largest amount fills one half: beside a loss of 60, a gain of
 * 30 gets 25% to the right and the loss 50% to the left. When all amounts are zero, the check of
 * `largest` avoids 0 / 0.
 */
function returnBarStyle(value: number, largest: number) {
  const width = `${largest > 0 ? (Math.abs(value) / largest) * 50 : 0}%`
  if (value < 0) return { right: '50%', width, background: ChartGreen }
  return { left: '50%', width, background: value > 0 ? ChartRed : 'var(--border)' }
}

const amountOf = (pnl: number | null) => ({ text: signedMoney(pnl), color: signColor(pnl) })

export function describeAttribution(tradeQuality: UnknownRecord, isStock: boolean) {
  const rows = recordsIn(tradeQuality.symbolAttribution).map(plainFieldsOf)
  // A missing P&L counts as 0 for the bar and the total, while the text of its line is made from
  // the null itself.
  const amounts = rows.map(row => qualityFigure(row, 'pnl') ?? 0)
  // The leading 0 matters without rows, where Math.max of nothing would be -Infinity.
  const largest = Math.max(0, ...amounts.map(Math.abs))
  const costText = ({ cost }: UnknownRecord) =>
    isCostAvailable(tradeQuality, isStock) ? `手续费 ${formatMetricValue(cost, 'money') ?? NO_VALUE}` : '手续费不可得'

  const lines = rows.map((row, index) => {
    const symbol = valueText(row.symbol) || NO_TEXT
    return {
      symbol,
      title: `${symbol} · ${qualityFigure(row, 'count') ?? 0} 笔 · ${costText(row)}`,
      bar: returnBarStyle(amounts[index], largest),
      ...amountOf(qualityFigure(row, 'pnl')),
    }
  })
  // To the fen, so that amounts which cancel out do not leave "-0".
  const total = Number(amounts.reduce((sum, amount) => sum + amount, 0).toFixed(2))
  return { lines, total: amountOf(total) }
}
