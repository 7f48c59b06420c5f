/** What the editor accepts. */
import { parseDateText } from '@/components/popups/calendar/dateText'
import { ApiError, isFinalRefusal } from '@/services/api/apiError'
import type { ResearchVersion } from '@/services/api/records/research'
import { isNonBlankText, isRecord, objectOrEmpty, textOf } from '@/utils/values'
import { readQuota, type SimulationMarket, type SimulationQuota } from '../api/records'

export const NAME_LIMIT = 120

const CASH_TEXT = /^\+?\d*(?:\.(\d*?)0*)?(?:e([+-]?\d+))?$/i

export function isValidName(name: string): boolean {
  return name.trim() !== '' && [...name.trim()].length <= NAME_LIMIT
}

/** The decimals are counted in the text: as a binary number, 8888888.88 is no whole count of fen. */
export function isValidCash(text: string): boolean {
  const match = CASH_TEXT.exec(text.trim())
  if (!match) return false
  const [, decimals = '', exponent = '0'] = match
  const amount = Number(text)
  return decimals.length - Number(exponent) <= 2 && amount >= 0.01 && Number.isFinite(amount * 100)
}

export function isSimulationMarket(market: unknown): market is SimulationMarket {
  return market === 'stock' || market === 'future'
}

/** Why this version cannot run, or the empty text. */
export function validateSimulationVersion(version: ResearchVersion, expectedMarket?: SimulationMarket): string {
  if (!isSimulationMarket(version.market)) return '请选择股票或期货策略版本'
  if (expectedMarket && version.market !== expectedMarket) return '只允许切换同市场策略版本'
  if (version.factor_binding) return '绑定因子的策略版本暂无法提交给 Trade'
  if (!isNonBlankText(version.code)) return '策略版本缺少有效源码'

  const backtest = version.parameters?.backtest
  if (!isRecord(backtest)) return '策略版本缺少有效的仿真盘运行参数'
  const [start, end] = [backtest.period_start, backtest.period_end].map(day => textOf(day) ?? '')
  const hasPeriod = parseDateText(start) !== null && parseDateText(end) !== null && start <= end
  return hasPeriod && (backtest.frequency === '1M' || backtest.frequency === '1d') ? '' : '仿真盘回测日期或频率无效'
}

/** The quota that a create was refused for, if that is what happened. */
export function exceededQuotaOf(failure: unknown): SimulationQuota | null {
  if (!(failure instanceof ApiError) || failure.status !== 409) return null
  const detail = objectOrEmpty(objectOrEmpty(failure.details).detail)
  const quota = detail.code === 'SIMULATION_ACCOUNT_QUOTA_EXCEEDED' ? readQuota(detail.quota) : null
  return quota?.can_create === false ? quota : null
}

/** The account does not exist. After a conflict it may: an earlier try can have made it. */
export function isCreateRefused(failure: unknown): boolean {
  return isFinalRefusal(failure) && failure.status !== 409
}
