/*
 * Runs the search behind the suggestion menu and keeps its state in one ref: loading, hits or
 * error. Every new trigger signature clears the old hits, cancels the waiting timer and outdates
 * requests under way, then asks again after 200 ms. A slash searches skills; a mention searches
 * workspace entries and assets side by side and joins the answers. Failures are turned into error
 * texts on the way, so hits and an error can stand together.
 */
import { onBeforeUnmount, shallowRef, watch, type Ref } from 'vue'
import { errorText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import { useRequestGuard } from '@/stores/requestGuard'
import { isRecord, recordsIn, type UnknownRecord } from '@/utils/values'
import type { ReferenceTrigger } from './referenceTrigger'

const SEARCH_DELAY_MS = 200

interface SearchResults {
  hits: UnknownRecord[]
  error: string
  truncated: boolean
  loading: boolean
}

const NoResults: SearchResults = { hits: [], error: '', truncated: false, loading: false }

/** Never rejects: one source that fails must not hide the other's hits. */
async function resultsOf(request: Promise<unknown>, listName: 'entries' | 'items'): Promise<SearchResults> {
  try {
    const reply = await request
    // A reply that arrives but lacks its list is reported like a failure instead of passing for an
    // empty result.
    if (!isRecord(reply) || !Array.isArray(reply[listName])) return { ...NoResults, error: '搜索结果无法读取' }
    return { ...NoResults, hits: recordsIn(reply[listName]), truncated: reply.truncated === true }
  } catch (failure) {
    return { ...NoResults, error: errorText(failure) }
  }
}

async function searchSuggestions({ kind, query }: ReferenceTrigger): Promise<SearchResults> {
  const { workspace } = GatewayApi
  if (kind === 'slash') return resultsOf(workspace.searchSkills(query), 'items')

  const [entries, assets] = await Promise.all([
    resultsOf(workspace.search(query), 'entries'),
    resultsOf(workspace.searchAssets(query), 'items'),
  ])
  // Workspace entries come before assets, and if both sources fail only the first error is shown.
  return { ...entries, hits: [...entries.hits, ...assets.hits], error: entries.error || assets.error }
}

/** The hits for the trigger, asked for once the typing pauses. Without a trigger nothing is on its way. */
export function useSuggestionSearch(trigger: Readonly<Ref<ReferenceTrigger | null>>) {
  const guard = useRequestGuard()
  const results = shallowRef(NoResults)
  let timer: ReturnType<typeof setTimeout> | undefined

  function restart() {
    const wanted = trigger.value
    // Called even when the trigger has gone, so that a request already sent cannot fill the
    // results afterwards. Clearing the timer stops only a search that has not been sent yet.
    const isWanted = guard.begin()
    clearTimeout(timer)
    // Replaced, not changed in place: a shallow ref notices only a new object, and `NoResults` is
    // shared.
    results.value = wanted ? { ...NoResults, loading: true } : NoResults
    if (!wanted) return

    timer = setTimeout(async () => {
      const found = await searchSuggestions(wanted)
      if (isWanted()) results.value = found
    }, SEARCH_DELAY_MS)
  }

  // Watches the signature, not the object, so a trigger rebuilt with the same content does not
  // search again.
  watch(() => trigger.value?.signature, restart, { immediate: true })
  onBeforeUnmount(() => clearTimeout(timer))

  return results
}
