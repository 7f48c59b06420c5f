import { computed, reactive, shallowRef, watch } from 'vue'
import type { HostedMenuHandle, HostedMenuRequest, SessionMenuHost } from '@/components/menu/hostedMenu'
import type { ResearchAssetKind } from '@/services/api/records/research'
import type { NextStore } from '@/stores/next'
import type { Panels } from './panels'
import type { Frame } from './useFrame'
import type { Workbench } from './workbench/useWorkbench'

type PanelOwner = 'files' | ResearchAssetKind

type ShownMenu =
  | { owner: 'session'; request: HostedMenuRequest; handle: HostedMenuHandle }
  | { owner: PanelOwner; request: HostedMenuRequest }

interface Needs {
  next: NextStore
  frame: Frame
  panels: Panels
  workbench: Workbench
}

export type HostedMenu = ReturnType<typeof useHostedMenu>

/** The screen's one context menu. Panels clip what they hold, so the screen draws the menu for them. */
export function useHostedMenu({ next, frame, panels, workbench }: Needs) {
  const shown = shallowRef<ShownMenu | null>(null)

  function handleOf(menu: ShownMenu): HostedMenuHandle | null {
    if (menu.owner === 'session') return menu.handle
    return menu.owner === 'files' ? panels.files.value : panels.navigators[menu.owner].value
  }

  /** Takes the menu away and tells its owner. With an id, only that menu. */
  function dismissHostedMenu(requestId?: string) {
    const menu = shown.value
    if (!menu || (requestId !== undefined && requestId !== menu.request.id)) return
    shown.value = null
    handleOf(menu)?.closeHostedMenu(menu.request.id)
  }

  /** The owner closes the menu while it carries out the choice. */
  function forwardMenuChoice(requestId: string, key: string) {
    if (shown.value?.request.id === requestId) handleOf(shown.value)?.selectHostedMenu(requestId, key)
  }

  function hostMenuRequest(owner: PanelOwner, request: HostedMenuRequest | null) {
    const isOwnMenuShown = shown.value?.owner === owner
    if (!request) {
      if (isOwnMenuShown) shown.value = null
      return
    }
    if (!workbench.isShownInChat) return
    if (!isOwnMenuShown) dismissHostedMenu()
    shown.value = { owner, request }
  }

  const sessionMenuHost: SessionMenuHost = {
    open(request, handle) {
      if (shown.value?.request.id !== request.id) dismissHostedMenu()
      shown.value = { owner: 'session', request, handle }
    },
    close(requestId) {
      if (shown.value?.owner === 'session' && shown.value.request.id === requestId) shown.value = null
    },
  }

  watch(
    [
      () => next.generation,
      () => next.sessionGeneration,
      () => next.session?.id,
      () => next.currentPage,
      () => workbench.isShown,
      () => frame.isWide,
    ],
    () => dismissHostedMenu(),
    { flush: 'post' },
  )

  return reactive({
    request: computed(() => shown.value?.request ?? null),
    isSessionMenu: computed(() => shown.value?.owner === 'session'),
    sessionMenuHost,
    hostMenuRequest,
    dismissHostedMenu,
    forwardMenuChoice,
  })
}
