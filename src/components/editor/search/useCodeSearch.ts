/*
 * Holds the state of the search bar and derives matches, position and counter from it and the
 * text. Steps and replacements go out through the callbacks, and the new text is expected back in
 * `text`.
 */
import { computed, nextTick, reactive, ref, watch, type Ref } from 'vue'
import { findMatches, replaceMatches, type SearchMatch, type SearchOptions } from './matches'

interface Needs {
  text: Readonly<Ref<string>>
  /** Takes a whole new text as one step of the history. */
  replaceText(text: string): void
  showMatch(match: SearchMatch | null): void
}

export type CodeSearch = ReturnType<typeof useCodeSearch>

export function useCodeSearch({ text, replaceText, showMatch }: Needs) {
  const isOpen = ref(false)
  const query = ref('')
  const replacement = ref('')
  const options = reactive<SearchOptions>({ isCaseSensitive: false, isWholeWord: false, isPattern: false })
  const wantedIndex = ref(0)

  // A closed search costs typing nothing.
  const result = computed(() => findMatches(isOpen.value ? text.value : '', query.value, options))
  const count = computed(() => result.value.matches.length)
  // The wanted index may outlast its matches: 4 of 3 matches wraps to 1.
  const index = computed(() => (count.value > 0 ? wantedIndex.value % count.value : 0))
  const counter = computed(() => (count.value > 0 ? `${index.value + 1}/${count.value}` : '0/0'))
  const error = computed(() => result.value.error)

  function step(by: -1 | 0 | 1): void {
    if (count.value === 0) return showMatch(null)
    // Adding the count keeps a step back from the first match from going negative: (0 - 1 + 3) % 3
    // is 2, the last.
    wantedIndex.value = (index.value + by + count.value) % count.value
    showMatch(result.value.matches[index.value])
  }

  async function replace(which: 'current' | 'all'): Promise<void> {
    const { matches } = result.value
    if (matches.length === 0) return
    // Fixes the wrapped index before the count changes, or the old one would wrap to another
    // match.
    wantedIndex.value = index.value
    replaceText(replaceMatches(text.value, which === 'all' ? matches : [matches[index.value]], replacement.value))
    // Gives the new text time to come back before the next match is shown.
    await nextTick()
    step(0)
  }

  watch([query, options], async () => {
    wantedIndex.value = 0
    await nextTick()
    step(0)
  })

  return { isOpen, query, replacement, options, count, counter, error, step, replace }
}
