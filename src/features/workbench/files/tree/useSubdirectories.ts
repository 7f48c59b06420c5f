import { shallowRef } from 'vue'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { WorkspaceTreePage } from '@/services/api/records/workspaceFiles'
import type { PanelContext } from '../panel/context'
import { PAGE_SIZE, reloadSizeOf, UNREAD_DIRECTORY, withPage, type DirectoryState } from './listings'

/** The mini-program runs ten requests at a time, and a save must not wait behind the tree. */
const PARALLEL_RELOADS = 4

/** The directories that are open inside the tree. Both tables are replaced, never edited. */
export function useSubdirectories({ actions }: PanelContext) {
  const expanded = shallowRef<ReadonlySet<string>>(new Set())
  const states = shallowRef<ReadonlyMap<string, DirectoryState>>(new Map())
  /** For each directory by itself, so that no load elsewhere leaves one "loading" for good. */
  const newestRequests = new Map<string, symbol>()

  const stateOf = (path: string) => states.value.get(path) ?? UNREAD_DIRECTORY

  function setStates(changes: [string, DirectoryState][]) {
    if (changes.length > 0) states.value = new Map([...states.value, ...changes])
  }

  function beginRequest(path: string): () => boolean {
    const request = Symbol()
    const isSameAccount = actions.captureAccount()
    newestRequests.set(path, request)
    return () => newestRequests.get(path) === request && isSameAccount()
  }

  async function loadPage(path: string, offset: number): Promise<void> {
    if (stateOf(path).loading) return
    const isWanted = beginRequest(path)
    setStates([[path, { ...stateOf(path), loading: true }]])
    try {
      const page = await GatewayApi.workspace.tree(path, offset, PAGE_SIZE)
      if (isWanted()) setStates([[path, withPage(stateOf(path), page, offset)]])
    } catch (failure) {
      if (!isWanted()) return
      setStates([[path, { ...stateOf(path), loading: false }]])
      actions.showFailure(failure)
    }
  }

  async function toggle(path: string): Promise<void> {
    const others = [...expanded.value].filter(other => other !== path)
    const wasExpanded = expanded.value.has(path)
    expanded.value = new Set(wasExpanded ? others : [...others, path])
    if (!wasExpanded && !stateOf(path).loaded) await loadPage(path, 0)
  }

  /** In the background: a failure leaves the held rows, and all replies are drawn in one go. */
  async function reload(paths: readonly string[]): Promise<void> {
    const isSameAccount = actions.captureAccount()
    const waiting = [...paths]
    const replies: { path: string; page: WorkspaceTreePage; isWanted(): boolean }[] = []

    async function work() {
      for (let path = waiting.shift(); path !== undefined && isSameAccount(); path = waiting.shift()) {
        if (!expanded.value.has(path) || stateOf(path).loading) continue
        const isWanted = beginRequest(path)
        const page = await GatewayApi.workspace.tree(path, 0, reloadSizeOf(stateOf(path))).catch(() => null)
        if (page) replies.push({ path, page, isWanted })
      }
    }

    await Promise.all(Array.from({ length: PARALLEL_RELOADS }, work))
    const wanted = replies.filter(({ isWanted }) => isWanted())
    setStates(wanted.map(({ path, page }) => [path, withPage(UNREAD_DIRECTORY, page, 0)]))
  }

  /** A collapsed directory is not reloaded but forgotten, and read when it opens again. */
  function reloadAll(): Promise<void> {
    const kept = [...states.value].filter(([path, state]) => expanded.value.has(path) || state.loading)
    if (kept.length < states.value.size) states.value = new Map(kept)
    return reload([...expanded.value])
  }

  function collapseAll() {
    newestRequests.clear()
    expanded.value = new Set()
    states.value = new Map()
  }

  const loadMore = (path: string) => loadPage(path, stateOf(path).next ?? 0)

  return { expanded, states, toggle, loadMore, reload, reloadAll, collapseAll }
}
