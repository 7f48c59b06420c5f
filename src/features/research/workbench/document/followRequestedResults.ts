import { watch } from 'vue'
import type { Tuning } from '../tuningPane/useTuning'
import type { Context } from '../core/context'
import type { Actions } from '../core/useActions'
import type { Runs } from '../resultsPane/useRuns'
import type { VersionPreview } from '../versions/useVersionPreview'
import type { OpenDocument } from './useOpenDocument'
import type { RequestedResult } from './useRequestedResult'

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  requested: RequestedResult
  runs: Runs
  tuning: Tuning
  preview: VersionPreview
}

/** Brings up what the document's tab asks for, once for each time that it is asked. */
export function followRequestedResults({ kind, next, doc, actions, requested, runs, tuning, preview }: Needs) {
  const openers = { tuning: tuning.openTuning, version: preview.previewVersion, run: runs.selectRun }
  let lastOpenedKey = ''

  function openResult() {
    const { type, id } = requested.result ?? {}
    if (!type || !id || !requested.isDue || !doc.assetId || actions.isBusy) return
    if (lastOpenedKey === `${type}:${id}`) return
    lastOpenedKey = `${type}:${id}`
    void openers[type](id)
  }

  function forgetLastOpened() {
    lastOpenedKey = ''
  }

  doc.onClose(forgetLastOpened)
  watch([() => requested.result, () => requested.isDue, () => actions.isBusy], ([result]) => {
    if (!result) forgetLastOpened()
    openResult()
  })
  // A link that is pressed again changes nothing in the tab, and the user may be looking at something else by now.
  watch(
    () => next.workspaceRequestVersion,
    () => {
      if (next.workspaceRequestKind !== kind) return
      forgetLastOpened()
      openResult()
    },
  )
}
