import { computed, nextTick, onBeforeUnmount, reactive, ref, shallowRef, watch } from 'vue'
import type { HostedMenuRequest, MenuPoint } from '@/components/menu/hostedMenu'
import type { WorkspaceEntry } from '@/services/api/records/workspaceFiles'
import type { PanelContext } from '../panel/context'
import type { FileCommands } from './useFileCommands'

interface Needs extends PanelContext {
  commands: FileCommands
  isHosted(): boolean
  /** Asks the host to show a menu, or with null to take it away. */
  raise(request: HostedMenuRequest | null): void
}

interface OpenMenu {
  id: string
  target?: WorkspaceEntry
  point?: MenuPoint
  isHosted: boolean
}

/** The context menu of the tree, drawn by the host or by the panel, and the menu of the document. */
export function useFileMenu({ next, view, commands, isHosted, raise }: Needs) {
  const shown = shallowRef<OpenMenu | null>(null)
  const isDocumentMenuOpen = ref(false)
  let openingCount = 0

  const requestOf = ({ id, target, point }: OpenMenu) => ({ id, point, items: commands.itemsFor(target) })
  const ownRequest = computed(() => (shown.value && !shown.value.isHosted ? requestOf(shown.value) : null))

  function close() {
    const wasHosted = shown.value?.isHosted
    shown.value = null
    if (wasHosted) raise(null)
  }

  function open(target?: WorkspaceEntry, point?: MenuPoint) {
    close()
    const menu = { id: `files-${next.generation}-${Date.now()}-${++openingCount}`, target, point, isHosted: isHosted() }
    shown.value = menu
    if (menu.isHosted) raise(requestOf(menu))
  }

  function selectHostedMenu(id: string, key: string) {
    const menu = shown.value
    if (menu?.id !== id || !commands.isEnabled(key, menu.target)) return
    close()
    // After the menu has given the focus back, so that a dialog or a field that opens now keeps it.
    void nextTick(() => commands.run(key, menu.target))
  }

  function closeHostedMenu(id: string) {
    if (shown.value?.id === id) shown.value = null
  }

  function consumeBack(): boolean {
    const wasOpen = shown.value !== null || isDocumentMenuOpen.value
    if (shown.value) close()
    else isDocumentMenuOpen.value = false
    return wasOpen
  }

  watch(
    [
      () => next.generation,
      () => next.sessionGeneration,
      () => next.currentTabId,
      () => view.isActive,
      () => view.isHosted,
      () => view.phonePane,
      () => view.isPageVisible,
    ],
    () => {
      close()
      isDocumentMenuOpen.value = false
    },
  )
  onBeforeUnmount(close)

  return reactive({
    isOpen: computed(() => shown.value !== null),
    ownRequest,
    isDocumentMenuOpen,
    open,
    selectHostedMenu,
    closeHostedMenu,
    consumeBack,
  })
}
