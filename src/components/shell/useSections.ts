import { computed, reactive, ref, watch } from 'vue'
import type { ResearchAssetKind } from '@/services/api/records/research'
import type { NextStore } from '@/stores/next'
import type { PageId } from '@/stores/next/types'
import type { Panels } from './panels'
import { findSection, RESEARCH_KINDS, SECTION_OF_DOCUMENT } from './sections'
import type { Frame } from './useFrame'
import type { MountedSections } from './useMountedSections'

interface Needs {
  next: NextStore
  frame: Frame
  panels: Panels
  mountedSections: MountedSections
  noteLibraryRequest(kind: ResearchAssetKind): void
}

export type Sections = ReturnType<typeof useSections>

/** The user's moves between the sections, the notification centre among them. */
export function useSections({ next, frame, panels, mountedSections, noteLibraryRequest }: Needs) {
  const notificationDialogOpen = ref(false)
  let pageBeforeNotifications: PageId = 'chat'

  const isNotificationPage = computed(() => next.currentPage === 'notifications')
  const areNotificationsOpen = computed(() => notificationDialogOpen.value || isNotificationPage.value)

  function moveTo(page: PageId) {
    if (page !== next.currentPage) pageBeforeNotifications = page === 'notifications' ? next.currentPage : 'chat'
    // Whoever presses the section that is shown means to stay, also when a conversation is still loading.
    else if (page === 'chat') return
    next.navigateTo(page)
  }

  /** False when the user kept an unsaved asset, or has gone elsewhere while they were asked. */
  async function returnToLibrary(kind: ResearchAssetKind): Promise<boolean> {
    const { generation, navigationGeneration } = next
    const isAtLibrary = (await panels.documents[kind].value?.showLibrary()) !== false
    return isAtLibrary && generation === next.generation && navigationGeneration === next.navigationGeneration
  }

  async function navigateToPage(id: string): Promise<void> {
    frame.drawerOpen = false
    const page = findSection(id)
    if (!page) return
    if (page === 'notifications') return openNotifications()

    const library = RESEARCH_KINDS.find(kind => SECTION_OF_DOCUMENT[kind] === page)
    if (library) {
      if (mountedSections.has(page) && !(await returnToLibrary(library))) return
      noteLibraryRequest(library)
    }
    moveTo(page)
  }

  function openNotifications() {
    frame.drawerOpen = false
    if (isNotificationPage.value) return
    if (frame.isWide) notificationDialogOpen.value = true
    else moveTo('notifications')
  }

  function closeNotifications() {
    notificationDialogOpen.value = false
    if (isNotificationPage.value) moveTo(pageBeforeNotifications)
  }

  function reset() {
    notificationDialogOpen.value = false
    pageBeforeNotifications = 'chat'
  }

  watch(
    () => frame.isWide,
    isWide => {
      if (isWide || !notificationDialogOpen.value) return
      moveTo('notifications')
      notificationDialogOpen.value = false
    },
  )

  return reactive({
    isNotificationPage,
    areNotificationsOpen,
    navigateToPage,
    openNotifications,
    closeNotifications,
    reset,
  })
}
