/*
 * Derives the rows, the highlight and the place of the open list from the one shared request, and
 * turns keys into a move, a choice or a close. The search narrows `options`, whose count sets the
 * wanted height and with it `placement`. `moveTo` sets the highlight and asks for a scroll in one
 * go. A new request id resets everything, while a change that keeps the id leaves search and
 * highlight as they are.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { placeAnchoredPopup } from '../placement'
import { chooseSelectOption, closeSelectPopup, selectPopupState as request } from '../popupSlots'
import { filterOptions, movedHighlight, wantedMenuHeight, type RowReveal } from './selectList'

/** The search, the highlight and the place of whichever list is open. */
export function useSelectMenu() {
  const search = ref('')
  const isComposing = ref(false)
  const highlighted = ref(0)
  /** Follows the highlight except under the pointer, where scrolling would pull the rows away from it. */
  const reveal = shallowRef<RowReveal>({ index: 0, align: 'nearest' })

  const options = computed(() => filterOptions(request.value?.options ?? [], search.value))
  const placement = computed(() => {
    if (!request.value) return null
    const { anchor, viewport, searchable } = request.value
    return placeAnchoredPopup(anchor, viewport, wantedMenuHeight(options.value.length, searchable))
  })

  function moveTo(index: number, align: RowReveal['align'] = 'nearest') {
    highlighted.value = index
    reveal.value = { index, align }
  }

  function startAfresh() {
    search.value = ''
    isComposing.value = false
    // The search must be empty by now, or the current value could be filtered out. A value without
    // an option gives -1, which becomes row 0.
    const current = options.value.findIndex(option => option.value === request.value?.value)
    moveTo(Math.max(0, current), 'centre')
  }

  function setSearch(text: string) {
    search.value = text
    moveTo(movedHighlight(options.value, highlighted.value, 'Home'))
  }

  function chooseAt(index: number) {
    const option = options.value[index]
    if (request.value && option) chooseSelectOption(request.value.id, option.value)
  }

  /** Answers whether the list used the key. */
  function useKey(key: string): boolean {
    if (!request.value || isComposing.value) return false
    if (key === 'Escape' || key === 'Tab') closeSelectPopup()
    else if (key === 'Enter' || (key === ' ' && !request.value.searchable)) chooseAt(highlighted.value)
    else if (key === 'ArrowDown' || key === 'ArrowUp' || key === 'Home' || key === 'End') {
      moveTo(movedHighlight(options.value, highlighted.value, key))
    } else return false
    return true
  }

  // Sync, so nothing can read the new request together with the old search. Immediate covers a
  // list that was open before this ran.
  watch(() => request.value?.id, startAfresh, { flush: 'sync', immediate: true })

  return { search, isComposing, highlighted, reveal, options, placement, setSearch, chooseAt, useKey }
}
