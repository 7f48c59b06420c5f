/** The sentences that the request layer needs. They load before sign-in; the long tables of the runs do not. */
import { isIosApp } from '@/platform/probes'

export type MessageTable = Readonly<Record<string, string>>

export const InsufficientBalanceMessage = '算力余额不足，请充值后重试。'

/** Codes of a failed reply of the gateway API. */
export const ApiErrorMessages: MessageTable = {
  validation_error: '请求参数无效',
  not_found: '请求的资源不存在',
  method_not_allowed: '不支持当前的请求方法',
  http_error: '请求处理失败',
  internal_error: '服务暂时不可用',
  auth_required: '请通过主站网关完成认证后再访问',
  storage_unavailable: '数据存储暂时不可用',
  strategy_not_found: '策略不存在或无权访问',
  strategy_name_conflict: '该策略名称已存在',
  strategy_edit_history_not_found: '策略编辑历史不存在或无权访问',
  quality_gate_failed: '策略代码未通过校验',
  strategy_quality_gate_failed: '策略代码未通过校验',
  etf_backtest_history_incomplete:
    'ETF 历史数据不足，无法完成回测预热，请将回测开始日期调整到该 ETF 有历史行情的日期之后',
  strategy_code_required: '策略代码不能为空',
  strategy_run_not_found: '回测记录不存在或无权访问',
  factor_not_found: '因子不存在或无权访问',
  factor_market_immutable: '因子市场在创建后不可修改',
  factor_name_conflict: '该因子名称已存在',
  factor_code_required: '因子代码不能为空',
  factor_quality_gate_failed: '因子代码未通过校验',
  invalid_factor_params: '因子分析参数无效',
  factor_run_not_found: '因子分析记录不存在或无权访问',
  version_run_already_saved: '该运行已保存为版本',
  version_run_not_succeeded: '只有成功运行才能保存版本',
  version_not_found: '版本不存在或无权访问',
  version_source_run_unavailable: '版本关联的运行结果不可用',
  compute_quota_exceeded: '算力余额不足',
  compute_check_failed: '算力检查失败',
  enqueue_failed: '任务投递失败',
}

/** The iOS app offers no top-up, so it must not ask for one. */
export function adjustBalanceMessage(message: string, code?: string | null): string {
  const isAboutBalance = code === 'insufficient_balance' || message === InsufficientBalanceMessage
  return isAboutBalance && isIosApp() ? '算力余额不足。' : message
}
