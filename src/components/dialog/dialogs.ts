/**
 * The app's one modal dialog: a confirmation, a request for a text, or a progress message.
 * AppDialogHost draws it; on a page without a host the platform's own modal stands in. No promise here rejects.
 */
import { ref, type Ref } from 'vue'
import { hideLoading, showLoading, showSystemConfirm, showSystemPrompt } from '@/platform/feedback'

interface DialogState {
  visible: boolean
  mode: 'confirm' | 'prompt' | 'progress'
  title: string
  content: string
  confirmText: string
  cancelText: string
  danger: boolean
  /** There is a cancel button, and the back press may cancel. */
  cancellable: boolean
  /** The only field that is changed in place, by the host. */
  inputValue: string
  placeholder: string
  progressText: string
}

interface QuestionOptions {
  title: string
  confirmText?: string
  cancelText?: string
  cancellable?: boolean
}

export interface ConfirmOptions extends QuestionOptions {
  content?: string
  danger?: boolean
}

interface PromptOptions extends QuestionOptions {
  defaultValue?: string
  placeholder?: string
}

interface DialogAnswer {
  confirmed: boolean
  text: string
}

function questionState(mode: 'confirm' | 'prompt', options: ConfirmOptions & PromptOptions): DialogState {
  return {
    visible: true,
    mode,
    title: options.title ?? '',
    content: options.content ?? '',
    confirmText: options.confirmText ?? '确定',
    cancelText: options.cancelText ?? '取消',
    danger: options.danger === true,
    cancellable: options.cancellable !== false,
    inputValue: options.defaultValue ?? '',
    placeholder: options.placeholder ?? '',
    progressText: '',
  }
}

const dialogState = ref<DialogState>({ ...questionState('confirm', { title: '' }), visible: false })
const dialogHosts = new Set<symbol>()
let pendingDialogAnswer: ((confirmed: boolean, text: string) => void) | null = null
let progressUsesSystemLoading = false

export function useDialogState(): Ref<DialogState> {
  return dialogState
}

function hasDialogHost(): boolean {
  return dialogHosts.size > 0
}

function hideDialog() {
  dialogState.value = { ...dialogState.value, visible: false }
}

/** For AppDialogHost. When the last host is released, nothing is left waiting for an answer that nobody can give. */
export function registerDialogHost(): () => void {
  const token = Symbol('dialog host')
  dialogHosts.add(token)
  return () => {
    dialogHosts.delete(token)
    if (hasDialogHost()) return
    hideDialog()
    resolveDialog(false)
  }
}

/** Answers the confirmation or prompt that waits; does nothing when none does. */
export function resolveDialog(confirmed: boolean, text = ''): void {
  const settle = pendingDialogAnswer
  if (!settle) return
  pendingDialogAnswer = null
  hideDialog()
  settle(confirmed, text)
}

/** Cancels the question that waits, where the user could cancel it too. */
export function cancelDialog(): void {
  const { cancellable, mode } = dialogState.value
  if (cancellable && mode !== 'progress') resolveDialog(false)
}

/** The newer question wins: one that still waits counts as cancelled. */
function openDialog(mode: 'confirm' | 'prompt', options: ConfirmOptions & PromptOptions): Promise<DialogAnswer> {
  resolveDialog(false)
  return new Promise(resolve => {
    pendingDialogAnswer = (confirmed, text) => resolve({ confirmed, text })
    dialogState.value = questionState(mode, options)
  })
}

/** True only when the user confirmed. */
export async function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  if (!hasDialogHost()) return showSystemConfirm(options)
  const { confirmed } = await openDialog('confirm', options)
  return confirmed
}

/** Null when the user cancelled. The platform's modal answers untrimmed and possibly empty, so callers trim. */
export async function promptDialog(options: PromptOptions): Promise<string | null> {
  if (!hasDialogHost()) return showSystemPrompt(options)
  const { title, confirmText, cancelText, cancellable, defaultValue, placeholder } = options
  const answer = await openDialog('prompt', { title, confirmText, cancelText, cancellable, defaultValue, placeholder })
  return (answer.confirmed && answer.text.trim()) || null
}

function hideSystemProgress() {
  if (progressUsesSystemLoading) hideLoading()
  progressUsesSystemLoading = false
}

export function showProgressDialog(text = '正在下载中...'): void {
  if (!hasDialogHost()) {
    progressUsesSystemLoading = true
    showLoading(text)
    return
  }
  // A host may have mounted since the last message; the platform's indicator would then block touches for good.
  hideSystemProgress()
  resolveDialog(false)
  dialogState.value = { ...dialogState.value, visible: true, mode: 'progress', progressText: text }
}

export function hideProgressDialog(): void {
  hideSystemProgress()
  // A question that has replaced the message stays: its caller is waiting for the answer.
  if (dialogState.value.mode === 'progress') hideDialog()
}
