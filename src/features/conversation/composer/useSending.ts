/*
 * Gathers the facts of the moment, lets `decideSend` judge them and carries out the decision. It
 * also owns the delivery mode and derives from the same state whether the send and stop controls
 * are disabled. Sends and stops go through `runChatAction`, while starting or cloning a session is
 * handed on directly. The mode falls back to "queue" whenever steering loses its ground.
 */
import { computed, ref, watch, type Ref } from 'vue'
import type { DeliveryMode } from '@/services/api/records/sessions'
import { REFERENCE_LIMIT } from '@/stores/next/limits'
import type { ChatFrame } from '../chat/useChatFrame'
import { acceptsImages } from '../settings/modelChoices'
import { isImageReference } from './draftReferences'
import { decideSend, deliveryModeFor } from './sendRules'

interface SendingNeeds {
  referenceCount: Readonly<Ref<number>>
  uploadsBusy: Readonly<Ref<boolean>>
  /** An answer to the agent's question, or its cancellation, is on its way. */
  isQuestionBusy(): boolean
  beforeSend(): void
  cloneSession(): void
}

/** Sends the composer's content through the store, and stops the run. */
export function useSending(frame: ChatFrame, needs: SendingNeeds) {
  const { next, actionBusy, hasContent, currentModel, runChatAction } = frame
  const deliveryMode = ref<DeliveryMode>('queue')

  // The first send changes the scope, which frees the action flag early: the store's `busy` covers the rest.
  const isOccupied = computed(() => next.loading || next.operationBusy || actionBusy.value || next.busy)

  // Steering adds to the active run, so that run's model has to read the image; a queued message
  // is judged by the currently chosen model. Only workspace references are searched for images.
  function isImageRefused(mode: DeliveryMode): boolean {
    if (!next.workspaceReferences.some(isImageReference)) return false
    const runningModel = next.models.find(({ id }) => id === next.snapshot?.active_run?.model_id)
    return !acceptsImages(mode === 'steer' ? runningModel : currentModel.value)
  }

  // Trims the draft as `sendDraft` does, so that the command head is recognised alike in both.
  const hasRefusedImage = computed(() =>
    isImageRefused(deliveryModeFor(next.draft.trim(), deliveryMode.value, next.userInputDeliveryBlocked)),
  )
  const isSendDisabled = computed(
    () =>
      isOccupied.value ||
      frame.contextWorking.value ||
      next.userInputNeedsAnswer ||
      next.recoverableSubmission !== null ||
      needs.uploadsBusy.value ||
      needs.referenceCount.value > REFERENCE_LIMIT ||
      hasRefusedImage.value ||
      !hasContent.value ||
      !currentModel.value,
  )
  const isStopDisabled = computed(
    () => next.loading || actionBusy.value || frame.stopping.value || needs.isQuestionBusy(),
  )

  // Checks its own conditions, so the stop command typed as text is held back just like the
  // button.
  async function stop(): Promise<void> {
    if (frame.canStop.value && !isStopDisabled.value) await runChatAction(frame.requestStop)
  }

  // A menu command passes its name here, and the draft is then not read for the decision.
  async function sendDraft(given = next.draft): Promise<void> {
    const text = given.trim()
    const decision = decideSend(text, {
      isOccupied: isOccupied.value,
      needsAnswer: next.userInputNeedsAnswer,
      deliveryBlocked: next.userInputDeliveryBlocked,
      chosenMode: deliveryMode.value,
      hasContent: hasContent.value,
      uploadsBusy: needs.uploadsBusy.value,
      referenceCount: needs.referenceCount.value,
      canStop: frame.canStop.value,
      contextBlocked: frame.contextBlocked.value,
      hasRun: Boolean(next.currentRunId),
      // Passed as a function, so the turns are searched only for a compact command. One assistant
      // message in any loaded turn is enough.
      canCompact: () =>
        !next.running && next.turns.some(turn => turn.messages.some(({ role }) => role === 'assistant')),
      isImageRefused,
    })

    switch (decision.action) {
      case 'ignore':
        return
      case 'refuse':
        return frame.showError(decision.reason)
      case 'new':
        return next.newSession()
      case 'stop':
        return stop()
      case 'clone':
        return needs.cloneSession()
      case 'send':
        // Runs only once the send is decided, so a refused or ignored text does not trigger it.
        needs.beforeSend()
        return runChatAction(() => next.send(text, decision.mode))
    }
  }

  // Another path starts with the default, so a "steer" chosen for one conversation does not carry
  // over.
  watch(frame.pathKey, () => (deliveryMode.value = 'queue'))
  // Watches whether there is a run, not which one: a direct change from one run id to another
  // keeps the chosen mode.
  watch([() => !next.currentRunId, () => next.userInputDeliveryBlocked], ([hasNoRun, isBlocked]) => {
    if (hasNoRun || isBlocked) deliveryMode.value = 'queue'
  })

  return { deliveryMode, isOccupied, hasRefusedImage, isSendDisabled, isStopDisabled, sendDraft, stop }
}
