import { computed, shallowRef, watch, type Ref } from 'vue'
import type { NextChatHandle, PromptDetailsRequest } from '@/features/conversation/contracts'
import type { NextStore } from '@/stores/next'

/** The example card whose details are on offer. An offer holds only for the empty conversation that it was made on. */
export function usePromptDetails(next: NextStore, chat: Readonly<Ref<NextChatHandle | null>>) {
  const offer = shallowRef<PromptDetailsRequest | null>(null)

  const isLandingEmpty = computed(
    () =>
      next.currentPage === 'chat' &&
      !next.session &&
      next.draft.trim() === '' &&
      next.workspaceReferences.length === 0 &&
      next.assetReferences.length === 0,
  )
  const draftKey = computed(() => `${next.userId}:draft:${next.sessionGeneration}`)
  const canAdopt = computed(() => offer.value !== null && chat.value?.canAdoptPromptDetails(offer.value) === true)

  function makeOffer(request: PromptDetailsRequest) {
    if (request.draftKey === draftKey.value && isLandingEmpty.value) offer.value = request
  }

  function dropOffer() {
    offer.value = null
  }

  async function adoptOffer(): Promise<void> {
    const request = offer.value
    dropOffer()
    if (request) await chat.value?.adoptPromptDetails(request)
  }

  // At once, so that an offer that exists is always a valid one.
  watch([isLandingEmpty, draftKey, () => next.generation], dropOffer, { flush: 'sync' })

  return { offer, canAdopt, makeOffer, dropOffer, adoptOffer }
}
