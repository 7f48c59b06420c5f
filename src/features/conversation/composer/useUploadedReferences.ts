import { computed, ref, shallowReactive, watch } from 'vue'
import type { FinishedUpload } from '@/services/api/records/uploads'
import { REFERENCE_LIMIT } from '@/stores/next/limits'
import { NEW_CONVERSATION } from '@/stores/next/types'
import type { ChatFrame } from '../chat/useChatFrame'
import { formatReferenceLink } from '../model/referenceLinks'
import type { UploadReady } from '../uploads/useComposerUploads'
import { TOO_MANY_REFERENCES } from './draftReferences'
import type { Draft } from './useDraft'

/** A finished upload joins the message of the conversation in which it was picked, and waits if that is not shown. */
export function useUploadedReferences({ next, showError }: ChatFrame, draft: Draft) {
  const uploadsBusy = ref(false)
  const parkedByConversation = shallowReactive(new Map<string, FinishedUpload[]>())
  const parkedFor = (conversationKey: string) => parkedByConversation.get(conversationKey) ?? []
  const parked = computed(() => parkedFor(next.conversationKey))

  function addUploadedReferences(receipts: FinishedUpload[]): void {
    for (const receipt of receipts) {
      const reference = { ...receipt.reference, name: receipt.name }
      const isHeld = next.workspaceReferences.some(({ path }) => path === reference.path)
      if (isHeld || !formatReferenceLink(reference)) continue
      if (draft.referenceCount.value >= REFERENCE_LIMIT) return showError(TOO_MANY_REFERENCES)
      next.addReferences({ workspace: [reference] })
    }
  }

  function park(conversationKey: string, receipts: FinishedUpload[]): void {
    parkedByConversation.set(conversationKey, [...parkedFor(conversationKey), ...receipts])
  }

  function takeUpload({ receipt, conversationKey, generation }: UploadReady): void {
    if (generation !== next.generation) return
    if (!next.loading && conversationKey === next.conversationKey) addUploadedReferences([receipt])
    else park(conversationKey, [receipt])
  }

  function addParked(): void {
    addUploadedReferences(parked.value)
    parkedByConversation.delete(next.conversationKey)
  }

  watch(
    () => next.generation,
    () => parkedByConversation.clear(),
  )
  watch(
    () => next.startedSessionId,
    sessionId => {
      if (!sessionId) return
      park(sessionId, parkedFor(NEW_CONVERSATION))
      parkedByConversation.delete(NEW_CONVERSATION)
    },
  )

  return { uploadsBusy, parkedCount: computed(() => parked.value.length), takeUpload, addParked }
}
