import { computed, reactive, ref, watch } from 'vue'
import type { WorkbenchView } from '@/features/workbench/contracts'
import { isH5Platform } from '@/platform/probes'
import type { ResearchAssetKind } from '@/services/api/records/research'
import type { NextStore } from '@/stores/next'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { closePopups } from '../closePopups'
import { RESEARCH_KINDS, SECTION_OF_DOCUMENT, type DocumentKind } from '../sections'
import type { Frame } from '../useFrame'
import type { MountedSections } from '../useMountedSections'
import { MIN_TWO_COLUMN_WIDTH, workbenchWidthFor } from '../widths'
import type { WorkspaceLink } from '../workspaceLink'

const DOCUMENT_KINDS: readonly DocumentKind[] = ['file', ...RESEARCH_KINDS]

interface Needs {
  next: NextStore
  frame: Frame
  mountedSections: MountedSections
  link: WorkspaceLink
}

export type Workbench = ReturnType<typeof useWorkbench>

/** Whether and how the workbench shows, and which document. The store keeps its tabs and its open flag. */
export function useWorkbench({ next, frame, mountedSections, link }: Needs) {
  const isWeb = isH5Platform()
  const linkedAssetIds = () => ({ factor: link.factorId ?? '', strategy: link.strategyId ?? '' })

  const isExpanded = ref(false)
  const pane = ref<WorkbenchView>('navigation')
  const documentKind = ref<DocumentKind>('file')
  const selectedAssetIds = ref(linkedAssetIds())
  /** Once the user has asked for a library, its document no longer hears of the link. */
  const libraryRequested = ref({ factor: false, strategy: false })

  const sessionId = computed(() => next.session?.id ?? '')
  const currentTab = computed(() => next.workspaceTabs.find(tab => tab.id === next.currentTabId) ?? null)

  const isChat = computed(() => next.currentPage === 'chat')
  /** A conversation that is not saved yet has no workbench. */
  const isAvailable = computed(() => !isChat.value || sessionId.value !== '')
  const isShown = computed(() => next.workbenchOpen && isAvailable.value)
  const isShownInChat = computed(() => isChat.value && isShown.value)

  const width = computed(() =>
    workbenchWidthFor({
      windowWidth: frame.windowWidth,
      isWide: frame.isWide,
      sectionWidth: frame.sectionWidth,
      isExpanded: isExpanded.value,
    }),
  )
  /** One pane at a time, or the navigators beside the document. */
  const isTabbed = computed(() => isChat.value && (!frame.isWide || !isWeb || width.value < MIN_TWO_COLUMN_WIDTH))
  const hasSplitNavigator = computed(() => isChat.value && !isTabbed.value)
  /** Beside the chat, or over it. */
  const isSplit = computed(() => isShownInChat.value && frame.isWide && !isExpanded.value)
  const isOverlay = computed(() => isShownInChat.value && !isSplit.value)

  /** The document in view, in the chat's workbench or on its own section. */
  const visibleKind = computed(() => {
    if (isShownInChat.value) return documentKind.value
    return DOCUMENT_KINDS.find(kind => SECTION_OF_DOCUMENT[kind] === next.currentPage) ?? null
  })

  function showDocument(kind: DocumentKind) {
    documentKind.value = kind
  }

  function showTabDocument({ kind, resourceId }: WorkspaceTab) {
    if (kind !== 'factor' && kind !== 'strategy') return showDocument('file')
    selectedAssetIds.value[kind] = resourceId ?? ''
    showDocument(kind)
  }

  function showNavigationPane() {
    pane.value = 'navigation'
    closePopups()
  }

  function showDocumentPane() {
    pane.value = 'document'
  }

  function selectWorkbenchTab(tab: WorkspaceTab) {
    next.selectTab(tab.id)
    showTabDocument(tab)
    showDocumentPane()
  }

  /** Selects the current tab, else the last. False when there is none, and the empty file view shows instead. */
  function selectAnyTab(): boolean {
    const tab: WorkspaceTab | undefined = currentTab.value ?? next.workspaceTabs[next.workspaceTabs.length - 1]
    if (tab) {
      selectWorkbenchTab(tab)
      return true
    }
    showDocument('file')
    next.deselectTab()
    return false
  }

  function openWorkbench() {
    if (!isAvailable.value) return
    if (!selectAnyTab()) pane.value = 'navigation'
    next.setWorkbenchOpen(true)
    frame.drawerOpen = false
  }

  function closeWorkbench() {
    next.setWorkbenchOpen(false)
  }

  function toggleWorkbench() {
    if (isShown.value) closeWorkbench()
    else openWorkbench()
  }

  function showFileTree() {
    showDocument('file')
    next.setWorkbenchOpen(true)
    // Last, because opening turns to the current tab's document.
    showNavigationPane()
  }

  function noteLibraryRequest(kind: ResearchAssetKind) {
    libraryRequested.value[kind] = true
    selectedAssetIds.value[kind] = ''
  }

  /** The next user's documents must not be asked for the last one's assets. */
  function reset() {
    closeWorkbench()
    selectedAssetIds.value = linkedAssetIds()
    libraryRequested.value = { factor: false, strategy: false }
  }

  // A closed workbench has a current tab too. Its document, and on the web its code, wait until it is in view.
  watch(visibleKind, kind => kind && mountedSections.add(SECTION_OF_DOCUMENT[kind]), { immediate: true })

  return reactive({
    isExpanded,
    pane,
    documentKind,
    selectedAssetIds,
    libraryRequested,
    sessionId,
    currentTab,
    isChat,
    isAvailable,
    isShown,
    isShownInChat,
    width,
    isTabbed,
    hasSplitNavigator,
    isSplit,
    isOverlay,
    visibleKind,
    showDocument,
    showTabDocument,
    showNavigationPane,
    showDocumentPane,
    showFileTree,
    selectWorkbenchTab,
    selectAnyTab,
    openWorkbench,
    closeWorkbench,
    toggleWorkbench,
    noteLibraryRequest,
    reset,
  })
}
