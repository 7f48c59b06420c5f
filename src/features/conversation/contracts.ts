/** What the main page and the conversation view know of each other. */
import type { HomepageCard } from '@/services/api/records/settings'

export interface PromptDetailsRequest {
  card: HomepageCard
  /** "<user id>:draft:<session generation>": the new conversation on which the card was chosen. */
  draftKey: string
}

export interface NextChatHandle {
  canAdoptPromptDetails(request: PromptDetailsRequest): boolean
  /** Sends the card's prompt like a typed message. False when that is not possible now. */
  adoptPromptDetails(request: PromptDetailsRequest): Promise<boolean>
}
