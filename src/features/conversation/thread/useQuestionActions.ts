/*
 * Picks the one user-input request that deserves the card and runs the user's answer, skip or
 * cancel against it. The actions share one runner, which ties busy flag and error to the request
 * and visit they began with. When the request changes or the visit ends, that state is reset, and
 * late results of the old action no longer touch it.
 */
import { computed, readonly, ref, watch, type Ref } from 'vue'
import { ApiError } from '@/services/api/apiError'
import { failureText } from '@/services/api/errorText'
import type { UserInputAnswer, UserInputRequest } from '@/services/api/records/sessions'
import { ignore } from '@/utils/attempt'
import { isAnswerOnItsWay } from '../activity/model/questionBlocks'
import type { ChatFrame } from '../chat/useChatFrame'
import { useVisitGuard } from '../turns/actions/useVisitGuard'

const isConflict = (failure: unknown) => failure instanceof ApiError && failure.status === 409

/** The question that the card shows, and what the user does with it. */
export function useQuestionActions(frame: ChatFrame, isStopping: () => boolean) {
  const { next, actionBusy } = frame
  const isAnswering = ref(false)
  const isCancelling = ref(false)
  const error = ref('')
  const dismissedKeys = ref<string[]>([])

  // The version is part of the key, so a reissued question with the same id counts as new.
  const keyOf = ({ id, version }: UserInputRequest) => JSON.stringify([next.pathKey, id, version])

  function isFailureWorthShowing(request: UserInputRequest): boolean {
    if (request.status !== 'answered' || request.delivery_state !== 'failed') return false
    // A request without a root turn is taken as belonging to the last turn; failures of earlier
    // turns stay hidden.
    const isOfLastTurn = !request.root_turn_id || request.root_turn_id === next.turns[next.turns.length - 1]?.id
    return isOfLastTurn && !dismissedKeys.value.includes(keyOf(request))
  }

  const request = computed(() => {
    const requests = next.currentUserInputs?.requests ?? []
    const pending = requests.find(({ status }) => status === 'pending')
    // An open question goes first, then an answer still being delivered, then a failed delivery
    // that has not been dismissed.
    return pending ?? requests.find(isAnswerOnItsWay) ?? requests.find(isFailureWorthShowing) ?? null
  })
  const requestKey = computed(() => (request.value ? keyOf(request.value) : ''))

  function startAfresh(): void {
    isAnswering.value = false
    isCancelling.value = false
    error.value = ''
  }

  const guard = useVisitGuard(frame, () => {
    startAfresh()
    dismissedKeys.value = []
  })

  // Id and version come from the card as it was drawn, so a click on an outdated card does
  // nothing. Answering and cancelling also exclude each other here.
  function canActOn(id: string, version: number): boolean {
    const isShown = request.value?.id === id && request.value.version === version && next.currentPage === 'chat'
    return isShown && !next.loading && !actionBusy.value && !isAnswering.value && !isCancelling.value
  }

  async function act(isUnderWay: Ref<boolean>, work: () => Promise<void>, describe: (failure: unknown) => string) {
    const key = requestKey.value
    const isSameVisit = guard.capture()
    // Both conditions are needed: the visit can end while the key stays equal, and the question
    // can change within one visit.
    const isStillShown = () => isSameVisit() && requestKey.value === key
    isUnderWay.value = true
    error.value = ''
    try {
      await work()
    } catch (failure) {
      if (!isStillShown()) return
      error.value = describe(failure)
      // A 409 means that the gateway holds a newer state, so the session is fetched again. The
      // busy flag stays set until that is done.
      if (isConflict(failure) && next.session) await next.refreshSession(next.session.id).catch(ignore)
    } finally {
      // If the question has changed, the flag was already reset and may now belong to a newer
      // action.
      if (isStillShown()) isUnderWay.value = false
    }
  }

  async function submit(id: string, answers: Record<string, UserInputAnswer>, version: number): Promise<void> {
    // The card also shows answered requests, which can no longer be submitted.
    if (!canActOn(id, version) || request.value?.status !== 'pending' || next.operationBusy) return
    await act(
      isAnswering,
      () => next.answer(id, version, answers),
      failure =>
        isConflict(failure) ? '此选择已更新或处理，请重新确认。' : failureText(failure, '提交选择失败，请重试'),
    )
  }

  async function skip(id: string, version: number): Promise<void> {
    if (!request.value?.allow_skip) return
    const skipped: UserInputAnswer = { selected_option_ids: [], custom_text: null, skipped: true }
    // Skipping is an ordinary submission in which each question gets the same empty answer marked
    // as skipped.
    await submit(id, Object.fromEntries(request.value.questions.map(question => [question.id, skipped])), version)
  }

  /** Stops the run that waits for the answer. */
  async function cancel(id: string, version: number): Promise<void> {
    if (!canActOn(id, version) || isStopping()) return
    await act(
      isCancelling,
      () => next.stop(id, version),
      failure => failureText(failure, '取消失败，请重试'),
    )
  }

  function dismissFailure(id: string): void {
    if (request.value?.id === id) dismissedKeys.value = [...dismissedKeys.value, requestKey.value]
  }

  watch(requestKey, startAfresh)

  return {
    request,
    requestKey,
    isAnswering: readonly(isAnswering),
    isCancelling: readonly(isCancelling),
    error: readonly(error),
    submit,
    skip,
    cancel,
    dismissFailure,
  }
}
