import type { UserConfig } from '@/services/api/records/settings'
import { copiesOf } from '@/utils/lists'
import { REFERENCE_LIMIT } from '../limits'
import type { ComposerReferences, SubmissionConfig } from '../types'

/** Two messages are the same when these are equal as JSON text, so this is the one place that builds them. */
export function buildMessageConfig(settings: UserConfig, { workspace, assets }: ComposerReferences): SubmissionConfig {
  return {
    model_id: settings.model_id,
    ...(settings.thinking_level ? { thinking_level: settings.thinking_level } : {}),
    workspace_references: copiesOf(workspace),
    asset_references: copiesOf(assets),
  }
}

export function countReferences(config: SubmissionConfig): number {
  return config.workspace_references.length + config.asset_references.length
}

export function requireReferenceLimit(config: SubmissionConfig): void {
  if (countReferences(config) > REFERENCE_LIMIT) throw new Error('单条消息最多引用20项资源')
}

export function requireModel(config: SubmissionConfig): void {
  if (!config.model_id) throw new Error('请先选择模型')
}
