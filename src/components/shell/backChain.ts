import { cancelDialog, useDialogState } from '@/components/dialog/dialogs'
import { backOutOfTopLayer } from '@/components/overlay/useEscapeLayer'
import {
  closeCalendarPopup,
  closeSelectPopup,
  isCalendarPopupOpen,
  isSelectPopupOpen,
} from '@/components/popups/popupSlots'
import type { Panels } from './panels'
import type { Frame } from './useFrame'
import type { HostedMenu } from './useHostedMenu'
import type { HostedSymbol } from './useHostedSymbol'
import type { Sections } from './useSections'
import type { Workbench } from './workbench/useWorkbench'

interface Needs {
  frame: Frame
  panels: Panels
  sections: Sections
  workbench: Workbench
  menu: HostedMenu
  symbol: HostedSymbol
}

/** Answers whether it used the press. */
type BackStep = () => boolean

function closing(isOpen: () => unknown, close: () => void): BackStep {
  return () => {
    if (!isOpen()) return false
    close()
    return true
  }
}

/** A back press closes the topmost thing that the user opened. The result tells whether there was one. */
export function createBackChain({ frame, panels, sections, workbench, menu, symbol }: Needs): () => boolean {
  const dialog = useDialogState()

  function stepOutOfWorkbench() {
    if (workbench.pane === 'document') workbench.showNavigationPane()
    else workbench.closeWorkbench()
  }

  const steps: BackStep[] = [
    closing(() => menu.request, menu.dismissHostedMenu),
    closing(() => symbol.request, symbol.dismissHostedSymbol),
    // A dialog that cannot be cancelled swallows the press.
    closing(() => dialog.value.visible, cancelDialog),
    closing(() => isSelectPopupOpen.value, closeSelectPopup),
    closing(() => isCalendarPopupOpen.value, closeCalendarPopup),
    backOutOfTopLayer,
    closing(() => sections.areNotificationsOpen, sections.closeNotifications),
    () => workbench.isShownInChat && panels.tabStrip.value?.consumeBack() === true,
    () => workbench.visibleKind !== null && panels.files.value?.consumeBack() === true,
    () => workbench.isShownInChat && panels.sandbox.value?.consumeBack() === true,
    closing(
      () => frame.drawerOpen,
      () => (frame.drawerOpen = false),
    ),
    // On a wide web window the workbench is part of the page, not something to back out of.
    closing(() => workbench.isShownInChat && workbench.isTabbed, stepOutOfWorkbench),
  ]

  return () => steps.some(step => step())
}
