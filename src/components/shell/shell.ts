/*
 * Builds the main screen's state from its modules and passes it to the components through
 * injection. Modules built early are handed to those that depend on them, so the order of
 * construction matters. The shell itself keeps the rules that touch several modules at once:
 * starting or showing a conversation, opening the drawer, and clearing everything when the user
 * changes.
 */
import { computed, inject, watch, type InjectionKey } from 'vue'
import { cancelDialog } from '@/components/dialog/dialogs'
import { shownPicture } from '@/components/overlay/shownPicture'
import { showToast } from '@/platform/feedback'
import { errorText } from '@/services/api/errorText'
import { useAuthStore } from '@/stores/auth'
import { useNextStore } from '@/stores/next'
import { createBackChain } from './backChain'
import { closePopups } from './closePopups'
import { createPanels } from './panels'
import { createReferences } from './references'
import { useFrame } from './useFrame'
import { useHostedMenu } from './useHostedMenu'
import { useHostedSymbol } from './useHostedSymbol'
import { useMountedSections } from './useMountedSections'
import { useRoomForPanes } from './useRoomForPanes'
import { useSections } from './useSections'
import { useStartUp } from './useStartUp'
import { followStore } from './workbench/followStore'
import { useTabActions } from './workbench/useTabActions'
import { useWorkbench } from './workbench/useWorkbench'
import { useWorkbenchSizes } from './workbench/useWorkbenchSizes'
import type { WorkspaceLink } from './workspaceLink'

type Shell = ReturnType<typeof createShell>

export const shellKey: InjectionKey<Shell> = Symbol('shell')

/** For the components into which the main screen is cut. */
export function useShell(): Shell {
  // The assertion hides a missing provider from the compiler: outside a component tree that
  // provides shellKey the result is undefined.
  return inject(shellKey)!
}

/** The main screen's state: joins its modules and holds what crosses them. */
export function createShell(link: WorkspaceLink) {
  const auth = useAuthStore()
  const next = useNextStore()
  // An empty string while nobody is signed in, which the watcher on the owner relies on to tell a
  // sign-in from a change of user.
  const ownerId = computed(() => String(auth.session?.user.id ?? ''))

  const panels = createPanels()
  const frame = useFrame(next)
  const mountedSections = useMountedSections(next)

  // Comes before the sizes, tabs, menu and symbol, because each of them takes the workbench as an
  // argument.
  const workbench = useWorkbench({ next, frame, mountedSections, link })
  const sizes = useWorkbenchSizes({ next, frame, workbench })
  const tabs = useTabActions({ next, panels, workbench })
  followStore({ next, frame, workbench })
  useRoomForPanes(next, frame, workbench)
  const startUp = useStartUp({ next, ownerId, link, showTabDocument: workbench.showTabDocument })

  const sections = useSections({
    next,
    frame,
    panels,
    mountedSections,
    noteLibraryRequest: workbench.noteLibraryRequest,
  })
  const references = createReferences(next, workbench.closeWorkbench)
  const menu = useHostedMenu({ next, frame, panels, workbench })
  const symbol = useHostedSymbol({ next, panels, workbench })
  // Built last of the modules, since it needs every layer that a back press may close.
  const handleBack = createBackChain({ frame, panels, sections, workbench, menu, symbol })

  /** Panels that belong to one conversation start afresh when this changes. */
  const sessionScope = computed(() => `${ownerId.value}:${workbench.sessionId}`)
  const canStartSession = computed(() => !next.loading && !next.busy && !next.operationBusy)
  // True as soon as one thing lies over the chat or the workbench reports that the chat is not in
  // view.
  const isChatCovered = computed(
    () => frame.drawerOpen || workbench.isOverlay || sections.areNotificationsOpen || !workbench.isChat,
  )

  function openDrawer() {
    // The workbench goes first, so that the two are never open together.
    workbench.closeWorkbench()
    frame.drawerOpen = true
  }

  function toggleDrawer() {
    if (frame.drawerOpen) frame.drawerOpen = false
    else openDrawer()
  }

  function startNewSession() {
    // Checked here as well as offered to callers, so a call during loading or sending changes
    // nothing, not even the drawer.
    if (!canStartSession.value) return
    workbench.closeWorkbench()
    frame.drawerOpen = false
    closePopups()
    next.newSession()
  }

  /** Moves to the chat at once; the conversation appears there when it has loaded. */
  function showSession(sessionId: string) {
    // Not awaited, so the move to the chat does not wait for the load. A failure appears as a
    // toast, and the user stays where they are.
    next.openSession(sessionId).catch(failure => showToast(errorText(failure)))
    void sections.navigateToPage('chat')
  }

  // A popup belongs to the page it was opened on, so a change of page or of the store's generation
  // closes it.
  watch([() => next.currentPage, () => next.generation], closePopups)
  // Runs on sign-in, sign-out and a direct change of user, but not for the owner present at
  // creation, because the watcher is not immediate. Going from "" to "1001" leaves an open dialog
  // alone; going from "1001" to "" or "1002" cancels it. The resets run in every case, so that no
  // drawer, picture or workbench state passes to the next user.
  watch(ownerId, (_, lastOwnerId) => {
    // A question about the last user's things would stay in front of the way to the sign-in.
    if (lastOwnerId) cancelDialog()
    frame.drawerOpen = false
    shownPicture.value = null
    workbench.reset()
    sections.reset()
    startUp.changeOwner()
    mountedSections.reset()
  })

  return {
    link,
    ownerId,
    panels,
    frame,
    mountedSections,
    startUp,
    workbench,
    sizes,
    tabs,
    sections,
    references,
    menu,
    symbol,
    sessionScope,
    canStartSession,
    isChatCovered,
    toggleDrawer,
    startNewSession,
    showSession,
    handleBack,
  }
}
