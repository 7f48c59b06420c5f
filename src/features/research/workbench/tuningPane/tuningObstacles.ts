import type { ResearchAsset } from '@/services/api/records/research'

interface Edits {
  isBusy: boolean
  isSourceDirty: boolean
  isConfigDirty: boolean
  hasConflict: boolean
  hasSaveError: boolean
}

/** Why the gateway may not hold what the user sees; empty when it does. */
export function unsavedReason({ isBusy, isSourceDirty, isConfigDirty, hasConflict, hasSaveError }: Edits): string {
  if (isBusy) return '请等待当前研究或保存操作完成。'
  if (isSourceDirty) return '请先保存源码草稿，再启动调优。'
  if (isConfigDirty) return '请先保存参数草稿，再启动调优。'
  if (hasConflict) return '请先处理当前资产版本冲突。'
  return hasSaveError ? '请先完成保存重试。' : ''
}

/** Why the saved source and parameters cannot be tuned; empty when they can. */
export function invalidReason(asset: ResearchAsset): string {
  const { code, validation: source, parameter_validation: parameters } = asset
  if (!code?.trim()) return '请先补充源码并完成校验。'
  if (source?.status !== 'valid') return '请先完成源码校验并修复诊断。'
  if (source.source_revision !== asset.source_revision) return '源码校验结果已过期，请重新校验。'
  if (parameters?.status !== 'valid') return '请先完成参数校验并修复诊断。'
  if (parameters.config_revision !== asset.config_revision) return '参数校验结果已过期，请重新校验。'
  return parameters.diagnostics?.length === 0 ? '' : '请先修复参数校验诊断。'
}
