import { ownValue } from '@/utils/values'
import { BenchmarkLabels } from '../../results/format/labels'
import type { ParameterField } from './fieldList'

interface FieldOption {
  value: string | number
  label: string
}

const option = (value: string | number, label = String(value)): FieldOption => ({ value, label })

const FuturesFrequencies = [option('1d', '日线 1d'), option('1M', '分钟线 1M')]

const OptionsByKey: Record<string, FieldOption[]> = {
  frequency: [option('1d', '日线'), option('1M', '分钟')],
  adjustment_cycle: [1, 3, 5, 10, 20, 30].map(days => option(days, `${days} 日`)),
  group_number: [3, 5, 10, 20].map(groups => option(groups, `${groups} 组`)),
  factor_direction: [option(1, '正向'), option(-1, '反向')],
  market_type: [option('主力')],
  stock_pool: ['沪深全A', '沪深300', '中证500', '中证1000'].map(pool => option(pool)),
  standard_symbol: ['sse_composite', 'csi300', 'csi500', 'csi1000'].map(id => option(id, BenchmarkLabels[id])),
}

/** A free-text field has no options. */
export function fieldOptions({ isMain, key }: ParameterField, market: string): FieldOption[] | undefined {
  if (!isMain) return undefined
  return key === 'frequency' && market === 'future' ? FuturesFrequencies : ownValue(OptionsByKey, key)
}
