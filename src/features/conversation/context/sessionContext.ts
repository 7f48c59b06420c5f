/** The state of the agent's context of a session, and of the jobs that check and recover it. */
import type { ContextJob, SessionContext } from '@/services/api/records/sessions'
import { filledText, hasOwn, isRecord, recordsIn } from '@/utils/values'

type ContextState = SessionContext['state']

/**
 * The keys double as the list of states that normalizeSessionContext accepts, so a state without a
 * label here is refused there.
 */
export const ContextStateLabels: Record<ContextState, string> = {
  unverified: '待核对',
  ready: '已就绪',
  checkpoint_pending: '正在保存会话检查点',
  backup_pending: '正在备份会话',
  recovering: '正在恢复会话',
  recovery_required: '会话上下文恢复失败',
  unavailable: '会话历史暂时无法读取',
}

export function isContextJobActive(job: ContextJob | undefined): boolean {
  return ['pending', 'running', 'queued'].includes(job?.status ?? '')
}

/** The context will change without anyone's help, so it is worth reading again. */
export function isContextPending({ state, job }: SessionContext): boolean {
  // The job counts on its own: a context in state ready with a queued job is still pending.
  return ['checkpoint_pending', 'backup_pending', 'recovering'].includes(state) || isContextJobActive(job)
}

/**
 * A bad state or revision rejects the whole value, while a bad message is only left out of the
 * list.
 */
export function normalizeSessionContext(value: unknown): SessionContext | undefined {
  // hasOwn keeps inherited names such as "toString" from passing as a state.
  if (!isRecord(value) || typeof value.state !== 'string' || !hasOwn(ContextStateLabels, value.state)) return undefined
  // Zero is a valid revision; -1, 1.5 and the string "3" are not.
  if (!Number.isSafeInteger(value.revision) || Number(value.revision) < 0) return undefined
  const messages = recordsIn(value.messages).filter(
    ({ id, can_edit }) => typeof id === 'string' && typeof can_edit === 'boolean',
  )
  // The other fields, job and reason among them, pass through as received.
  return { ...value, messages } as unknown as SessionContext
}

export function isJobOfSession(value: unknown, sessionId: string): value is ContextJob {
  if (!isRecord(value) || typeof value.id !== 'string' || typeof value.status !== 'string') return false
  // A job that names no session is accepted for the session asked about; only a different id rules
  // it out.
  return !value.session_id || value.session_id === sessionId
}

/** Why an ended job has not made the context ready; nothing when it has. */
export function jobFailureText(job: ContextJob, context: SessionContext): string | undefined {
  if (['retry', 'retryable', 'failed', 'cancelled'].includes(job.status)) {
    const fallback = job.status === 'cancelled' ? '会话恢复已取消' : '会话上下文恢复未完成，请稍后重试'
    // The job's error message comes before its reason, and the fixed text is the last resort.
    return filledText(job.error?.message) ?? filledText(job.reason) ?? fallback
  }
  // A completed job is not enough: while the context is in another state than ready, the text is
  // still returned. Call this for ended jobs only, since a running one would get the text too.
  return job.status === 'completed' && context.state === 'ready' ? undefined : '会话上下文暂未恢复，请稍后重试恢复。'
}

export function contextExplanation({ state, job, reason }: SessionContext): string {
  if (state === 'unavailable') return '认证和草稿仍然保留，请稍后重试读取会话。'
  if (state !== 'recovery_required') return ''
  return filledText(job?.reason) ?? filledText(reason) ?? '会话上下文恢复未完成，请稍后重试。'
}
