/*
 * Holds the Chinese labels for markets, benchmarks and the many field names that results use, with
 * the functions that look them up. A lookup goes by the exact key and falls back to the key
 * itself, so an unknown field still shows some text. Indicators get a second try without their
 * translation prefix.
 */
import { ownValue } from '@/utils/values'

type Labels = Readonly<Record<string, string>>

/**
 * The keys are codes that other code compares with, such as 'future' in the factor tables; only
 * the labels are meant for display.
 */
export const MarketLabels: Labels = { stock: '股票', future: '期货', etf: 'ETF', hk: '港股', us: '美股' }

export const BenchmarkLabels: Labels = {
  csi300: '沪深 300',
  csi500: '中证 500',
  csi1000: '中证 1000',
  sse_composite: '上证综指',
}

/**
 * One flat table serves parameters, metrics, columns and charts, so a key has the same label
 * wherever it is looked up here. Case and spelling count, which is why `IC_mean` and `ic_mean`
 * both have an entry. Changing a chart's label also changes its title in the report.
 */
export const ResearchFieldLabels: Labels = {
  // Run parameters
  period_start: '开始日期',
  period_end: '结束日期',
  group_number: '分组数量',
  adjustment_cycle: '调仓周期',
  factor_direction: '因子方向',
  stock_pool: '股票池',
  symbols: 'ETF 标的池',
  market_type: '期货范围',
  backtest: '回测参数',
  frequency: '回测频率',
  init_balance: '初始资金',
  commission_rate: '手续费率',
  slippage: '滑点',
  standard_symbol: '业绩基准',
  margin_rate: '保证金倍率',

  // State and billing
  state: '状态',
  amount_compute: '算力',
  billing_status: '结算状态',

  // Metrics
  total_return: '总收益',
  annual_return: '年化收益',
  sharpe: '夏普比率',
  max_drawdown: '最大回撤',
  win_rate: '胜率',
  trade_count: '成交次数',
  total_trades: '成交次数',
  final_equity: '最终权益',
  initial_balance: '初始资金',
  current_equity: '当前权益',
  benchmark_return: '基准收益',
  benchmark_return_year: '基准年化收益',
  excess_return: '超额收益',
  risk_free_rate: '年化收益门槛',
  volatility: '年化波动率',
  annualized_volatility: '年化波动率',
  sortino: '索提诺比率',
  kama_ratio: '卡玛比率',
  cash_dividend_total: '现金分红',
  cash_dividend_count: '分红次数',
  max_drawdown_percentage_points: '最大回撤（百分点）',
  excess_max_drawdown_percentage_points: '超额最大回撤（百分点）',

  // Columns of trades, orders, logs and factor values
  order_id: '订单编号',
  trade_id: '成交编号',
  date: '日期',
  time: '时间',
  ts: '时间',
  datetime: '时间',
  display_ts: '时间',
  symbol: '标的代码',
  name: '名称',
  side: '方向',
  direction: '方向',
  offset: '开平',
  price: '价格',
  quantity: '数量',
  volume: '成交量',
  fee: '费用',
  commission: '手续费',
  fee_raw: '原始手续费',
  profit: '收益',
  balance: '余额',
  equity: '权益',
  note: '备注',
  message: '内容',
  level: '级别',
  group: '分组',
  indicator: '指标',
  value: '数值',
  factor_value: '因子值',
  standardized_factor_value: '标准化因子值',
  raw_value: '原始因子值',
  factor1: '因子值',
  count: '数量',

  // Group summaries
  annualizedReturn: '年化收益',
  excessAnnualized: '超额年化',
  maxDrawdown: '最大回撤',
  excessMaxDrawdown: '超额最大回撤',
  maxDrawdownPercentagePoints: '最大回撤（百分点）',
  excessMaxDrawdownPercentagePoints: '超额最大回撤（百分点）',
  annualizedVolatility: '年化波动',
  excessAnnualizedVolatility: '超额年化波动',
  turnoverRate: '换手率',
  sharpeRatio: '夏普比率',
  informationRatio: '信息比率',

  // IC statistics
  IC_mean: 'IC 均值',
  ic_mean: 'IC 均值',
  Rank_IC: 'Rank IC',
  rank_ic_mean: 'Rank IC',
  IC_std: 'IC 标准差',
  IC_IR: 'IC IR',
  t_stat: 't 统计量',
  p_value: 'p 值',
  'p-value': 'p 值',
  monotonicity: '单调性',
  'factor.series.IC_mean': 'IC 均值',
  'factor.series.Rank_IC': 'Rank IC',
  'factor.series.t_stat': 't 统计量',
  'factor.series.monotonicity': '单调性',

  // Factor charts
  return_chart: '分组累计收益',
  simple_return_chart: '分组简单收益',
  excess_chart: '分组超额收益',
  ic_seq_chart: 'IC 序列',
  rank_ic_seq_chart: 'Rank IC 序列',
  ic_den_chart: 'IC 分布',
  rank_ic_den_chart: 'Rank IC 分布',
  ic_decay_chart: 'IC 衰减',
  rank_ic_decay_chart: 'Rank IC 衰减',
  ic_self_correlation_chart: 'IC 自相关',
  rank_ic_self_correlation_chart: 'Rank IC 自相关',
}

/**
 * The own-key lookup keeps names such as 'constructor' from finding inherited members.
 */
export function fieldLabel(key: string): string {
  return ownValue(ResearchFieldLabels, key) ?? key
}

/** The gateway names an indicator by its translation key, such as "factor.series.IC_mean". */
export function indicatorKey(indicator: string): string {
  // Only a prefix at the very start is removed: 'factor.series.IC_mean' gives 'IC_mean', and a key
  // without it is unchanged. The factor tables also use this to recognise the Rank IC row.
  return indicator.replace(/^factor\.series\./, '')
}

/**
 * The full key is tried first, so an entry with the prefix can have a label of its own.
 * 'factor.series.IC_std' has no such entry and is found as `IC_std`. If both fail, the text shown
 * is the key without its prefix.
 */
export function indicatorLabel(indicator: string): string {
  return ownValue(ResearchFieldLabels, indicator) ?? fieldLabel(indicatorKey(indicator))
}
