import { computed } from 'vue'
import type { HomepageCard } from '@/services/api/records/settings'
import type { PromptDetailsRequest } from '../contracts'
import type { ChatFrame } from './useChatFrame'

/** What a press on one of the landing's cards does. */
export function useExampleCards(frame: ChatFrame, sendText: (text: string) => Promise<void> | undefined) {
  const { next } = frame

  const draftKey = computed(() => `${next.userId}:draft:${next.sessionGeneration}`)
  const areCardsDisabled = computed(() => frame.actionBusy.value || next.busy || !frame.currentModel.value)
  const isBlankLanding = computed(() => next.currentPage === 'chat' && !next.session && !frame.hasContent.value)

  async function activate(card: HomepageCard): Promise<void> {
    if (isBlankLanding.value && !areCardsDisabled.value) await sendText(card.prompt)
  }

  function detailsRequestFor(card: HomepageCard): PromptDetailsRequest | undefined {
    return isBlankLanding.value && !frame.covered.value ? { card, draftKey: draftKey.value } : undefined
  }

  /** The card as it is offered now, which may differ from the one whose details were opened. */
  function adoptableCard(request: PromptDetailsRequest): HomepageCard | undefined {
    const isReady = isBlankLanding.value && !areCardsDisabled.value && !next.loading
    if (!isReady || request.draftKey !== draftKey.value) return undefined
    return next.homepageCards.find(({ id }) => id === request.card.id)
  }

  async function adoptPromptDetails(request: PromptDetailsRequest): Promise<boolean> {
    const card = adoptableCard(request)
    if (card) await activate(card)
    return card !== undefined
  }

  return {
    draftKey,
    areCardsDisabled,
    activate,
    detailsRequestFor,
    canAdoptPromptDetails: (request: PromptDetailsRequest) => adoptableCard(request) !== undefined,
    adoptPromptDetails,
  }
}
