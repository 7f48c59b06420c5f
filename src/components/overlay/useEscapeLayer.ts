import { onScopeDispose, watch } from 'vue'
import { useDialogState } from '@/components/dialog/dialogs'
import { onDocumentEvent } from '@/platform/input/documentEvents'
import { isEscapeKey, type KeyPress } from '@/platform/input/keys'

/** In the order of opening. */
const openLayers: (() => void)[] = []
let stopListening: (() => void) | undefined

// Heard last, so a select list, a calendar or a field that has used the key keeps it.
function closeTopLayer(event: KeyPress) {
  if (!isEscapeKey(event) || event.defaultPrevented) return
  if (useDialogState().value.visible) return
  event.preventDefault()
  openLayers[openLayers.length - 1]?.()
}

/** For the back key, which does what Escape does. Answers whether anything was open. */
export function backOutOfTopLayer(): boolean {
  const layer = openLayers[openLayers.length - 1]
  layer?.()
  return layer !== undefined
}

/** Of all modals, drawers and popovers that are open, Escape reaches the one that opened last. */
export function useEscapeLayer(onEscape: () => void, isOpen: () => boolean = () => true): void {
  const layer = () => onEscape()

  function enter() {
    openLayers.push(layer)
    stopListening ??= onDocumentEvent('keydown', closeTopLayer)
  }

  function leave() {
    if (openLayers.includes(layer)) openLayers.splice(openLayers.indexOf(layer), 1)
    if (openLayers.length > 0) return
    stopListening?.()
    stopListening = undefined
  }

  watch(isOpen, open => (open ? enter() : leave()), { immediate: true })
  onScopeDispose(leave)
}
