import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ResearchListItem } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { createCursorTrail, mergeById } from '@/utils/paging'
import type { NextWorkbenchNavigatorProps } from '../contracts'
import { ALL_MARKETS } from './libraryTexts'

const PAGE_SIZE = 30
const TYPING_PAUSE_MS = 250

/** The pages of one library under a search text and a market. It reads only while the list is shown. */
export function useLibraryList(props: Readonly<NextWorkbenchNavigatorProps>, isShown: Readonly<Ref<boolean>>) {
  const query = ref('')
  const market = ref(ALL_MARKETS)
  const items = shallowRef<ResearchListItem[]>([])
  const nextCursor = ref('')
  /** "searching" lasts from a change of the filters to the first answer for them. */
  const activity = ref<'resting' | 'loading' | 'searching'>('resting')
  const failure = shallowRef<{ text: string; wasMore: boolean } | null>(null)
  const guard = useRequestGuard()
  const advance = createCursorTrail()
  let isUpToDate = false
  const typingPause = useDelay(() => reload(), TYPING_PAUSE_MS)

  const visibleItems = computed(() => items.value.filter(item => !item.deleted_at))
  const isFiltered = computed(() => query.value !== '' || market.value !== ALL_MARKETS)

  async function loadLibraryPage(more: boolean) {
    if (!isShown.value || (more && (activity.value !== 'resting' || !nextCursor.value))) return
    typingPause.cancel()
    const isWanted = guard.begin()
    const cursor = more ? nextCursor.value : ''
    if (activity.value === 'resting') activity.value = 'loading'
    failure.value = null
    try {
      const page = await GatewayApi[props.kind === 'factor' ? 'factors' : 'strategies'].list({
        query: query.value.trim(),
        limit: PAGE_SIZE,
        market: market.value,
        cursor: cursor || undefined,
      })
      if (!isWanted()) return
      items.value = mergeById(more ? [...items.value, ...page.items] : page.items)
      nextCursor.value = advance(cursor, page.next_cursor)
      isUpToDate = true
    } catch (error) {
      if (!isWanted()) return
      failure.value = { text: failureText(error, '读取失败'), wasMore: more }
    }
    activity.value = 'resting'
  }

  const reload = () => loadLibraryPage(false)

  function stop() {
    guard.cancel()
    typingPause.cancel()
    activity.value = 'resting'
  }

  function clear() {
    stop()
    items.value = []
    nextCursor.value = ''
    failure.value = null
    isUpToDate = false
  }

  function filterBy(text: string, marketId: string) {
    if (text === query.value && marketId === market.value) return
    query.value = text
    market.value = marketId
    // Were the old rows kept, a failed search would show them as its result and page on with their cursor.
    clear()
    activity.value = 'searching'
    typingPause.restart()
  }

  /** Takes the text again because the field reports typing late outside the web. */
  function searchNow(text: string) {
    filterBy(text, market.value)
    void reload()
  }

  watch(
    [() => `${props.kind}:${props.scope}`, () => props.active, isShown],
    ([owner], [ownerBefore]) => {
      if (owner !== ownerBefore) clear()
      // The agent may add to the library while the pane is off the screen.
      if (!props.active) isUpToDate = false
      if (!isShown.value) stop()
      else if (!isUpToDate) void reload()
    },
    { immediate: true },
  )
  onScopeDispose(stop)

  return {
    query,
    market,
    visibleItems,
    activity,
    isFiltered,
    hasMore: computed(() => nextCursor.value !== ''),
    error: computed(() => failure.value?.text ?? ''),
    filterBy,
    searchNow,
    reload,
    loadMore: () => loadLibraryPage(true),
    retry: () => loadLibraryPage(failure.value?.wasMore ?? false),
  }
}
