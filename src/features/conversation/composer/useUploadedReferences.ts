import { computed, ref, shallowReactive, watch } from 'vue'
import type { FinishedUpload } from '@/services/api/records/uploads'
import { REFERENCE_LIMIT } from '@/stores/next/limits'
import type { ChatFrame } from '../chat/useChatFrame'
import { formatReferenceLink } from '../model/referenceLinks'
import type { UploadReady } from '../uploads/useComposerUploads'
import { TOO_MANY_REFERENCES } from './draftReferences'
import type { Draft } from './useDraft'

/** A finished upload joins the message of the conversation in which it was picked, and waits if that is not shown. */
export function useUploadedReferences({ next, chatScopeKey, showError }: ChatFrame, draft: Draft) {
  const uploadsBusy = ref(false)
  const parkedByScope = shallowReactive(new Map<string, FinishedUpload[]>())
  const parked = computed(() => parkedByScope.get(chatScopeKey.value) ?? [])

  function addUploadedReferences(receipts: FinishedUpload[]): void {
    for (const receipt of receipts) {
      const reference = { ...receipt.reference, name: receipt.name }
      const isHeld = next.workspaceReferences.some(({ path }) => path === reference.path)
      if (isHeld || !formatReferenceLink(reference)) continue
      if (draft.referenceCount.value >= REFERENCE_LIMIT) return showError(TOO_MANY_REFERENCES)
      next.addReferences({ workspace: [reference] })
    }
  }

  function takeUpload({ receipt, sourceScope, generation }: UploadReady): void {
    if (generation !== next.generation) return
    if (!next.loading && sourceScope === chatScopeKey.value) addUploadedReferences([receipt])
    else parkedByScope.set(sourceScope, [...(parkedByScope.get(sourceScope) ?? []), receipt])
  }

  function addParked(): void {
    addUploadedReferences(parked.value)
    parkedByScope.delete(chatScopeKey.value)
  }

  watch(
    () => next.generation,
    () => parkedByScope.clear(),
  )

  return { uploadsBusy, parkedCount: computed(() => parked.value.length), takeUpload, addParked }
}
