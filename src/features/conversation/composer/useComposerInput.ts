/*
 * Connects the message field and its suggestion menu with the draft and the sender. Keys go to the
 * menu first, and only what it leaves can take the starter prompt or send. Choices from the menu
 * come back here, are checked against the present draft and scope, and then change the draft
 * before the caret is placed. `field` and `menu` are null until handles are assigned, so calls on
 * them are optional.
 */
import { computed, nextTick, shallowRef, watch } from 'vue'
import { isComposingKey } from '@/platform/input/keys'
import { isH5Platform } from '@/platform/probes'
import type { ChatFrame } from '../chat/useChatFrame'
import { CommandNames } from '../model/commandNames'
import type { Reference } from '../model/referenceLinks'
import type {
  SuggestionCommand,
  SuggestionMenuHandle,
  SuggestionMenuState,
  SuggestionOrigin,
  SuggestionReplacement,
} from '../suggestions/types'
import { slashCommands, takesText } from './commands'
import { restingFieldState, type FieldKey, type MessageFieldHandle } from './field/fieldContract'
import type { Draft } from './useDraft'

interface InputNeeds {
  draft: Draft
  /** The example prompt that stands in the empty field, while there is one. */
  starterPrompt(): string | undefined
  sendDraft(text?: string): Promise<void>
}

/** The text field and its menu: keys, choices and the caret. */
export function useComposerInput(frame: ChatFrame, { draft, starterPrompt, sendDraft }: InputNeeds) {
  const { next, covered, suggestionScopeKey } = frame

  const field = shallowRef<MessageFieldHandle | null>(null)
  const menu = shallowRef<SuggestionMenuHandle | null>(null)
  const fieldState = shallowRef(restingFieldState(next.draft))
  const menuState = shallowRef<SuggestionMenuState>({ open: false, listId: '' })

  const isFieldDisabled = computed(() => next.loading || next.userInputNeedsAnswer || next.operationBusy)
  const commands = computed(() =>
    slashCommands({
      isLocked: next.loading || next.operationBusy,
      hasSession: next.session !== null,
      running: next.running,
      needsAnswer: next.userInputNeedsAnswer,
      deliveryBlocked: next.userInputDeliveryBlocked,
      contextBlocked: frame.contextBlocked.value,
      canStop: frame.canStop.value,
      stopping: frame.stopping.value,
    }),
  )

  // Editing during composition would change the text under the input method, so it is refused
  // along with covered and disabled fields.
  const canEdit = () => !covered.value && !isFieldDisabled.value && !fieldState.value.composing
  // A suggestion carries the text it was made for. Its `from` and `to` would point at the wrong
  // characters once the draft has changed, and another scope means another conversation's draft.
  const isUpToDate = ({ sourceText, scopeKey }: SuggestionOrigin) =>
    sourceText === next.draft && scopeKey === suggestionScopeKey.value

  function placeCaret(position: number): void {
    void field.value?.placeCaret(position)
  }

  // Puts the caret at the end: a text of 12 characters gets position 12.
  function fillWith(text: string): void {
    draft.write(text)
    placeCaret(text.length)
  }

  function applyReferenceSuggestion(replacement: SuggestionReplacement): void {
    if (!canEdit() || !isUpToDate(replacement)) return
    const caret = draft.insertLink(replacement)
    // No caret means that the reference limit refused the link, so the draft is unchanged and must
    // not be sent either.
    if (caret === undefined) return
    // Also before a send, which may be refused.
    placeCaret(caret)
    // Called without a text, `sendDraft` reads the draft, which by now holds the inserted link.
    if (replacement.send) void sendDraft()
  }

  function runSlashCommand(choice: SuggestionCommand): void {
    const { name } = choice.command
    // Looked up in the live list, as a command may have become disabled since the menu offered it.
    const isAvailable = commands.value.some(command => command.name === name && !command.disabled)
    if (!isAvailable || !isUpToDate(choice)) return
    // Executing passes the name as the text and leaves the draft as it is. The create-skill
    // command is filled in instead, because the send rules refuse it without a description.
    if (choice.mode === 'execute' && name !== CommandNames.createSkill) void sendDraft(name)
    else fillWith(takesText(name) ? `${name} ` : name)
  }

  function removeComposerReference(reference: Reference): void {
    if (!canEdit()) return
    // The menu's suggestions belong to the text before the cut, so it is closed first.
    menu.value?.close()
    placeCaret(draft.removeReference(reference, fieldState.value.caret))
  }

  function takeStarter(): void {
    const prompt = starterPrompt()
    if (prompt && canEdit()) fillWith(prompt)
  }

  function onComposerKeydown(event: FieldKey): void {
    // During composition Enter confirms a candidate and must not send.
    if (isComposingKey(event) || fieldState.value.composing) return
    // A held Enter would otherwise send again or choose one menu entry after another.
    if (event.key === 'Enter' && event.repeat) return event.preventDefault()
    // Shift is checked after the menu, so the menu sees such keys too. Shift+Enter then keeps the
    // field's own behaviour.
    if (menu.value?.onKeyDown(event) || event.shiftKey) return

    // With modifiers, or without a starter prompt, Tab keeps moving the focus.
    const isPlainTab = event.key === 'Tab' && !event.ctrlKey && !event.altKey && !event.metaKey && !event.repeat
    if (isPlainTab && starterPrompt()) {
      event.preventDefault()
      takeStarter()
    } else if (event.key === 'Enter') {
      event.preventDefault()
      void sendDraft()
    }
  }

  /** The on-screen keyboard's send key. It may bring the last characters along, which the menu has to see first. */
  async function onConfirm(): Promise<void> {
    await nextTick()
    if (!menu.value?.onKeyDown({ key: 'Enter' })) await sendDraft()
  }

  /** Outside the web a reset closes the keyboard, under the message that is begun while the first one is sent. */
  function leaveScope(): void {
    if (isH5Platform()) field.value?.reset()
    else menu.value?.close()
  }

  // Runs after rendering, so the handles belong to the field and menu as they now stand.
  watch([suggestionScopeKey, () => next.loading, () => next.userInputNeedsAnswer], leaveScope, { flush: 'post' })

  return {
    field,
    menu,
    fieldState,
    menuState,
    isFieldDisabled,
    commands,
    applyReferenceSuggestion,
    runSlashCommand,
    removeComposerReference,
    takeStarter,
    onComposerKeydown,
    onConfirm,
  }
}
