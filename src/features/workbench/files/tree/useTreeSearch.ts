/*
 * Decides when the search text reaches the tree: after a typing pause, or at once on confirmation.
 * A search that falls due while the panel is busy is remembered, and starts a new pause once the
 * panel is free. Each new request first cancels the pending one, so at most one is waiting.
 */
import { reactive, ref, watch } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import type { PanelContext } from '../panel/context'
import type { FileTree } from './useFileTree'

const TYPING_PAUSE_MS = 250

/** When the text in the search row is looked up. */
export function useTreeSearch({ view, actions, tree }: PanelContext & { tree: FileTree }) {
  const isOpen = ref(false)
  let isWaitingForPanel = false
  const typingPause = useDelay(searchNow, TYPING_PAUSE_MS)

  function cancel() {
    typingPause.cancel()
    isWaitingForPanel = false
  }

  function searchNow() {
    cancel()
    if (actions.isBusy) isWaitingForPanel = true
    else void tree.search()
  }

  function searchSoon() {
    cancel()
    typingPause.restart()
  }

  function type(text: string) {
    tree.searchText = text
    if (view.form.searchesOn === 'typing') searchSoon()
  }

  // Empty text is valid here: the tree then loads the working directory instead of searching.
  function confirm(text = tree.searchText) {
    tree.searchText = text
    searchNow()
  }

  function close() {
    cancel()
    isOpen.value = false
    actions.clearBanners()
    // The text may have been deleted a moment ago, with its results still on screen.
    if (tree.searchText) void tree.openDirectory(tree.directory)
    else confirm()
  }

  watch(
    () => actions.isBusy,
    isBusy => !isBusy && isWaitingForPanel && searchSoon(),
  )
  actions.onAccountChange(() => {
    cancel()
    isOpen.value = false
  })

  return reactive({ isOpen, type, confirm, close })
}
