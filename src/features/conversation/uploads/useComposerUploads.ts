import { UploadTexts } from './uploadWording'
import { computed, onBeforeUnmount, ref, shallowRef, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { FinishedUpload } from '@/services/api/records/uploads'
import { useAuthStore } from '@/stores/auth'
import { useNextStore } from '@/stores/next'
import { NEW_CONVERSATION } from '@/stores/next/types'
import { countDistinctReferences } from '../composer/draftReferences'
import { isUnfinished } from './uploadRow'
import { createUploadStore, type UploadStore } from './uploadStore'

export interface UploadReady {
  receipt: FinishedUpload
  /** The conversation in which the file was picked, which need not be the one on screen. */
  conversationKey: string
  generation: number
}

/** One upload store for each conversation's composer, so that an upload goes on while another one is shown. */
export function useComposerUploads(currentKey: () => string, reportReady: (upload: UploadReady) => void) {
  const auth = useAuthStore()
  const next = useNextStore()
  const stores = new Map<string, UploadStore>()
  const shownStore = shallowRef<UploadStore>()
  const notice = ref('')

  const rows = computed(() => shownStore.value?.rows.value.filter(row => row.status !== 'ready') ?? [])
  const isBusy = computed(() => rows.value.some(isUnfinished) || shownStore.value?.isPicking.value === true)

  function createStore(): UploadStore {
    const { generation } = next
    const isShown = () => shownStore.value === store
    const store: UploadStore = createUploadStore(currentKey(), {
      isShown,
      referenceCount() {
        if (!isShown()) return 0
        return countDistinctReferences([...next.workspaceReferences, ...next.assetReferences])
      },
      onReady(receipt, conversationKey) {
        if (next.generation === generation) reportReady({ receipt, conversationKey, generation })
      },
    })
    return store
  }

  function showStore(): UploadStore {
    const known = stores.get(currentKey())
    if (known && !known.isAlive()) known.dispose()
    const store = known?.isAlive() ? known : createStore()
    stores.set(currentKey(), store)
    shownStore.value = store
    return store
  }

  /** The new conversation has become this session, and its uploads go with the rest of its composer. */
  function moveInto(sessionId: string): void {
    const store = stores.get(NEW_CONVERSATION)
    if (!store) return
    stores.get(sessionId)?.dispose()
    stores.delete(NEW_CONVERSATION)
    stores.set(sessionId, store)
    store.moveTo(sessionId)
  }

  async function runUserAction(action: (store: UploadStore) => Promise<void>): Promise<void> {
    notice.value = ''
    try {
      await action(showStore())
    } catch (failure) {
      notice.value = failureText(failure, UploadTexts.actionFailed)
    }
  }

  function disposeStores(): void {
    stores.forEach(store => store.dispose())
    stores.clear()
  }

  watch(
    // For another user the old stores are dead, and the saved rows have to be taken up again.
    [currentKey, () => next.generation, () => auth.session?.accessToken],
    ([, generation], [, generationBefore]) => {
      if (generation !== generationBefore) disposeStores()
      notice.value = ''
      void showStore().check()
    },
    { immediate: true },
  )
  // At once, before the watcher above looks for the session's store.
  watch(
    () => next.startedSessionId,
    sessionId => sessionId && moveInto(sessionId),
    { flush: 'sync' },
  )
  onBeforeUnmount(disposeStores)

  return { rows, isBusy, notice, runUserAction }
}
