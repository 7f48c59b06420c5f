/*
 * Decides which buttons a run gets and which of them can be pressed. Some conditions remove a
 * button, as `frozen` does with restoring and saving a version, while others leave it in place but
 * disabled. The flags are worked out first and the list is then filled in display order, so the
 * order of the pushes matters.
 */
import type { ResearchAssetKind, ResearchRun } from '@/services/api/records/research'
import { isNonTuningRun, isRestorableRun } from '../results/runIdentity'

export type RunActionId = 'restore' | 'version' | 'reference' | 'share'

interface RunAction {
  id: RunActionId
  icon: string
  label: string
  isEnabled: boolean
}

interface RunSituation {
  kind: ResearchAssetKind
  run: ResearchRun
  assetId: string
  pending?: boolean
  readOnly?: boolean
  historical?: boolean
  frozen?: boolean
}

const Labels = {
  factor: { reference: '引用分析', share: '分享因子分析结果' },
  strategy: { reference: '引用回测', share: '分享策略回测结果' },
}
/**
 * Failed and cancelled runs count as well: a reference needs an analysis that has ended, not one
 * that succeeded.
 */
const EndedAnalysisStatuses = ['succeeded', 'failed', 'cancelled']

/** The icon buttons that are offered for a run, in order. */
export function runActions({ kind, run, assetId, pending, readOnly, historical, frozen }: RunSituation): RunAction[] {
  const isOwnSuccess = run.status === 'succeeded' && isNonTuningRun(run)
  // The empty assetId is ruled out first, so isRestorableRun is not asked about a run without a
  // chosen asset.
  const canRestore = assetId !== '' && isRestorableRun(kind, run, assetId) && !readOnly && !pending
  // A strategy run can be referenced in any status, a factor run only once it has ended. A missing
  // status becomes '', which is not in the list.
  const canReference = !pending && (kind === 'strategy' || EndedAnalysisStatuses.includes(run.status ?? ''))

  const actions: RunAction[] = []
  if (!frozen) {
    actions.push({ id: 'restore', icon: 'copy', label: '覆盖当前配置', isEnabled: canRestore })
    // Stricter than restoring: a historical run that succeeded may still be restored, but not
    // saved as a version.
    actions.push({
      id: 'version',
      icon: 'save',
      label: '保存为版本',
      isEnabled: canRestore && isOwnSuccess && !historical,
    })
  }
  actions.push({ id: 'reference', icon: 'chat', label: Labels[kind].reference, isEnabled: canReference })
  // Sharing is left out rather than disabled when it does not apply, so its isEnabled can be a
  // constant true.
  if (run.id && isOwnSuccess && !pending) {
    actions.push({ id: 'share', icon: 'share', label: Labels[kind].share, isEnabled: true })
  }
  return actions
}
