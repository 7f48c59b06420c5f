import { computed, ref, shallowRef, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import type { MessageRecord, SessionContext } from '@/services/api/records/sessions'
import { filledText } from '@/utils/values'
import type { ChatFrame } from '../../chat/useChatFrame'
import { contentWithLinks } from '../views/turnView'
import { retryTargetIn, userMessagesIn } from './retryTarget'
import { useVisitGuard } from './useVisitGuard'

export type EnsureContext = () => Promise<SessionContext | null | undefined> | undefined

interface Edit {
  message: MessageRecord
  source: string
  /** Reopened with its conversation, it does not take the focus. */
  isReopened?: boolean
}

const SESSION_BUSY = '当前会话忙碌或有排队消息，暂时无法编辑'
const CONTEXT_BLOCKED = '会话上下文恢复完成后才能编辑消息'
const NOT_EDITABLE = '此消息暂时无法编辑'

/** Sending a past message again: the latest one with changes, or the one whose run has failed. */
export function useResending(frame: ChatFrame, ensureContext: EnsureContext) {
  const { next, contextBlocked, contextWorking } = frame
  const editing = shallowRef<Edit | null>(null)
  /** What the open editor holds. */
  let typed = ''
  /** Editors that closed as their conversation was left, by message. */
  const leftEdits = new Map<string, Edit>()
  const isEditorFocused = ref(false)
  const isSaving = ref(false)
  const saveError = ref('')
  const guard = useVisitGuard(frame, leaveEditor)

  const latestUserId = computed(() => userMessagesIn(next.turns).pop()?.id)
  const retryTarget = computed(() => retryTargetIn(next.turns))
  /** Any listed message counts, whatever its status: the gateway refuses to branch until it has dropped them. */
  const isOccupied = computed(() => next.running || Boolean(next.snapshot?.queue?.messages.length))

  const editBlockedReason = computed(() => {
    if (editing.value?.message.id !== latestUserId.value) return '当前已不再是最新用户消息'
    if (isOccupied.value) return SESSION_BUSY
    if (next.userInputNeedsAnswer) return '请先完成上方选择'
    return contextBlocked.value || contextWorking.value ? CONTEXT_BLOCKED : ''
  })
  const isEditorDisabled = computed(
    () => editBlockedReason.value !== '' || next.loading || next.busy || next.operationBusy,
  )

  function closeEditor(): void {
    editing.value = null
    isEditorFocused.value = false
    isSaving.value = false
    saveError.value = ''
  }

  function openEditor(edit: Edit): void {
    editing.value = edit
    typed = edit.source
    saveError.value = ''
  }

  function leaveEditor(): void {
    if (editing.value) leftEdits.set(editing.value.message.id, { ...editing.value, source: typed, isReopened: true })
    closeEditor()
  }

  function reopenEditor(): void {
    if (next.loading || leftEdits.size === 0 || editing.value) return
    const edit = userMessagesIn(next.turns)
      .flatMap(({ id }) => leftEdits.get(id) ?? [])
      .pop()
    if (!edit) return
    leftEdits.delete(edit.message.id)
    openEditor(edit)
  }

  function sessionRefusal(): string {
    if (isOccupied.value || next.userInputNeedsAnswer || next.operationBusy) return SESSION_BUSY
    return contextBlocked.value ? CONTEXT_BLOCKED : ''
  }

  /** Empty when the message may be edited; null when the check was overtaken. */
  async function capabilityRefusal(message: MessageRecord): Promise<string | null> {
    if (message.edit_capability_state !== 'unverified') {
      return message.can_edit === false ? (filledText(message.edit_unavailable_reason) ?? NOT_EDITABLE) : ''
    }
    try {
      const context = await ensureContext()
      if (!context) return null
      const capability = context.messages?.find(({ id }) => id === message.id)
      return capability?.can_edit ? '' : (filledText(capability?.edit_unavailable_reason) ?? NOT_EDITABLE)
    } catch (failure) {
      return failureText(failure, '会话上下文核对未完成')
    }
  }

  async function editMessage(message: MessageRecord): Promise<void> {
    if (!next.session || next.loading) return
    if (message.id !== latestUserId.value) return frame.showError('只能编辑最新一条用户消息')

    const scope = frame.captureChatScope()
    const refusal = sessionRefusal() || (await capabilityRefusal(message))
    if (refusal === null || !frame.isChatScopeCurrent(scope)) return
    frame.showError(refusal)
    if (refusal) return
    openEditor({ message, source: contentWithLinks(message) })
  }

  async function submitMessageEdit(text: string): Promise<void> {
    if (!editing.value || isSaving.value || isEditorDisabled.value) return
    const { message } = editing.value
    const isWanted = guard.capture()
    isSaving.value = true
    saveError.value = ''
    try {
      await next.resendMessage(message, text)
      leftEdits.delete(message.id)
      if (isWanted()) closeEditor()
    } catch (failure) {
      if (!isWanted()) return
      isSaving.value = false
      saveError.value = failureText(failure, '重发失败，请重试')
    }
  }

  function cancelEdit(): void {
    if (!isSaving.value) closeEditor()
  }

  async function retry(): Promise<void> {
    if (!next.session || next.loading) return
    const message = retryTarget.value
    if (!message) return frame.showError('只能重试当前最后一次失败的运行')
    const refusal = sessionRefusal()
    if (refusal) return frame.showError(refusal)
    await frame.runChatAction(() => next.resendMessage(message, message.content, true))
  }

  watch([() => next.turns, () => next.loading], reopenEditor)
  watch(
    () => next.generation,
    () => leftEdits.clear(),
  )

  return {
    latestUserId,
    retryMessageId: computed(() => retryTarget.value?.id),
    isOccupied,
    editing: computed(() => editing.value),
    isEditing: computed(() => editing.value !== null),
    isEditorFocused,
    isSaving: computed(() => isSaving.value),
    isEditorDisabled,
    // While saving, the run that the edit has started must not read as an obstacle to it.
    editError: computed(() => (isSaving.value ? '' : saveError.value || editBlockedReason.value)),
    noteTyped: (text: string) => void (typed = text),
    editMessage,
    submitMessageEdit,
    cancelEdit,
    retry,
  }
}
