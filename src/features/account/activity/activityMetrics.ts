/*
 * Holds, for each activity metric, its texts, the field of a day that it reads and the wording of
 * a value.
 */
import type { ActivityDay, ActivityMetric } from '@/services/api/records/billing'
import { formatDecimal4 } from '../amounts/billingDecimals'
import { tokenText } from '../amounts/usageLines'

interface MetricView {
  tab: string
  heading: string
  description: string
  field: Exclude<keyof ActivityDay, 'date'>
  valueText(value: string): string
}

/**
 * Both run metrics spread this in, so they read the same `runs` field and differ only in tab and
 * heading.
 */
const RunCount = {
  description: '按任务启动日期统计，包含成功、失败、取消和调优子任务',
  field: 'runs',
  valueText: (value: string) => `${value} 次`,
} as const

export const ActivityMetrics: Record<ActivityMetric, MetricView> = {
  compute: {
    tab: '算力',
    heading: '算力活动',
    description: '按成功扣款日期统计 Mirt 算力消耗',
    field: 'compute',
    valueText: value => `${formatDecimal4(value)} 算力`,
  },
  token: {
    tab: 'Token',
    heading: 'Token 活动',
    description: '按任务创建日期统计 Mirt Token 用量',
    field: 'tokens',
    // Values arrive as strings; one that is no number reaches `tokenText` as NaN.
    valueText: value => `${tokenText(Number(value))} Token`,
  },
  factor: { tab: '因子', heading: '因子分析运行', ...RunCount },
  strategy: { tab: '策略', heading: '策略回测运行', ...RunCount },
}
