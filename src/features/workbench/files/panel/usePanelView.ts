/*
 * Derives from props, store, viewport and page visibility which panes show and which form the
 * panel takes. Other modules read the flags from one reactive object; the revision poll, for
 * example, runs only while isPageVisible and isActive hold.
 */
import { computed, reactive, ref, watch } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { useViewport } from '@/components/layout/useViewport'
import type { NextStore } from '@/stores/next'
import type { NextFilesProps } from '../../contracts'
import { PanelForms } from './panelForms'

export type PanelView = ReturnType<typeof usePanelView>

/** Which parts of the panel the user can see. What cannot be seen neither loads nor polls. */
export function usePanelView(props: NextFilesProps, next: NextStore) {
  const { isWide } = useViewport()
  const isPageVisible = usePageVisible()
  /** A narrow stand-alone panel shows the file instead of the tree. */
  const isEditing = ref(false)

  const currentTab = computed(() => (next.activeTab?.kind === 'file' ? next.activeTab : null))
  const phonePane = computed(() => (props.hosted ? props.phonePane : undefined))
  // Only an explicit false switches the panel off; an undefined panelActive leaves it active,
  // provided the store has a user id.
  const isActive = computed(() => props.panelActive !== false && Boolean(next.userId))
  const hasNavigation = computed(
    () => !props.researchOnly && !(props.hosted && props.navigatorCollapsed) && phonePane.value !== 'document',
  )

  // Runs at once for a tab that is already open. Going from one file tab to another sets isEditing
  // again, even if it was turned off.
  watch(currentTab, tab => (isEditing.value = tab !== null), { immediate: true })

  return reactive({
    isPageVisible,
    isEditing,
    currentTab,
    phonePane,
    isActive,
    hasNavigation,
    isHosted: computed(() => Boolean(props.hosted)),
    form: computed(() => PanelForms[props.hosted ? 'hosted' : 'standAlone']),
    isSingleColumn: computed(() => (props.hosted ? phonePane.value !== undefined : !isWide.value)),
    isNavigationVisible: computed(() => isActive.value && hasNavigation.value),
    isDocumentVisible: computed(() => isActive.value && !props.documentActive && phonePane.value !== 'navigation'),
  })
}
