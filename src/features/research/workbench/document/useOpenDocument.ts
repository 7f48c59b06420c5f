import { computed, reactive, ref, shallowRef } from 'vue'
import type { ResearchAsset } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import type { Context } from '../core/context'

export type OpenDocument = ReturnType<typeof useOpenDocument>

/** Which document the view holds. Every module that keeps something about it empties itself in `onClose`. */
export function useOpenDocument({ kind, next, sessionScopeKey }: Context) {
  /** The record on which the text and the settings in the editor are based. */
  const asset = shallowRef<ResearchAsset | null>(null)
  const frozenRunId = ref('')
  /** Of a draft that the agent is writing, which has no asset yet. */
  const draftId = ref('')
  const generation = ref(0)
  const closeListeners: (() => void)[] = []

  const assetId = computed(() => asset.value?.id ?? '')
  const scopeKey = computed(() => `${generation.value}:${sessionScopeKey()}`)
  const documentGuard = useRequestGuard(() => generation.value)
  const scopeGuard = useRequestGuard(() => scopeKey.value)

  const tab = computed(() =>
    next.tabs.find(tab => {
      if (tab.kind !== kind) return false
      if (frozenRunId.value) return tab.frozenRunId === frozenRunId.value
      if (draftId.value) return tab.draftId === draftId.value || tab.id === `${kind}:${draftId.value}`
      return tab.id === `${kind}:${assetId.value}`
    }),
  )
  const isFrozen = computed(() => frozenRunId.value !== '')
  const isMlFactor = computed(() => asset.value?.factor_kind === 'ml')
  const isReadOnly = computed(() => {
    const { read_only, deleted_at } = asset.value ?? {}
    return isFrozen.value || isMlFactor.value || Boolean(read_only || deleted_at)
  })
  const isEditable = computed(() => asset.value !== null && !isReadOnly.value && !tab.value?.readOnly)

  /** The only way from one document to another, so whatever is under way for the old one is dropped. */
  function close() {
    generation.value += 1
    asset.value = null
    frozenRunId.value = ''
    draftId.value = ''
    for (const listener of closeListeners) listener()
  }

  return reactive({
    asset,
    assetId,
    frozenRunId,
    draftId,
    /** Changes with the document and with the conversation. */
    scopeKey,
    tab,
    isFrozen,
    isMlFactor,
    isReadOnly,
    isEditable,
    showAsset: (record: ResearchAsset) => void (asset.value = record),
    showFrozenRun: (runId: string) => void (frozenRunId.value = runId),
    showDraft: (id: string) => void (draftId.value = id),
    close,
    onClose: (listener: () => void) => void closeListeners.push(listener),
    captureDocument: documentGuard.capture,
    captureScope: scopeGuard.capture,
  })
}
