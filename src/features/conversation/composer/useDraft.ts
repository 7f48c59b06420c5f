/*
 * Holds the rules by which draft text and references change together. Every edit works out the new
 * text and the references that belong to it before touching the store, since reconciling compares
 * the new text with the draft still held there. `insertLink` ends in `write`, while
 * `removeReference` sets both sides itself because it already knows which reference goes.
 */
import { computed } from 'vue'
import { REFERENCE_LIMIT } from '@/stores/next/limits'
import type { ChatFrame } from '../chat/useChatFrame'
import { reconcileReferences, referenceKey, type Reference } from '../model/referenceLinks'
import { insertReferenceToken } from '../references/referenceToken'
import type { SuggestionReplacement } from '../suggestions/types'
import { countDistinctReferences, cutReferenceLinks } from './draftReferences'

/**
 * Compares by serialised form, so the order of entries counts. Both sides list workspace
 * references before assets.
 */
const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

/** Edits the draft and keeps the references in step with its links. */
export function useDraft({ next, showError }: ChatFrame) {
  const references = computed((): Reference[] => [...next.workspaceReferences, ...next.assetReferences])
  const referenceCount = computed(() => countDistinctReferences(references.value))

  const referencesAfter = (text: string) =>
    reconcileReferences(next.draft, text, next.workspaceReferences, next.assetReferences)

  /** Checks no limit: a pasted text is never refused. */
  function write(text: string): void {
    const { workspaceReferences: workspace, assetReferences: assets } = referencesAfter(text)
    // Plain typing mostly leaves the references alone, and this spares the store a write on each
    // keystroke.
    if (!isSame([...workspace, ...assets], references.value)) next.setReferences({ workspace, assets })
    next.setDraft(text)
  }

  /** Answers the caret behind the link; none when one more reference would be too many. */
  function insertLink({ from, to, text: link }: SuggestionReplacement): number | undefined {
    const { text, caret } = insertReferenceToken(next.draft, { from, to }, link)
    const { workspaceReferences, assetReferences } = referencesAfter(text)
    if (workspaceReferences.length + assetReferences.length > REFERENCE_LIMIT) {
      showError(`当前消息最多添加 ${REFERENCE_LIMIT} 个引用资源。`)
      return undefined
    }
    write(text)
    return caret
  }

  /** Answers the caret's new position. */
  function removeReference(reference: Reference, caret: number): number {
    // The caret goes along because links cut in front of it shift its position.
    const left = cutReferenceLinks(next.draft, caret, reference)
    const isOther = (held: Reference) => referenceKey(held) !== referenceKey(reference)
    next.setReferences({
      workspace: next.workspaceReferences.filter(isOther),
      assets: next.assetReferences.filter(isOther),
    })
    next.setDraft(left.text)
    return left.caret
  }

  return { references, referenceCount, write, insertLink, removeReference }
}

export type Draft = ReturnType<typeof useDraft>
