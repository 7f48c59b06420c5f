/*
 * Routes finished uploads either into the open conversation's references or into a parked list.
 * The parked list lives in memory and in the user's storage, and both are changed by the same
 * function. Parked entries wait under their conversation key until `addParked` is called there.
 * Entries for a conversation that had no id yet are moved to the session's id once it starts.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import type { FinishedUpload } from '@/services/api/records/uploads'
import { REFERENCE_LIMIT } from '@/stores/next/limits'
import { NEW_CONVERSATION } from '@/stores/next/types'
import type { ChatFrame } from '../chat/useChatFrame'
import { formatReferenceLink } from '../model/referenceLinks'
import type { UploadReady } from '../uploads/useComposerUploads'
import { TOO_MANY_REFERENCES } from './draftReferences'
import { readParkedUploads, saveParkedUploads, type ParkedUpload } from './parkedUploads'
import type { Draft } from './useDraft'

/** A finished upload joins the message of the conversation in which it was picked, and waits if that is not shown. */
export function useUploadedReferences({ next, showError }: ChatFrame, draft: Draft) {
  const uploadsBusy = ref(false)
  const parked = shallowRef<ParkedUpload[]>([])
  const isHere = ({ conversationKey }: ParkedUpload) => conversationKey === next.conversationKey
  const parkedHere = computed(() => parked.value.filter(isHere))

  function addUploadedReferences(receipts: FinishedUpload[]): void {
    for (const receipt of receipts) {
      // The receipt's name is spread in last and replaces any name in the reference.
      const reference = { ...receipt.reference, name: receipt.name }
      // The check for a held path comes before the limit, so a repeated upload is skipped silently
      // even when the message is full.
      const isHeld = next.workspaceReferences.some(({ path }) => path === reference.path)
      if (isHeld || !formatReferenceLink(reference)) continue
      if (draft.referenceCount.value >= REFERENCE_LIMIT) {
        showError(TOO_MANY_REFERENCES)
        // Ends the loop so that the error shows once: with one place left and three new receipts,
        // the first joins and the second reports.
        break
      }
      next.addReferences({ workspace: [reference] })
    }
    // At once: what has kept them over a restart until now is about to go.
    next.persistWorkspace()
  }

  /** The storage is read again, as another browser tab may park uploads too. */
  function changeParked(change: (uploads: ParkedUpload[]) => ParkedUpload[]): void {
    parked.value = change(parked.value)
    saveParkedUploads(next.userId, change(readParkedUploads(next.userId)))
  }

  function takeUpload({ receipt, conversationKey, generation }: UploadReady): void {
    // An upload from another generation is neither added nor parked.
    if (generation !== next.generation) return
    // While the conversation loads, even its own upload is parked.
    if (!next.loading && conversationKey === next.conversationKey) addUploadedReferences([receipt])
    else changeParked(uploads => [...uploads, { conversationKey, receipt }])
  }

  function addParked(): void {
    // Adding saves the references before the parked entries are removed. If the app closes in
    // between, the entry is still parked, and the path check keeps it from being added twice.
    addUploadedReferences(parkedHere.value.map(({ receipt }) => receipt))
    changeParked(uploads => uploads.filter(upload => !isHere(upload)))
  }

  watch([() => next.userId, () => next.generation], () => (parked.value = readParkedUploads(next.userId)), {
    immediate: true,
  })
  watch(
    () => next.startedSessionId,
    sessionId => {
      // The id may also be cleared, and then there is no session to move the entries to.
      if (!sessionId) return
      changeParked(uploads =>
        uploads.map(upload =>
          upload.conversationKey === NEW_CONVERSATION ? { ...upload, conversationKey: sessionId } : upload,
        ),
      )
    },
  )

  return { uploadsBusy, parkedCount: computed(() => parkedHere.value.length), takeUpload, addParked }
}
