import { computed, nextTick, ref, shallowRef, watch } from 'vue'
import { createDoublePressFilter } from '@/components/gestures/doublePress'
import type { UserInputAnswer, UserInputRequest } from '@/services/api/records/sessions'
import {
  answerToSend,
  isSettled,
  NoAnswer,
  SkippedAnswer,
  withCustomText,
  withOption,
  type WorkingAnswer,
} from './answers'
import { useBegunAnswers } from './begunAnswers'

interface FormInputs {
  request: UserInputRequest
  busy: boolean
  locked: boolean
  cancelling: boolean
  errorMessage: string
}

interface FormHost {
  submit(answers: Record<string, UserInputAnswer>): void
  skip(): void
  cancel(): void
}

/** Steps through the questions of one request and collects the answers. */
export function useQuestionForm(props: FormInputs, host: FormHost) {
  const answers = shallowRef<WorkingAnswer[]>([])
  useBegunAnswers(props.request, answers)
  /** At first the question that was answered last. */
  const index = ref(Math.max(0, answers.value.map(isSettled).lastIndexOf(true)))
  /** From an event until the host has taken it up, so that one tap sends once. */
  const isSubmitting = ref(false)

  const isRepeatedPress = createDoublePressFilter()
  /** The question that the last press or key was meant for. */
  let aimedAt = 0

  const answerAt = (position: number) => answers.value[position] ?? NoAnswer
  const question = computed(() => props.request.questions[index.value])
  const answer = computed(() => answerAt(index.value))
  const isLast = computed(() => index.value >= props.request.questions.length - 1)
  const isLocked = computed(
    () => props.busy || props.cancelling || props.locked || isSubmitting.value || props.request.status !== 'pending',
  )
  const canSkip = computed(() => Boolean(props.request.allow_skip) && !isSettled(answer.value))
  const canGoOn = computed(() => !isLocked.value && (canSkip.value || isSettled(answer.value)))

  const primaryLabel = computed(() => {
    if (props.cancelling) return '正在取消…'
    if (props.busy || isSubmitting.value) return '提交中…'
    if (canSkip.value) return '跳过'
    if (!isLast.value) return '下一步'
    return props.errorMessage ? '重试' : '提交'
  })

  function aim(): void {
    aimedAt = index.value
  }

  /** Whether it is the second half of a double click, and has hit what came up with the next question. */
  function isForEarlierQuestion(): boolean {
    if (isRepeatedPress() && aimedAt !== index.value) return true
    aim()
    return false
  }

  function setAnswer(changed: WorkingAnswer): void {
    answers.value = props.request.questions.map((_, position) =>
      position === index.value ? changed : answerAt(position),
    )
  }

  async function handOver(tellHost: () => void): Promise<void> {
    isSubmitting.value = true
    tellHost()
    await nextTick()
    if (!props.busy && !props.cancelling) isSubmitting.value = false
  }

  function advanceUserInput(): void {
    const { questions } = props.request
    const firstOpen = questions.findIndex((_, position) => !isSettled(answerAt(position)))
    if (!isLast.value) index.value += 1
    else if (firstOpen >= 0) index.value = firstOpen
    else if (answers.value.every(given => given.skipped)) void handOver(host.skip)
    else {
      const toSend = Object.fromEntries(questions.map(({ id }, position) => [id, answerToSend(answerAt(position))]))
      void handOver(() => host.submit(toSend))
    }
  }

  function chooseOption(optionId: string): void {
    // The mini-program may still draw the options of the question before.
    if (isLocked.value || !question.value.options.some(option => option.id === optionId)) return
    if (isForEarlierQuestion()) return
    setAnswer(withOption(question.value, answer.value, optionId))
    if (!question.value.multi_select) advanceUserInput()
  }

  function writeCustomText(text: string): void {
    if (!isLocked.value) setAnswer(withCustomText(question.value, answer.value, text))
  }

  /** Enter and the keyboard's send key, which never skip. */
  function confirm(): void {
    if (!isLocked.value && isSettled(answer.value)) advanceUserInput()
  }

  function pressPrimary(): void {
    if (isLocked.value || isForEarlierQuestion()) return
    if (canSkip.value) setAnswer(SkippedAnswer)
    confirm()
  }

  function step(by: -1 | 1): void {
    if (isLocked.value || isForEarlierQuestion() || !props.request.questions[index.value + by]) return
    index.value += by
    // Pressing on leafs through the questions.
    aim()
  }

  function stop(): void {
    if (!isLocked.value && !isForEarlierQuestion()) void handOver(host.cancel)
  }

  // Also after a stop that failed, or the card would stay locked for good.
  watch(
    () => props.busy || props.cancelling,
    isWorking => isWorking || (isSubmitting.value = false),
  )

  return {
    index,
    question,
    answer,
    isLast,
    isLocked,
    canSkip,
    canGoOn,
    primaryLabel,
    aim,
    chooseOption,
    writeCustomText,
    confirm,
    pressPrimary,
    step,
    stop,
  }
}
