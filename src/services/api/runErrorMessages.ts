/** The sentences that users read in place of the codes of the agent's runtime. */
import { isNonBlankText, ownValue } from '@/utils/values'
import { InsufficientBalanceMessage, type MessageTable } from './httpErrorMessages'

export const GenericFailureMessage = '本次请求未完成，暂时无法确认原因，请稍后重试。'

/** Codes with which a run, a turn or a session operation ends. */
export const RunErrorMessages: MessageTable = {
  // Workspace references, images and skills
  workspace_reference_unavailable: '引用的文件或目录已不可用，请检查路径、保存状态及复制进度后重新发送。',
  runtime_workspace_references_unsupported: '当前运行环境需要更新才能使用文件引用，请联系管理员。',
  workspace_image_model_required: '当前模型仅支持文本，请切换到多模态模型后分析图片。',
  runtime_workspace_images_unsupported: '当前运行环境暂不支持图片输入，请使用排队发送；若仍无法使用，请联系管理员。',
  workspace_image_too_large:
    '图片已保存，但超出图片分析限制（单图 20 MiB，每条消息合计 40 MiB），请缩小或减少图片后重试。',
  workspace_image_invalid: '图片已保存，但暂时无法识别，请检查文件是否完整或转换格式后重试。',
  workspace_image_read_failed: '图片已保存，但暂时无法读取，请稍后重试；若持续出现，请联系管理员。',
  workspace_reference_command_unsupported: '当前命令不支持文件引用，请移除引用后再执行。',
  workspace_execution_unsupported: '当前运行环境需要更新，本次操作未执行，请联系管理员。',
  skill_layout_unsupported: '技能目录需要更新，请等待当前运行环境空闲回收后重试。',

  // Workspace execution (the run was stopped)
  WORKSPACE_GRANT_REJECTED: '工作区执行许可已失效，本轮已停止。',
  WORKSPACE_EXECUTION_TIMEOUT: '工作区执行校验持续超时，本轮已停止，请稍后重试。',
  WORKSPACE_EXECUTION_UNAVAILABLE: '工作区服务暂不可用，本轮已停止，请稍后重试。',
  WORKSPACE_EXECUTION_AUTH_FAILED: '工作区服务身份校验失败，本轮已停止，请联系管理员。',
  WORKSPACE_EXECUTION_PROTOCOL_ERROR: '工作区服务响应异常，本轮已停止，请联系管理员。',

  // Session history and checkpoints
  SESSION_CONTEXT_MISSING: '本轮因会话历史缺失而停止，系统将自动尝试恢复；本轮不会自动重跑。',
  SESSION_CONTEXT_CORRUPT: '本轮因会话历史损坏而停止，系统将自动尝试恢复；本轮不会自动重跑。',
  SESSION_CONTEXT_MISMATCH: '本轮因会话历史不匹配而停止，系统将自动尝试恢复；本轮不会自动重跑。',
  context_contract_invalid: '会话上下文记录不完整，需要离线校验后再操作。',
  SESSION_CHECKPOINT_PENDING: '会话备份将在后台继续处理。',
  SESSION_CONTEXT_UNAVAILABLE: '会话历史暂时无法读取，请稍后重试。',
  SESSION_CONTEXT_UNSUPPORTED: '当前运行环境需要更新才能保存会话历史，请联系管理员。',

  // Editing history and context compaction
  runtime_continuation_unsupported: '当前运行环境需要更新才能编辑历史消息，请联系管理员。',
  runtime_compaction_unsupported: '当前运行环境需要更新才能压缩上下文，请联系管理员。',
  pi_compaction_config_failed: '上下文压缩设置未能加载，本轮已停止，请稍后重试。',
  pi_continuation_failed: '暂时无法回到所选消息，本轮已停止，未发送新的模型请求。',
  pi_continuation_uncertain: '切换会话历史的结果尚待确认，本轮已停止，请联系管理员。',

  // Compute balance, billing and the sandbox lease
  insufficient_balance: InsufficientBalanceMessage,
  billing_pending: '账户中仍有任务正在处理或结算，本轮已停止，请稍后重试。',
  billing_service_unavailable: '算力服务暂不可用，当前轮次已停止，请稍后重试。',
  billing_usage_missing: '模型请求的实际用量尚未确认，请等待对账后重试。',
  sandbox_lease_expired: '运行环境的使用时限已结束，本轮已停止，请重试。',
  sandbox_billing_pending: '运行环境的计费状态尚未确认，本轮已停止，请稍后重试。',

  // Run records
  runtime_state_corrupt: '本轮执行记录损坏，已隔离并停止本轮操作；原始记录已保留供排查。',
  runtime_event_log_unavailable: '本轮执行记录暂时无法保存，操作结果尚待确认，请联系管理员。',
  runtime_run_missing: '运行环境中找不到本轮执行记录，本轮已停止。请核对已完成的操作后再重试。',
  runtime_user_input_mismatch: '本轮问答的恢复记录无法匹配，已停止恢复。请核对已完成的操作后再发起新请求。',

  // Agent runtime process
  pi_start_failed: '会话运行环境启动失败，请稍后重试；若持续出现，请联系管理员。',
  pi_process_exit: '会话运行环境意外停止，已执行操作的结果可能需要核对，请联系管理员。',
  pi_stdin_closed: '与会话运行环境的连接已中断，操作结果尚待确认，请稍后查看。',
  runtime_restarted: '会话运行环境已重启，本轮已停止；操作结果可能需要核对，请联系管理员。',
  runtime_response_invalid: '会话运行环境返回异常，操作结果尚待确认，请联系管理员。',
  runtime_configuration_failed: '当前模型的运行设置未能加载，请切换模型或稍后重试。',
  runtime_initialization_failed: '会话运行环境初始化失败，请稍后重试；若持续出现，请联系管理员。',
  skill_reload_failed: '会话所需能力未能加载，本轮未发送模型请求，请稍后重试。',

  // Model service
  gateway_timeout: '模型网关响应超时，请稍后重试。',
  model_service_timeout: '模型服务响应超时，请稍后重试。',
  model_connection_failed: '暂时无法连接模型服务，请稍后重试。',
  model_rate_limited: '模型服务请求过多，请稍后重试。',
  model_service_unavailable: '模型服务暂时不可用，请稍后重试。',
  model_configuration_error: '当前模型暂时无法使用，请切换模型或联系管理员。',
  context_limit_exceeded: '当前会话内容超出模型限制，请压缩上下文或新建会话。',

  // Sandbox connection, runtime commands and session operations
  sandbox_connection_failed: '暂时无法连接会话运行环境，请稍后重试。',
  sandbox_capacity_timeout: '暂时没有可用的沙箱资源，请稍后重试。',
  runtime_command_timeout: '会话操作响应超时，结果尚待确认，请稍后查看。',
  runtime_command_failed: '本次会话操作未完成，请稍后重试；若持续出现，请联系管理员。',
  runtime_feature_unsupported: '当前运行环境需要更新才能执行此操作，请联系管理员。',
  session_fork_anchor_unavailable: '无法从此处创建分支，请刷新会话后重试。',
  runtime_session_operations_unsupported: '当前运行环境需要更新才能复制会话或创建分支，请联系管理员。',

  // Run end, task outputs and sandbox provisioning
  run_interrupted: '本轮执行意外中断，请核对已完成的操作后重试。',
  TASK_OUTPUTS_UNSUPPORTED: '当前运行环境需要更新才能管理产物，本轮操作未执行。',
  ARTIFACT_REUSE_UNSUPPORTED: '当前运行环境需要更新才能复用产物目录，本轮操作未执行。',
  sandbox_not_provisioned: '当前账号尚未开通会话运行环境，请联系管理员。',
  sandbox_runtime_image_mismatch: '沙箱镜像与 Worker 版本不匹配，本轮未启动，请联系管理员更新运行环境。',
  sandbox_runtime_credential_mismatch: '沙箱中的凭证已更新，本轮未启动，请等待运行环境空闲回收后重试。',
  model_request_failed: GenericFailureMessage,
  run_deadline_exceeded: '本轮运行已达到时长上限，已停止执行，请核对已完成的操作。',
}

/** A second wording, for a run that never started. */
const RunNotStartedMessages: MessageTable = {
  WORKSPACE_GRANT_REJECTED: '工作区执行许可已失效，本轮未启动。',
  WORKSPACE_EXECUTION_TIMEOUT: '工作区执行校验超时，本轮未启动，请稍后重试。',
  WORKSPACE_EXECUTION_UNAVAILABLE: '工作区服务暂不可用，本轮未启动，请稍后重试。',
  WORKSPACE_EXECUTION_AUTH_FAILED: '工作区服务身份校验失败，本轮未启动，请联系管理员。',
  WORKSPACE_EXECUTION_PROTOCOL_ERROR: '工作区服务响应异常，本轮未启动，请联系管理员。',
}

/** The message of a failed run. The server's own text shows only when it names no code and the caller allows it. */
export function runErrorMessage(run: { error_code?: unknown; error?: unknown }, allowRunText = false): string {
  const code = typeof run.error_code === 'string' ? run.error_code : ''
  const stopped = ownValue(RunErrorMessages, code)
  if (stopped) {
    // The code is the same for both wordings; only the run's text tells them apart.
    const notStarted = ownValue(RunNotStartedMessages, code)
    return notStarted && run.error === notStarted ? notStarted : stopped
  }
  return code === '' && allowRunText && isNonBlankText(run.error) ? run.error : GenericFailureMessage
}
