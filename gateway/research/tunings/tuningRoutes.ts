/*
 * Serves the reading, cancelling, rerunning and applying of tunings, for factors or strategies
 * according to the `words` given. Each request finds its batch among the user's own entries, and
 * the asset to write through the owner id in the batch's value. Starting and playing a tuning is
 * left to `startTuning`; changes made here reach it, or the stream's subscribers, through the
 * shared batch entry.
 */
import { fieldsOf, textField } from '../../core/body'
import { Refusal, type Call } from '../../core/routes'
import type { Area } from '../area'
import { freeze, refusalToRun, requireExpectedRevisions, restoreContent } from '../assets/assets'
import { RecordPaths, type Words } from '../kinds'
import { historyRow } from '../runs/runRoutes'
import { hasEnded, requestCancel } from '../runs/runs'
import { valueOf } from '../state'
import { publishFields } from '../streams'
import { candidateIdOf } from './candidates'
import { candidateRuns, startTuning } from './tunings'

/** The app starts no tuning itself: it asks the agent for one. */
export function serveTunings(area: Area, words: Words): void {
  const { routes, ledger, state } = area
  const path = `${RecordPaths[words.tuning]}/:id`
  const batchOf = ({ user, params }: Call) => state.ownEntry(user.id, words.tuning, params.id)
  const assetOf = (call: Call) =>
    state.writableAsset(call.user.id, words.kind, String(batchOf(call).value[words.ownerField]))

  routes.add('GET', `${words.assets}/:id/tunings`, ({ user, params }) => ({
    tunings: state.historyOf(state.ownAsset(user.id, words.kind, params.id), 'tuning').map(historyRow),
  }))
  routes.add('GET', path, call => valueOf(batchOf(call)))

  // Answers at once. A tuning in play looks at `cancel_requested` on its next beat and winds down
  // from there.
  routes.add('POST', `${path}/cancel`, call => {
    requestCancel(batchOf(call))
    return valueOf(batchOf(call))
  })

  ledger.addOnce(`${path}/rerun`, call => {
    const asset = assetOf(call)
    if (!hasEnded(batchOf(call))) throw new Refusal(409, 'tuning_not_finished', '调优任务尚未结束')
    const refusal = refusalToRun(asset)
    if (refusal) throw refusal
    // Freezes the asset as it stands now, so a rerun tries the present source and not the input of
    // the old batch.
    return startTuning(area, freeze(asset)).value
  })

  ledger.addOnce(`${path}/apply`, call => {
    const [batch, asset] = [batchOf(call), assetOf(call)]
    // Must come before `candidateRuns`: a past tuning adds its runs to the state when it is first
    // read.
    const { status, apply } = valueOf(batch)
    const idField = words.kind === 'factor' ? 'trial_id' : 'candidate_id'
    const id = textField(fieldsOf(call.body), idField)
    const run = candidateRuns(state, batch).find(candidate => candidateIdOf(candidate) === id)
    if (apply) throw new Refusal(409, 'tuning_already_applied', '该调优任务已应用过候选参数')
    if (status !== 'succeeded' || run?.value.status !== 'succeeded' || !run.frozen) {
      throw new Refusal(422, 'candidate_not_applicable', '该候选不能应用')
    }
    // The last check before anything is written, so a refused request leaves both asset and batch
    // as they were.
    requireExpectedRevisions(call.body, asset)

    restoreContent(state, asset, run.frozen)
    // This mark is what makes a second apply fail with 409.
    publishFields(batch, { apply: { status: 'applied', [idField]: id } })
    return batch.value
  })
}
