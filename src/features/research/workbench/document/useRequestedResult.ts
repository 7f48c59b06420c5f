import { computed, reactive, ref } from 'vue'
import type { Context } from '../core/context'
import type { OpenDocument } from './useOpenDocument'

export type RequestedResult = ReturnType<typeof useRequestedResult>

/**
 * The tuning, version or run that the document shows in place of its latest run. Its tab alone tells: links and the
 * agent write their requests there, and what the user starts or chooses in the document withdraws them.
 */
export function useRequestedResult({ kind, props, next, doc }: Context & { doc: OpenDocument }) {
  let isLinkFollowed = false
  const idAtOpening = ref<string>()

  const result = computed(() => {
    const requests = [
      { type: 'tuning', id: doc.tab?.requestedTuningId },
      { type: 'version', id: doc.tab?.requestedVersionId },
      { type: 'run', id: doc.tab?.requestedRunId },
    ] as const
    return requests.find(({ id }) => id)
  })
  /** In its own section a document shows what it was opened for, whichever tab a late conversation then chooses. */
  const isDue = computed(() => {
    const wasOpenedForIt = result.value?.id === idAtOpening.value
    const isInView = doc.tab?.id === next.currentTabId || (!props.embedded && wasOpenedForIt)
    return props.active !== false && !doc.isFrozen && isInView
  })

  /** Hands the tab what the address asks of this asset, once: coming back, the user may have moved on. */
  function followLink() {
    if (isLinkFollowed || !doc.tab || doc.assetId !== props.initialId) return
    isLinkFollowed = true
    if (result.value) return
    next.updateTab(doc.tab.id, {
      requestedTuningId: props.initialTuningId,
      requestedVersionId: props.initialVersionId,
      requestedRunId: props.initialRunId,
    })
  }

  function beginDocument() {
    followLink()
    idAtOpening.value = result.value?.id
  }

  function withdraw(assetId: string) {
    idAtOpening.value = undefined
    if (assetId === props.initialId) isLinkFollowed = true
    next.updateTab(`${kind}:${assetId}`, {
      requestedTuningId: undefined,
      requestedVersionId: undefined,
      requestedRunId: undefined,
      chosenInSessionId: next.session?.id,
    })
  }

  return reactive({
    result,
    /** The document is in view. */
    isDue,
    isRunDue: computed(() => isDue.value && result.value?.type === 'run'),
    beginDocument,
    withdraw,
  })
}
