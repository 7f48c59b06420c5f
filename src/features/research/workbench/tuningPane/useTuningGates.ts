/*
 * Derives two reactive answers from the open document, its editing, its saving and its runs: the
 * message that blocks a new tuning, and whether a result can be applied. Both rest on one chain of
 * checks in which the first failing one supplies the message, so an empty string means no
 * obstacle. The values follow the state passed in, and nothing is stored here.
 */
import { computed, reactive } from 'vue'
import type { Context } from '../core/context'
import type { Actions } from '../core/useActions'
import type { OpenDocument } from '../document/useOpenDocument'
import type { Conflicts } from '../editing/useConflicts'
import type { Editing } from '../editing/useEditing'
import type { Saving } from '../editing/useSaving'
import type { Runs } from '../resultsPane/useRuns'
import type { Panes } from '../layout/usePanes'
import { invalidReason, unsavedReason } from './tuningObstacles'

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  panes: Panes
  editing: Editing
  conflicts: Conflicts
  saving: Saving
  runs: Runs
}

export type TuningGates = ReturnType<typeof useTuningGates>

/** Whether the document is in a state to be tuned, or to take a tuning's result. */
export function useTuningGates({ kind, isShown, doc, actions, panes, editing, conflicts, saving, runs }: Needs) {
  // The first match returns, so a read-only asset in a hidden view is reported as read-only and
  // not as hidden.
  const reasonNotToAct = computed(() => {
    if (!doc.asset) return '请先打开一个可编辑的资产。'
    if (!doc.isEditable) return '当前资产只读，无法启动调优。'
    if (!isShown()) return '当前研究视图未激活。'
    if (!panes.isTuningVisible) return '请先切换到调优结果视图。'
    return unsavedReason({
      isBusy: actions.isBusy || saving.isSaving,
      isSourceDirty: editing.isSourceDirty,
      isConfigDirty: editing.isConfigDirty,
      hasConflict: conflicts.hasConflict,
      hasSaveError: saving.saveError !== '',
    })
  })
  // The asset's own validity is looked at only once nothing else stands in the way. A strategy
  // needs this for canApply too, while other kinds can take a result into an asset that is still
  // invalid.
  const reasonNotReady = computed(() => reasonNotToAct.value || (doc.asset ? invalidReason(doc.asset) : ''))

  return reactive({
    /** Empty when a tuning can be asked for. */
    blockReason: computed(
      () => reasonNotReady.value || (runs.isAnalysisRunning ? '因子分析正在运行，请结束后再启动调优。' : ''),
    ),
    /** Also whether a batch can be run again. */
    canApply: computed(() => !(kind === 'strategy' ? reasonNotReady : reasonNotToAct).value),
  })
}
