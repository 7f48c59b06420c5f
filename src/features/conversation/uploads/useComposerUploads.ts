import { computed, onBeforeUnmount, ref, shallowRef, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { FinishedUpload } from '@/services/api/records/uploads'
import { useNextStore } from '@/stores/next'
import { countReferences } from '../composer/draftReferences'
import { createUploadStore, type UploadStore } from './uploadStore'

export interface UploadReady {
  receipt: FinishedUpload
  /** The composer in which the file was picked, which need not be the one on screen. */
  sourceScope: string
  generation: number
}

/** One upload store for each conversation's composer, so that an upload goes on while another one is shown. */
export function useComposerUploads(currentScope: () => string, reportReady: (upload: UploadReady) => void) {
  const next = useNextStore()
  const stores = new Map<string, UploadStore>()
  const shownStore = shallowRef<UploadStore>()
  const notice = ref('')

  const rows = computed(() => shownStore.value?.rows.value.filter(row => row.status !== 'ready') ?? [])

  function createStore(sourceScope: string): UploadStore {
    const { generation } = next
    return createUploadStore(sourceScope, {
      referenceCount() {
        if (currentScope() !== sourceScope) return 0
        return countReferences([...next.workspaceReferences, ...next.assetReferences])
      },
      onReady(receipt) {
        if (next.generation === generation) reportReady({ receipt, sourceScope, generation })
      },
    })
  }

  function uploadStoreForScope(): UploadStore {
    const known = stores.get(currentScope())
    if (known && !known.isAlive()) known.dispose()
    const store = known?.isAlive() ? known : createStore(currentScope())
    stores.set(currentScope(), store)
    shownStore.value = store
    return store
  }

  async function runUserAction(action: (store: UploadStore) => Promise<void>): Promise<void> {
    notice.value = ''
    try {
      await action(uploadStoreForScope())
    } catch (failure) {
      notice.value = failureText(failure, '上传操作未完成')
    }
  }

  function disposeStores(): void {
    stores.forEach(store => store.dispose())
    stores.clear()
  }

  watch(
    [currentScope, () => next.generation],
    ([, generation], [, generationBefore]) => {
      if (generation !== generationBefore) disposeStores()
      notice.value = ''
      void uploadStoreForScope().check()
    },
    { immediate: true },
  )
  onBeforeUnmount(disposeStores)

  return { rows, notice, runUserAction }
}
