import { onBeforeUnmount, onMounted } from 'vue'
import { isEscapeKey } from '@/platform/input/keys'

// Not a handler in the template: the framework's copy of the event does not tell an input method's Escape apart.
export function useEscapeKey(elementId: string, onEscape: () => void): void {
  function listen(event: KeyboardEvent) {
    if (!isEscapeKey(event)) return
    if (document.getElementById(elementId)?.contains(event.target as Node)) onEscape()
  }

  onMounted(() => document.addEventListener('keydown', listen))
  onBeforeUnmount(() => document.removeEventListener('keydown', listen))
}
