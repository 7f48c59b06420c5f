import { reactive, ref } from 'vue'
import { createDoublePressFilter } from '@/components/gestures/doublePress'
import { errorText as textOfFailure } from '@/services/api/errorText'
import type { IsWanted } from '@/stores/requestGuard'
import type { OpenDocument } from '../document/useOpenDocument'

/** Waits for a step of some work, and throws when the view has moved on meanwhile. */
export type InScope = <Value>(step: Promise<Value>) => Promise<Value>

export function stepsWhile(isWanted: IsWanted): InScope {
  return async step => {
    const value = await step
    if (!isWanted()) throw new Error('研究视图已切换')
    return value
  }
}

export type Actions = ReturnType<typeof useActions>

/** One action of the user at a time, and the two lines that tell how it went. */
export function useActions({ doc }: { doc: OpenDocument }) {
  const isBusy = ref(false)
  const errorText = ref('')
  const noticeText = ref('')
  const isRepeatedPress = createDoublePressFilter()

  function showError(text: string) {
    errorText.value = text
  }

  function showNotice(text: string) {
    noticeText.value = text
  }

  function clearMessages() {
    errorText.value = ''
    noticeText.value = ''
  }

  /** Never rejects. True when the work succeeded and its document is still the open one. */
  async function runAction(work: (inScope: InScope) => Promise<unknown>): Promise<boolean> {
    if (isBusy.value) return false
    const isSameDocument = doc.captureDocument()
    isBusy.value = true
    clearMessages()
    try {
      await work(stepsWhile(doc.captureScope()))
      return isSameDocument()
    } catch (error) {
      if (isSameDocument()) showError(textOfFailure(error))
      return false
    } finally {
      isBusy.value = false
    }
  }

  /** For the buttons that cost credits, and those that come up in their place: a double click presses once. */
  function press(work: () => unknown) {
    if (!isRepeatedPress()) void work()
  }

  doc.onClose(clearMessages)

  return reactive({ isBusy, errorText, noticeText, showError, showNotice, clearMessages, runAction, press })
}
