/*
 * Shows a notice in a dialog without waiting for its answer.
 */
import { confirmDialog } from '@/components/dialog/dialogs'

export function explain(title: string, content = ''): void {
  void confirmDialog({ title, content, confirmText: '知道了', cancellable: false })
}
