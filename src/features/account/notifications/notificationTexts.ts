/*
 * Turns a billing notification into the texts of its row: a title, summary lines and the charge.
 * The category picks the words, with research tasks taken from one table that serves both title
 * and summary.
 */
import { formatComputeAmount } from '@/features/conversation/amounts/computeAmount'
import type { BillingNotification } from '@/services/api/records/billing'
import { asCount, ownValue } from '@/utils/values'
import { conversationLines, sandboxTime, timeLine } from '../amounts/usageLines'

const ResearchNotices: Record<string, { title: string; line: string }> = {
  factor_analysis: { title: '因子分析', line: '因子分析任务已结算' },
  strategy_backtest: { title: '策略回测', line: '策略回测任务已结算' },
  factor_tuning: { title: '因子参数调优', line: '本批调优任务已结算' },
  strategy_tuning: { title: '策略参数调优', line: '本批调优任务已结算' },
  factor_conversion_verify: { title: '公式转换验证', line: '公式与代码因子对比任务已结算' },
}

export function notificationTitle({ category = '' }: BillingNotification): string {
  return ownValue(ResearchNotices, category)?.title ?? (category === 'sandbox' ? '沙箱运行扣费' : '会话运行扣费')
}

export function notificationSummaryLines(notification: BillingNotification): string[] {
  if (notification.category === 'conversation') return conversationLines(notification, formatComputeAmount)
  const research = ownValue(ResearchNotices, notification.category ?? '')
  // A research task has one fixed line. Otherwise the line gives online time and billed minutes:
  // 61000 ms reads as 1 分钟 1 秒.
  return [research?.line ?? timeLine(sandboxTime(notification), asCount(notification.billed_minutes))]
}

export function notificationCharge({ amount_compute, amount }: BillingNotification): string {
  // The plain amount counts only when amount_compute is null or undefined: "3.20" beside an amount
  // of "9" gives 3.2 算力.
  return `本次扣费：${formatComputeAmount(amount_compute ?? amount)}`
}
