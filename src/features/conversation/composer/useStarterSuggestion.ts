/*
 * Shows one example card and swaps it in a loop of fading out, choosing another, fading in and
 * resting. A single timer drives the loop, each step setting the next. Any change of scope, cards
 * or the two switches stops it and starts it over from the visible phase.
 */
import { onScopeDispose, readonly, ref, shallowRef, watch } from 'vue'
import type { HomepageCard } from '@/services/api/records/settings'

const FADE_MS = 160
/**
 * Added to the two fades it makes the full cycle: 7680 + 160 + 160 = 8000 ms.
 */
const REST_MS = 7680

interface StarterInputs {
  enabled(): boolean
  visible(): boolean
  scope(): string
  cards(): HomepageCard[]
}

function pickAtRandom(cards: HomepageCard[]): HomepageCard | undefined {
  // With no cards the index becomes -1 and the result undefined, which lets `??` in `fadeIn` try
  // its second choice.
  return cards[Math.min(cards.length - 1, Math.floor(Math.random() * cards.length))]
}

/** The example prompt in an empty composer, which gives way to another every eight seconds. */
export function useStarterSuggestion({ enabled, visible, scope, cards }: StarterInputs) {
  const suggestion = shallowRef<HomepageCard>()
  const phase = ref<'visible' | 'exiting' | 'entering'>('visible')
  let timer: ReturnType<typeof setTimeout> | undefined

  const after = (delayMs: number, step: () => void) => void (timer = setTimeout(step, delayMs))
  const otherCards = () => cards().filter(({ id }) => id !== suggestion.value?.id)

  function fadeOut() {
    phase.value = 'exiting'
    after(FADE_MS, fadeIn)
  }

  function fadeIn() {
    const others = otherCards()
    // Prefers a card of another type and takes one of the same type only if there is no other.
    suggestion.value =
      pickAtRandom(others.filter(({ type }) => type !== suggestion.value?.type)) ?? pickAtRandom(others)
    phase.value = 'entering'
    after(FADE_MS, () => {
      phase.value = 'visible'
      after(REST_MS, fadeOut)
    })
  }

  watch(
    [scope, cards, enabled, visible],
    ([scopeNow, cardsNow], [scopeBefore, cardsBefore]) => {
      clearTimeout(timer)
      phase.value = 'visible'
      // The arrays are compared by identity, so a new array drops the shown card even if its
      // content is equal. A mere switch of `enabled` or `visible` keeps it.
      if (scopeNow !== scopeBefore || cardsNow !== cardsBefore) suggestion.value = undefined
      if (!enabled()) return
      suggestion.value ??= pickAtRandom(cardsNow)
      // A lone card stays without a timer. The first wait includes one fade, 160 + 7680 ms, to
      // match the later rhythm.
      if (visible() && otherCards().length > 0) after(FADE_MS + REST_MS, fadeOut)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))

  return { suggestion: readonly(suggestion), phase: readonly(phase) }
}
