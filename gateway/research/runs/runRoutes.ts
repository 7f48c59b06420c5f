import { Refusal, type Call } from '../../core/routes'
import type { Area } from '../area'
import { freeze, refusalToRun, requireExpectedRevisions, restoreContent } from '../assets/assets'
import { sourceRecord } from '../assets/assetViews'
import { RecordPaths, type Words } from '../kinds'
import type { Asset, Entry, Frozen } from '../state'
import { runRecord } from './runRecords'
import { requestCancel, startRun } from './runs'

export function historyRow({ id, value }: Entry) {
  const { status, created_at, started_at, finished_at } = value
  return { id, status, created_at, started_at, finished_at }
}

/** The frozen input of one of the asset's own runs or versions. */
export function frozenOf({ frozen, value }: Entry, asset: Asset): Frozen {
  if (frozen?.asset === asset && !value.tuning_id) return frozen
  throw new Refusal(422, 'research_owner_mismatch', '该记录不属于当前文档')
}

export function serveRuns(area: Area, words: Words): void {
  const { routes, ledger, state } = area
  const ownRuns = `${words.assets}/:id/${words.ownRuns}`
  const path = `${RecordPaths[words.run]}/:run`
  const runOf = ({ user, params }: Call) => state.ownEntry(user.id, words.run, params.run)

  routes.add('GET', ownRuns, ({ user, params }) => ({
    runs: state.historyOf(state.ownAsset(user.id, words.kind, params.id), 'run').map(historyRow),
  }))
  routes.add('GET', path, call => runRecord(runOf(call)))

  ledger.addOnce(ownRuns, ({ user, params, body }) => {
    const asset = state.writableAsset(user.id, words.kind, params.id)
    requireExpectedRevisions(body, asset)
    const refusal = refusalToRun(asset)
    if (refusal) throw refusal
    return { run_id: startRun(area, freeze(asset)).id }
  })

  routes.add('POST', `${path}/cancel`, call => {
    requestCancel(runOf(call))
    return runRecord(runOf(call))
  })

  ledger.addOnce(`${ownRuns}/:run/restore`, call => {
    const asset = state.writableAsset(call.user.id, words.kind, call.params.id)
    requireExpectedRevisions(call.body, asset)
    restoreContent(state, asset, frozenOf(runOf(call), asset))
    return sourceRecord(state, asset)
  })
}

/** Snapshots are a thing of the past: an old analysis may carry the name of one, but none are made any more. */
export function serveSnapshots({ routes, state }: Area): void {
  routes.add('GET', 'factors/:id/analysis-snapshots', ({ user, params }) => ({
    snapshots: state
      .historyOf(state.ownAsset(user.id, 'factor', params.id), 'run')
      .filter(run => run.value.snapshot_name)
      .map(({ id, value }) => ({ id: `5e${id.slice(2)}`, name: value.snapshot_name, run_id: id })),
  }))
}
