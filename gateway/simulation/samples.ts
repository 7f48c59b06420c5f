/** The first sample user's accounts, which exist with sample data only. */
export const SampleAccounts = {
  /** Running the older of its strategy's two versions, for most of a year. */
  futures: { id: 'sim_fut1', name: '螺纹钢趋势仿真' },
  /** Stopped two days ago, after hundreds of trades. */
  stocks: { id: 'sim_stk1', name: '动量仿真' },
  /** Abnormal, bound to no version, and without any data. */
  legacy: { id: 'sim_old1', name: '旧版账户' },
}
