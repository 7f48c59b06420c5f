/** What the main page and the conversation view know of each other. */
import type { HomepageCard } from '@/services/api/records/settings'

export interface PromptDetailsRequest {
  card: HomepageCard
  /** "<user id>:draft:<session generation>": the new conversation on which the card was chosen. */
  draftKey: string
}

export interface NextChatProps {
  /** Something lies over the chat, or another section is shown. */
  covered?: boolean
  /** Counts until the chat has measured itself. */
  availableWidth?: number
}

export interface NextChatEvents {
  (event: 'prompt-details', request: PromptDetailsRequest): void
}

export interface NextChatHandle {
  canAdoptPromptDetails(request: PromptDetailsRequest): boolean
  /** Sends the card's prompt like a typed message. False when that is not possible now. */
  adoptPromptDetails(request: PromptDetailsRequest): Promise<boolean>
}

export interface NextPromptDetailsProps {
  card: HomepageCard
  /** The example cannot be adopted now. */
  disabled?: boolean
}

export interface NextPromptDetailsEvents {
  (event: 'close'): void
  (event: 'adopt'): void
}
