/** Messages that the user took out of the queue and that wait for room in the composer, kept over a restart. */
import { readStorage, writeStorage } from '@/platform/storage'
import { queuedMessageIn } from '@/services/api/operations/sessionReplies'
import type { QueuedMessage } from '@/services/api/records/sessions'
import { flag, list, number, orElse, shaped, text } from '@/services/api/shape'
import { keptMessagesStorageKey } from '@/stores/userStorage'

/**
 * Messages that read like a queued one, as they stood when it was taken out. The gateway names it anew when it goes out,
 * so only another message with its text tells of that.
 */
export interface Namesakes {
  /** Of the latest turn then. */
  ordinal: number
  /** In that turn. */
  sentIds: string[]
  queuedIds: string[]
}

export interface KeptMessage {
  conversationKey: string
  message: QueuedMessage
  /** False when the call failed: the gateway may or may not have cancelled it. */
  isConfirmed: boolean
  namesakes: Namesakes
}

const MAX_SAVED_MESSAGES = 20

const namesakesIn = shaped({ ordinal: orElse(0, number), sentIds: list(text), queuedIds: list(text) }, 'sentIds')
const savedMessagesIn = list(
  shaped(
    {
      conversationKey: text,
      message: queuedMessageIn,
      isConfirmed: flag,
      namesakes: orElse({ ordinal: 0, sentIds: [], queuedIds: [] }, namesakesIn),
    },
    'message',
  ),
)

export function readKeptMessages(userId: string): KeptMessage[] {
  return (userId && (savedMessagesIn(readStorage(keptMessagesStorageKey(userId))) as KeptMessage[] | undefined)) || []
}

export function saveKeptMessages(userId: string, messages: KeptMessage[]): void {
  if (userId) writeStorage(keptMessagesStorageKey(userId), messages.slice(-MAX_SAVED_MESSAGES))
}
