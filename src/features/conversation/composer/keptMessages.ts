/** Messages that the user took out of the queue and that wait for room in the composer, kept over a restart. */
import { readStorage, writeStorage } from '@/platform/storage'
import { queuedMessageIn } from '@/services/api/operations/sessionReplies'
import type { QueuedMessage } from '@/services/api/records/sessions'
import { flag, list, shaped, text } from '@/services/api/shape'
import { keptMessagesStorageKey } from '@/stores/userStorage'

export interface KeptMessage {
  conversationKey: string
  message: QueuedMessage
  /** False when the call failed: the gateway may or may not have cancelled it. */
  isConfirmed: boolean
}

const MAX_SAVED_MESSAGES = 20

const savedMessagesIn = list(shaped({ conversationKey: text, message: queuedMessageIn, isConfirmed: flag }, 'message'))

export function readKeptMessages(userId: string): KeptMessage[] {
  return (userId && (savedMessagesIn(readStorage(keptMessagesStorageKey(userId))) as KeptMessage[] | undefined)) || []
}

export function saveKeptMessages(userId: string, messages: KeptMessage[]): void {
  if (userId) writeStorage(keptMessagesStorageKey(userId), messages.slice(-MAX_SAVED_MESSAGES))
}
