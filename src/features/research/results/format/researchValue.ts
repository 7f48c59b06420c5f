import { toNumberOrNull } from '@/utils/values'
import { formatFixedPercent, formatNumberText } from './numberText'

/** Their values are ratios. */
const PercentMetricKeys = [
  'total_return',
  'annual_return',
  'max_drawdown',
  'win_rate',
  'benchmark_return',
  'excess_return',
  'benchmark_return_year',
  'risk_free_rate',
  'volatility',
  'annualized_volatility',
]

/** Their values are percentages already. */
const GroupRatioKeys = [
  'annualizedReturn',
  'excessAnnualized',
  'maxDrawdown',
  'excessMaxDrawdown',
  'annualizedVolatility',
  'excessAnnualizedVolatility',
  'turnoverRate',
]

/** The text of one result value, by the key that it stands under. */
export function formatResearchValue(value: unknown, key = ''): string {
  if (GroupRatioKeys.includes(key)) return formatNumberText(value, { preserveNegativeSign: true })
  const ratio = PercentMetricKeys.includes(key) ? toNumberOrNull(value) : null
  return ratio === null ? formatNumberText(value) : formatFixedPercent(ratio)
}
