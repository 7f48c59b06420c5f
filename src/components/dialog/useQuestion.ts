import { onScopeDispose, watch } from 'vue'
import { cancelDialog, confirmDialog, type ConfirmOptions } from './dialogs'

/**
 * For questions about something that can go out of sight by itself, as a file does when the agent opens another.
 * The question goes with it: an answer that does nothing would pass for one that was heard. A look at another window
 * leaves it open.
 */
export function useQuestion(...subject: (() => unknown)[]) {
  let openCount = 0

  function withdraw() {
    if (openCount > 0) cancelDialog()
  }

  async function ask(question: ConfirmOptions): Promise<boolean> {
    openCount++
    const isConfirmed = await confirmDialog(question)
    openCount--
    return isConfirmed
  }

  watch(subject, withdraw, { flush: 'sync' })
  onScopeDispose(withdraw)

  return ask
}
