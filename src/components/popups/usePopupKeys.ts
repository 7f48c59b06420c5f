import { onBeforeUnmount } from 'vue'
import { useDialogState } from '@/components/dialog/dialogs'
import { isComposingKey, onDocumentKey, type KeyPress } from '@/platform/input/keys'

/**
 * Offers every key to a popup host ahead of the screen under it. A key that `useKey` answers true for goes no further.
 * Keys of an input method are not offered, nor are those meant for a dialog, which lies above the popups.
 */
export function usePopupKeys(useKey: (key: string) => boolean): void {
  const dialog = useDialogState()

  function offer(press: KeyPress) {
    if (isComposingKey(press) || dialog.value.visible || !useKey(press.key)) return
    press.preventDefault()
    press.stopPropagation()
  }

  onBeforeUnmount(onDocumentKey(offer))
}
