/*
 * Keeps the top level of the tree, either a directory listing or search results, and joins it with
 * the open subdirectories into one flat list of rows. Reads of the top level run through
 * `readTop`, so a newer read or a `clear` makes an older reply void, while subdirectories track
 * their own requests. Automatic loads wait in `isLoadWanted` until the panel is visible and idle.
 * Polling hands revisions to `reloadChanged`, which reads again only what differs.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { PathRevision, WorkspaceEntry } from '@/services/api/records/workspaceFiles'
import { useRequestGuard, type IsWanted } from '@/stores/requestGuard'
import type { PanelContext } from '../panel/context'
import { fileFailureText } from '../panel/usePanelActions'
import { UNREAD_DIRECTORY, withPage } from './listings'
import { flattenTree } from './treeRows'
import { useSubdirectories } from './useSubdirectories'

const WATCHED_DIRECTORY_LIMIT = 128

export type FileTree = ReturnType<typeof useFileTree>

/** The working directory, or the results of a search, with the directories that are open in it. */
export function useFileTree(context: PanelContext) {
  const { next, view, actions } = context
  const subdirectories = useSubdirectories(context)
  const directory = ref(next.workspaceDirectory)
  const top = shallowRef(UNREAD_DIRECTORY)
  const hasFailed = ref(false)
  // The text of the failure this tree last reported, so that clearing it leaves a message from
  // elsewhere in the banner.
  let toldFailure = ''
  const searchText = ref('')
  const isLoadWanted = ref(false)
  const guard = useRequestGuard(() => next.generation)

  const isSearching = computed(() => searchText.value.trim() !== '')
  const rows = computed(() =>
    flattenTree(top.value.entries, subdirectories.expanded.value, subdirectories.states.value),
  )

  function findEntry(path: string | undefined): WorkspaceEntry | undefined {
    // Looks only at rows now in the list, so an entry inside a collapsed directory is not found.
    const row = rows.value.find(candidate => candidate.kind === 'entry' && candidate.entry.path === path)
    return row?.kind === 'entry' ? row.entry : undefined
  }

  /** A tree that could not be read also said so in the banner, which must not outlast the failure. */
  function forgetFailure() {
    if (actions.error === toldFailure) actions.error = ''
    hasFailed.value = false
    toldFailure = ''
  }

  /** Rejects only while the read is still wanted. A silent one leaves the last failure on screen until it succeeds. */
  async function readTop(read: (isWanted: IsWanted) => Promise<void>, isSilent = false): Promise<void> {
    const isWanted = guard.begin()
    if (!isSilent) forgetFailure()
    try {
      await read(isWanted)
      if (isWanted()) forgetFailure()
    } catch (failure) {
      // A newer read has taken over, so this failure is neither recorded nor passed on.
      if (!isWanted()) return
      hasFailed.value = true
      if (!isSilent) toldFailure = fileFailureText(failure)
      throw failure
    }
  }

  function loadDirectory(offset = 0, { isSilent = false } = {}): Promise<void> {
    return readTop(async isWanted => {
      const page = await GatewayApi.workspace.tree(directory.value, offset)
      if (!isWanted()) return
      top.value = withPage(top.value, page, offset)
      if (page.warnings.length > 0) actions.notice = page.warnings.join('\n')
    }, isSilent)
  }

  function loadSearch(): Promise<void> {
    const text = searchText.value
    return readTop(async isWanted => {
      const { entries, truncated } = await GatewayApi.workspace.search(text)
      // Typing changes the text without starting a read, so the guard alone would let results for
      // `need` appear under `needle`.
      if (!isWanted() || text !== searchText.value) return
      // Results have no next page and no revision, so no "more" is offered for them.
      top.value = { ...UNREAD_DIRECTORY, entries, loaded: true }
      if (truncated) actions.notice = '搜索结果较多，请缩小关键词后继续。'
    })
  }

  const loadTop = () => (isSearching.value ? loadSearch() : loadDirectory())

  async function reload(): Promise<void> {
    // If the top level fails, this rejects and the subdirectories are left as they are.
    await loadTop()
    await subdirectories.reloadAll()
  }

  function clear() {
    guard.cancel()
    directory.value = next.workspaceDirectory
    top.value = UNREAD_DIRECTORY
    forgetFailure()
    searchText.value = ''
    subdirectories.collapseAll()
  }

  async function openDirectory(path: string): Promise<void> {
    // The store goes first, as `clear` copies the directory from it. The watcher on the store then
    // finds both equal and does not load a second time.
    next.setWorkspaceDirectory(path)
    clear()
    // While hidden nothing is read; the top level stays unloaded, which makes the visibility
    // watcher ask for it later.
    if (view.isNavigationVisible) await loadDirectory().catch(actions.showFailure)
  }

  function watchedDirectories(): string[] {
    // The working directory leads, so the cut never drops it: with 200 others open, it and the
    // first 127 are watched.
    return [...new Set([directory.value, ...subdirectories.expanded.value])].slice(0, WATCHED_DIRECTORY_LIMIT)
  }

  async function reloadChanged(revisions: readonly PathRevision[]): Promise<void> {
    const heldOf = (path: string) => (path === directory.value ? top.value : subdirectories.states.value.get(path))
    // A directory not yet loaded counts as changed, which is how the poll repeats a failed first
    // read. Paths that are no longer directories are passed over.
    const changed = revisions
      .filter(({ status }) => status === 'directory')
      .filter(({ path, revision }) => !heldOf(path)?.loaded || heldOf(path)?.revision !== revision)
      .map(({ path }) => path)
    // During a search the top level holds results, which a directory listing would overwrite.
    if (isSearching.value || changed.length === 0) return
    const isTopChanged = changed.includes(directory.value)
    await Promise.all([isTopChanged && loadDirectory(0, { isSilent: true }), subdirectories.reload(changed)])
  }

  actions.onAccountChange(clear)
  watch(
    [() => view.isNavigationVisible, () => next.generation],
    ([isVisible]) => (isLoadWanted.value = isVisible && !top.value.loaded),
    { immediate: true },
  )
  watch(
    () => next.workspaceDirectory,
    path => {
      if (path !== directory.value) void openDirectory(path)
    },
  )
  watch(
    () => isLoadWanted.value && !actions.isBusy,
    isDue => {
      if (!isDue) return
      // Lowered before the load starts, so one request leads to one load; a failure does not raise
      // it again.
      isLoadWanted.value = false
      void actions.occupy(loadTop)
    },
    { immediate: true },
  )

  return reactive({
    directory,
    searchText,
    isSearching,
    rows,
    hasFailed,
    isLoaded: computed(() => top.value.loaded),
    hasMore: computed(() => top.value.next !== null),
    findEntry,
    isExpanded: (path: string) => subdirectories.expanded.value.has(path),
    toggleDirectory: subdirectories.toggle,
    loadMoreOf: subdirectories.loadMore,
    // Without a next page this falls back to offset 0, which replaces the listing instead of
    // extending it.
    loadMore: () => actions.runBusy(() => loadDirectory(top.value.next ?? 0)),
    search: () => actions.runBusy(loadTop),
    refresh: () => actions.runBusy(reload),
    reload,
    openDirectory,
    watchedDirectories,
    reloadChanged,
  })
}
