/*
 * Loads a paged list of assets and keeps it in step with the market, the search text, the
 * conversation scope and the screen. Changes of market or text empty the list first and then load,
 * at once or after a typing delay, while a refresh leaves the old items up until the new ones are
 * complete. All loads share one guard, so a newer one makes the replies of an older one void.
 * Counts belong to the search text and are requested only when they are missing or stale.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { failureText } from '@/services/api/errorText'
import type { ResearchListItem } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { ResearchKinds } from '../../kinds'
import type { Context } from '../core/context'
import type { Actions } from '../core/useActions'
import type { DocumentOpening } from '../document/useOpening'

const SEARCH_DELAY_MS = 300

interface Needs extends Context {
  actions: Actions
  opening: DocumentOpening
}

/** The user's factors or strategies, page by page, by market and search text. */
export function useLibrary({ kind, api, confirm, isShown, sessionScopeKey, actions, opening }: Needs) {
  const { noun } = ResearchKinds[kind]
  const search = ref('')
  const market = ref('all')
  const items = shallowRef<ResearchListItem[]>([])
  const cursor = ref<string | null>(null)
  /** Of the search text, whatever the market. Null until they are known. */
  const counts = shallowRef<Record<string, number> | null>(null)
  /** Also while a search waits for the end of typing: an empty list would say that nothing matches. */
  const isLoading = ref(true)
  const errorText = ref('')
  let loadedPages = 0
  let areCountsStale = false
  let isComposing = false

  const query = computed(() => search.value.trim())
  const isOnScreen = computed(() => isShown() && opening.screen === 'library')
  const guard = useRequestGuard(sessionScopeKey, () => isOnScreen.value)
  // Deletes use this guard, which is not bound to the conversation scope.
  const userGuard = useRequestGuard()
  const searchDelay = useDelay(load, SEARCH_DELAY_MS)

  /** A reload reads as many pages as were shown. */
  async function load(more = false) {
    // Off screen nothing is loaded; the watcher on isOnScreen catches up later.
    if (!isOnScreen.value || (more && (isLoading.value || !cursor.value))) return
    searchDelay.cancel()
    const isWanted = guard.begin()
    // With two pages shown, a reload reads two and loading more aims at three, starting from the
    // second page's cursor.
    const pagesWanted = more ? loadedPages + 1 : Math.max(1, loadedPages)
    // Keyed by id, because an item can turn up on two pages when the list shifts between requests.
    // The first place wins.
    const list = new Map((more ? items.value : []).map(item => [item.id, item]))
    const usedCursors = new Set<string | null>()
    let pages = more ? loadedPages : 0
    let from = more ? cursor.value : null
    let includeCounts = !counts.value || (areCountsStale && !more)

    isLoading.value = true
    errorText.value = ''
    try {
      do {
        usedCursors.add(from)
        const page = await api.list({ market: market.value, query: query.value, cursor: from, includeCounts })
        // Leaves isLoading alone: it now belongs to whatever replaced this load.
        if (!isWanted()) return
        for (const item of page.items) if (!list.has(item.id)) list.set(item.id, item)
        if (includeCounts) takeCounts(page.counts)
        includeCounts = false
        from = page.next_cursor
        // A repeated cursor would bring the same page again. The list is assigned only after the
        // loop, so the shown items survive the error.
        if (from && usedCursors.has(from)) throw new Error('资源列表分页未前进，请刷新后重试')
      } while (++pages < pagesWanted && from)
      items.value = [...list.values()]
      cursor.value = from
      loadedPages = pages
    } catch (error) {
      if (!isWanted()) return
      errorText.value = failureText(error, `${noun}库加载失败，请重试`)
    }
    isLoading.value = false
  }

  function takeCounts(replied: Record<string, number> | undefined) {
    // A reply without counts keeps the old ones. The empty object stands for "asked, none given"
    // and stops later loads from asking again.
    counts.value = replied ?? counts.value ?? {}
    areCountsStale = false
  }

  function reload() {
    // Stays set until counts arrive, so a reload that was skipped off screen is made up for by the
    // next one.
    areCountsStale = true
    return load()
  }

  function emptyList() {
    guard.cancel()
    items.value = []
    cursor.value = null
    // The next load then starts over with a single page.
    loadedPages = 0
    isLoading.value = true
  }

  function refresh() {
    actions.clearMessages()
    return reload()
  }

  function setMarket(id: string) {
    if (id === market.value) return
    market.value = id
    actions.clearMessages()
    // The counts stay, since they cover all markets.
    emptyList()
    void load()
  }

  function setSearch(text: string) {
    const queryBefore = query.value
    search.value = text
    // Compares the trimmed texts: a space typed at the end does not empty the list.
    if (query.value === queryBefore) return
    counts.value = null
    actions.clearMessages()
    emptyList()
    if (!isComposing) searchDelay.restart()
  }

  /** Do not search for the unfinished text of an input method (IME). */
  function setComposing(composing: boolean) {
    isComposing = composing
    // Also stops a search still pending from the typing before. The end of composing has to start
    // the delay itself, as setSearch did not.
    if (composing) searchDelay.cancel()
    else searchDelay.restart()
  }

  function confirmSearch() {
    // The load cancels a pending delay, so the search is not sent twice.
    if (!isComposing) void load()
  }

  async function deleteAsset(item: ResearchListItem) {
    if (item.factor_kind === 'ml') return
    // Not the conversation's scope: that of a message just sent changes when its reply comes.
    const isSameUser = userGuard.capture()
    const isConfirmed = await confirm({ title: `删除${noun}`, content: `确认删除“${item.title}”？`, danger: true })
    // The answer may come after a change of user.
    if (!isConfirmed || !isSameUser()) return
    await actions.runAction(() => api.remove(item.id))
    // Also after a failure: it may have been the reply alone that was lost.
    if (isSameUser()) await reload()
  }

  watch(sessionScopeKey, () => {
    counts.value = null
    emptyList()
    void load()
  })
  // Runs when the screen is left as well, where it just marks the counts stale. Passing load
  // directly would hand it the new value true as `more`.
  watch(isOnScreen, reload, { immediate: true })

  return reactive({
    search,
    market,
    items,
    counts,
    hasMore: computed(() => cursor.value !== null),
    isLoading,
    errorText,
    loadMore: () => load(true),
    refresh,
    setMarket,
    setSearch,
    setComposing,
    confirmSearch,
    deleteAsset,
  })
}
