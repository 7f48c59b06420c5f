export const SampleFactors = {
  reversal: { id: 'fa0000000000000000000001', title: '20日反转因子' },
  lowVolatility: { id: 'fa0000000000000000000002', title: '低波动因子' },
}

export const SampleStrategies = {
  rotation: { id: '5a0000000000000000000001', title: '行业ETF动量轮动' },
  movingAverage: { id: '5a0000000000000000000002', title: '沪深300双均线' },
}

const finished = { market: 'stock', status: 'succeeded', created_at: '2025-03-03T02:10:00.000Z' }

/** One record of every kind, owned by the first sample user. */
export const SampleResearch = {
  factor_analysis: {
    ...finished,
    id: 'a10000000000000000000001',
    factor_id: SampleFactors.reversal.id,
    title: '20日反转因子 · 因子分析',
    metrics: { rank_ic_mean: 0.052, ic_ir: 0.61 },
  },
  factor_tuning: {
    ...finished,
    id: 'a20000000000000000000001',
    factor_id: SampleFactors.lowVolatility.id,
    title: '低波动因子 · 窗口调优',
    objective: 'sharpe',
  },
  factor_version: {
    id: 'a30000000000000000000001',
    factor_id: SampleFactors.reversal.id,
    title: '20日反转因子 · 行业中性',
    version: 1,
    created_at: finished.created_at,
  },
  strategy_backtest: {
    ...finished,
    id: 'b10000000000000000000001',
    strategy_id: SampleStrategies.rotation.id,
    title: '行业ETF动量轮动 · 回测',
    market: 'etf',
    metrics: { total_return: 0.186, sharpe: 1.12, max_drawdown: 0.094 },
  },
  strategy_tuning: {
    ...finished,
    id: 'b20000000000000000000001',
    strategy_id: SampleStrategies.movingAverage.id,
    title: '沪深300双均线 · 参数调优',
    objective: 'sharpe',
  },
}
