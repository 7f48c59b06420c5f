import type { ResearchAssetKind } from '../../../src/services/api/records/research'
import type { Fields } from '../../core/body'
import type { Market } from '../../prices/instruments'

const Period = { period_start: '2021-01-04', period_end: '2023-12-29' }

const SectorEtfs = [
  '512800.SH',
  '512880.SH',
  '159928.SZ',
  '512010.SH',
  '512480.SH',
  '515030.SH',
  '512400.SH',
  '518880.SH',
]

const FactorPools = { stock: { stock_pool: '沪深300' }, etf: { symbols: SectorEtfs }, future: { market_type: '主力' } }

const CashCosts = { commission_rate: 0.0003, slippage: 0, standard_symbol: 'csi300' }
const BacktestSettings = {
  stock: CashCosts,
  etf: { ...CashCosts, symbols: SectorEtfs },
  future: { commission_rate: 1, margin_rate: 1, slippage: 1 },
}

export function defaultParameters(kind: ResearchAssetKind, market: Market): Fields {
  return structuredClone(
    kind === 'factor'
      ? { ...Period, adjustment_cycle: 5, group_number: 5, factor_direction: 1, ...FactorPools[market] }
      : { backtest: { ...Period, frequency: '1d', init_balance: 1_000_000, ...BacktestSettings[market] } },
  )
}
