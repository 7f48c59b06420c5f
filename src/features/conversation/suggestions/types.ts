import type { FieldKey } from '../composer/field/fieldContract'
import type { Reference, TextRange } from '../model/referenceLinks'

export interface SlashCommand {
  /** With its leading "/". */
  name: string
  label: string
  description: string
  icon: string
  disabled: boolean
}

/** What a choice was made in. The host applies it only while its text and scope are still these. */
export interface SuggestionOrigin {
  sourceText: string
  scopeKey: string | undefined
  caret: number
}

export interface SuggestionReplacement extends SuggestionOrigin, TextRange {
  /** The reference link that takes the range's place. */
  text: string
  reference: Reference
  skill: boolean
  label: string
  /** Enter chose a skill: the host sends the message at once. */
  send?: true
}

export interface SuggestionCommand extends SuggestionOrigin {
  command: SlashCommand
  mode: 'execute' | 'complete'
}

export interface SuggestionMenuState {
  open: boolean
  listId: string
  activeId?: string
}

export interface SuggestionMenuHandle {
  /** True when the menu has used the key. */
  onKeyDown(key: Pick<FieldKey, 'key'> & Partial<FieldKey>): boolean
  close(): void
}
