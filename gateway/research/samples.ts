/** The ids of the first sample user's research. The first two of each kind exist even without sample data. */

export const SampleFactors = {
  reversal: { id: 'fa0000000000000000000001', title: '20日反转因子' },
  lowVolatility: { id: 'fa0000000000000000000002', title: '低波动因子' },
  /** One version, one snapshot and three runs, of which the oldest failed. */
  momentum: { id: 'fa0000000000000000000003', title: '五日动量' },
  formula: { id: 'fa0000000000000000000004', title: '量价背离' },
  futures: { id: 'fa0000000000000000000005', title: '商品动量' },
  /** Has never run. */
  etf: { id: 'fa0000000000000000000006', title: 'ETF 动量' },
  machineLearning: { id: 'fa0000000000000000000007', title: '旧模型因子' },
}

export const SampleStrategies = {
  rotation: { id: '5a0000000000000000000001', title: '行业ETF动量轮动' },
  movingAverage: { id: '5a0000000000000000000002', title: '沪深300双均线' },
  /** Bound to the version of the momentum factor; has a run with dividends, a version and a tuning. */
  bound: { id: '5a0000000000000000000003', title: '双均线策略' },
  /** Two runs and two versions. */
  futures: { id: '5a0000000000000000000004', title: '螺纹钢趋势' },
  /** Its run has more than a thousand trades. One version. */
  busy: { id: '5a0000000000000000000005', title: '动量选股' },
  /** Its source raises, and its only run failed. */
  failed: { id: '5a0000000000000000000006', title: '长周期均线' },
  /** No source and no run. */
  blank: { id: '5a0000000000000000000007', title: 'ETF 轮动' },
}

/** One successful record of every kind that a message can refer to. */
export const SampleResearch = {
  factor_analysis: {
    id: 'a10000000000000000000001',
    factor_id: SampleFactors.reversal.id,
    title: '20日反转因子 · 因子分析',
  },
  factor_tuning: {
    id: 'a20000000000000000000001',
    factor_id: SampleFactors.lowVolatility.id,
    title: '低波动因子 · 窗口调优',
  },
  factor_version: {
    id: 'a30000000000000000000001',
    factor_id: SampleFactors.reversal.id,
    title: '20日反转因子 · 行业中性',
  },
  strategy_backtest: {
    id: 'b10000000000000000000001',
    strategy_id: SampleStrategies.rotation.id,
    title: '行业ETF动量轮动 · 回测',
  },
  strategy_tuning: {
    id: 'b20000000000000000000001',
    strategy_id: SampleStrategies.movingAverage.id,
    title: '沪深300双均线 · 参数调优',
  },
}
