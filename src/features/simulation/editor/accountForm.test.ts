import { expect, it } from 'vitest'
import { isValidCash, validateSimulationVersion } from './accountForm'

it('takes amounts of whole fen', () => {
  expect(['0.01', '12.5', '8888888.88', '1.500', ' 100 ', '5.', '1e7'].filter(text => !isValidCash(text))).toEqual([])
  expect(['', '.', '0', '0.009', '1.234', '-1', 'abc', '0x10', '1,000', '1e999'].filter(isValidCash)).toEqual([])
})

const backtest = { period_start: '2024-01-01', period_end: '2024-12-31', frequency: '1d' }
const running = (changes: object) => ({ parameters: { backtest: { ...backtest, ...changes } } })

it.each([
  [{}, ''],
  [{ market: 'etf' }, '请选择股票或期货策略版本'],
  [{ market: 'future' }, '只允许切换同市场策略版本'],
  [{ factor_binding: { factor_id: 'f', factor_version_id: 'v' }, code: '' }, '绑定因子的策略版本暂无法提交给 Trade'],
  [{ code: ' \n' }, '策略版本缺少有效源码'],
  [{ parameters: {} }, '策略版本缺少有效的仿真盘运行参数'],
  [running({ period_start: '2024-02-30' }), '仿真盘回测日期或频率无效'],
  [running({ period_start: '2025-01-01' }), '仿真盘回测日期或频率无效'],
  [running({ frequency: '1w' }), '仿真盘回测日期或频率无效'],
])('judges the version %j', (changes, expected) => {
  const version = { id: 'v', name: '', description: '', market: 'stock', code: 'pass', ...running({}), ...changes }
  expect(validateSimulationVersion(version, 'stock')).toBe(expected)
})
