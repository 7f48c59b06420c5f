import { computed, watch } from 'vue'
import type { Tuning } from '../batches/useTuning'
import type { Context } from '../core/context'
import type { Actions } from '../core/useActions'
import type { Runs } from '../execution/useRuns'
import type { VersionPreview } from '../versions/useVersionPreview'
import type { Navigation } from './useNavigation'
import type { OpenDocument } from './useOpenDocument'

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  navigation: Navigation
  runs: Runs
  tuning: Tuning
  preview: VersionPreview
}

/** Brings up the tuning, version or run that the document's tab or a link asks for, each once. */
export function followRequestedTargets({ props, next, doc, actions, navigation, runs, tuning, preview }: Needs) {
  const initialAssetId = props.initialId || props.activeId
  const openers = { tuning: tuning.openTuning, version: preview.previewVersion, run: runs.selectRun }
  let lastTargetKey = ''

  const target = computed(() => {
    const tab = doc.tab?.id === next.currentTabId ? doc.tab : undefined
    const isLinked = doc.assetId === (props.initialId || initialAssetId)
    const link = isLinked && doc.assetId !== navigation.parametersAssetId() ? props : undefined
    const requests = [
      ['tuning', tab?.requestedTuningId],
      ['version', tab?.requestedVersionId],
      ['run', tab?.requestedRunId],
      ['tuning', link?.initialTuningId],
      ['version', link?.initialVersionId],
      ['run', link?.initialRunId],
    ] as const
    return requests.find(([, id]) => id)
  })

  function openTarget() {
    if (props.active === false || !doc.assetId || doc.isFrozen || actions.isBusy) return
    const [type, id] = target.value ?? []
    if (!type || !id || lastTargetKey === `${type}:${id}`) return
    lastTargetKey = `${type}:${id}`
    void openers[type](id)
  }

  doc.onClose(() => (lastTargetKey = ''))
  // Once the tab has withdrawn its request, the same one counts as new.
  watch(
    () => Boolean(doc.tab?.requestedTuningId || doc.tab?.requestedVersionId || doc.tab?.requestedRunId),
    isRequested => !isRequested && (lastTargetKey = ''),
  )
  watch([target, () => props.active, () => actions.isBusy], openTarget)

  return { isRunRequested: () => props.active !== false && target.value?.[0] === 'run' }
}
