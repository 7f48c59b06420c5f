import { computed, watch } from 'vue'
import type { Context } from '../core/context'
import type { LocalEdits } from './useLocalEdits'
import type { OpenDocument } from './useOpenDocument'
import type { DocumentOpening } from './useOpening'

interface Needs extends Context {
  doc: OpenDocument
  localEdits: LocalEdits
  opening: DocumentOpening
}

/** Opens and closes documents as the host and the workbench's tabs ask. */
export function followTabs({ kind, props, next, doc, localEdits, opening }: Needs) {
  const tabPrefix = `${kind}:`
  // While a document is hidden the current tab is another's, which says nothing of the run that it shows.
  const askedRunId = computed<string | undefined>(
    before => props.frozenRunId ?? (props.active === false ? before : undefined),
  )

  function openAsked() {
    const assetId = props.activeId || props.initialId
    if (assetId) void opening.openAsset(assetId)
  }

  /** Closing a tab is how the user discards its edits, also of a document that is not the open one. */
  function followClosedTabs(ids: string[], idsBefore: string[]) {
    const closedIds = idsBefore.filter(id => !ids.includes(id))
    const hasLostItsTab = (doc.assetId || doc.draftId) && !doc.tab
    if (closedIds.length > 0 && (hasLostItsTab || closedIds.includes(opening.openingTabId))) opening.closeDocument()
    for (const id of closedIds.filter(id => id.startsWith(tabPrefix))) localEdits.discard(id.slice(tabPrefix.length))
  }

  /** `activeId` stays as it is when a closed tab is opened again, and while the user browses the library. */
  function openCurrentTab() {
    const tab = next.activeTab
    const isAsked = tab?.kind === kind && tab.resourceId === props.activeId
    if (isAsked && (opening.screen === 'library' || props.embedded)) openAsked()
  }

  watch(() => next.tabs.filter(tab => tab.kind === kind).map(tab => tab.id), followClosedTabs)
  watch([() => props.activeId, askedRunId], openAsked, { immediate: true })
  // After the host's render, which may still change `activeId` for the new tab.
  watch([() => next.activeTab, () => next.workspaceRequestVersion], openCurrentTab, { flush: 'post' })
  watch(
    () => props.embedded && props.active,
    isInWorkbench => isInWorkbench && openCurrentTab(),
  )
  // The agent has saved the draft that is shown.
  watch(
    () => (doc.draftId && doc.tab && !doc.tab.isDraft ? doc.tab.resourceId : undefined),
    assetId => assetId && opening.openAsset(assetId),
  )
}
