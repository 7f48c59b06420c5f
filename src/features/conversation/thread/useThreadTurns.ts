import { computed, shallowReactive, watch } from 'vue'
import type { NextStore } from '@/stores/next'
import type { TurnView } from '../turns/views/turnView'
import { useConversationTurns } from '../turns/views/useConversationTurns'

export interface TurnPlace {
  id: string
  ordinal: number
}

/**
 * The turns in two parts, so that a streaming event draws its own row again and never the list:
 * the outline changes only when turns come or go, and `turnOf` depends on the one turn that it is asked for.
 */
export function useThreadTurns(next: NextStore) {
  const turns = useConversationTurns({
    turns: () => next.shownTurns,
    inputs: () => next.snapshot?.user_inputs?.requests ?? [],
  })
  const views = shallowReactive(new Map<string, TurnView>())
  let shown: TurnView[] = []

  const outline = computed<TurnPlace[]>(before => {
    const now = turns.value
    const isSame =
      before?.length === now.length &&
      now.every(({ id, ordinal }, index) => id === before[index].id && ordinal === before[index].ordinal)
    return isSame ? before : now.map(({ id, ordinal }) => ({ id, ordinal }))
  })

  watch(
    turns,
    now => {
      now.forEach((view, index) => view !== shown[index] && views.set(view.id, view))
      shown = now
    },
    { immediate: true },
  )
  watch(outline, places => {
    const ids = new Set(places.map(place => place.id))
    for (const id of [...views.keys()]) if (!ids.has(id)) views.delete(id)
  })

  return { turns, outline, turnOf: (id: string) => views.get(id) }
}
