/** The platform's own toast, modal and loading indicator. Nothing here throws or rejects. */
import { attempt, ignore } from '@/utils/attempt'

interface ToastOptions {
  icon?: 'none' | 'success'
  durationMs?: number
}

export interface SystemConfirmOptions {
  title: string
  content?: string
  confirmText?: string
  cancelText?: string
  danger?: boolean
  cancellable?: boolean
}

interface SystemPromptOptions {
  title: string
  defaultValue?: string
  placeholder?: string
  cancellable?: boolean
}

const DANGER_COLOR = '#D84A5F'

export function showToast(title: string, { icon = 'none', durationMs }: ToastOptions = {}): void {
  const duration = durationMs === undefined ? {} : { duration: durationMs }
  attempt(() => uni.showToast({ title, icon, ...duration, fail: ignore }))
}

/** Answers null when the modal fails or the platform has none. */
function showModal(options: UniNamespace.ShowModalOptions): Promise<UniNamespace.ShowModalRes | null> {
  return new Promise(resolve => {
    try {
      uni.showModal({ ...options, success: resolve, fail: () => resolve(null) })
    } catch {
      resolve(null)
    }
  })
}

/** True only when the user confirmed. */
export async function showSystemConfirm(options: SystemConfirmOptions): Promise<boolean> {
  const answer = await showModal({
    title: options.title,
    content: options.content ?? '',
    showCancel: options.cancellable !== false,
    confirmText: options.confirmText ?? '确定',
    cancelText: options.cancelText ?? '取消',
    ...(options.danger ? { confirmColor: DANGER_COLOR } : {}),
  })
  return Boolean(answer?.confirm)
}

/** The entered text, untrimmed and possibly empty; null when the user cancelled. */
export async function showSystemPrompt(options: SystemPromptOptions): Promise<string | null> {
  const answer = await showModal({
    title: options.title,
    editable: true,
    content: options.defaultValue ?? '',
    placeholderText: options.placeholder ?? '',
    showCancel: options.cancellable !== false,
  })
  return answer?.confirm ? (answer.content ?? '') : null
}

/** Blocks touches until `hideLoading` or the end of the next page change. */
export function showLoading(title: string): void {
  attempt(() => uni.showLoading({ title, mask: true, fail: ignore }))
}

export function hideLoading(): void {
  // WeChat draws toasts and the indicator in one place: without `noConflict` this would take a toast away too.
  // The declared type of the call knows no options.
  const options = [{ noConflict: true, fail: ignore }] as unknown as []
  attempt(() => uni.hideLoading(...options))
}
