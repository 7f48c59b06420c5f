/** How a reference is named and pictured. */
import { fileNameOf } from '@/stores/next/workbench/paths'
import { ownValue } from '@/utils/values'
import { isWorkspaceReference, type Reference } from '../model/referenceLinks'

const ChipKindLabels: Readonly<Record<string, string>> = {
  factor: '因子代码',
  factor_analysis: '因子分析',
  factor_version: '因子版本',
  factor_tuning: '因子调优',
  strategy: '策略代码',
  strategy_backtest: '策略回测',
  strategy_tuning: '策略调优',
}

export function chipLabel(reference: Reference): string {
  if (isWorkspaceReference(reference)) return reference.name || fileNameOf(reference.path)
  const kindLabel = ownValue(ChipKindLabels, reference.kind) ?? reference.kind
  return reference.title && reference.title !== kindLabel ? `${kindLabel} · ${reference.title}` : kindLabel
}

export function referenceIconName(reference: Reference, skill = false): string {
  if (skill) return 'sparkles'
  if (isWorkspaceReference(reference)) return reference.kind === 'directory' ? 'folder' : 'file-text'
  return reference.kind.startsWith('factor') ? 'factors' : 'strategies'
}
