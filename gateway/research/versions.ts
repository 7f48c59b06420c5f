/** A version keeps the input of a successful run under a name. Strategies bind the versions of factors. */
import { fieldsOf, invalid, textField, type Fields } from '../core/body'
import { cursorParts, limitOf } from '../core/paging'
import { Refusal, type Call } from '../core/routes'
import { isoTime } from '../core/time'
import type { Area } from './area'
import { requireExpectedRevisions, restoreContent } from './assets/assets'
import { sourceRecord } from './assets/assetViews'
import { KindWords, RecordPaths, type Words } from './kinds'
import { backtestInputOf } from './runs/runRecords'
import { frozenOf } from './runs/runRoutes'
import { type Asset, type Entry, type ResearchState } from './state'

interface VersionNames {
  id?: string
  name: string
  description?: string
}

/**
 * Saves a run as the asset's next version and makes it the current one. A run must have succeeded
 * and can be saved once per asset. Every refusal comes before `state.add`, so a failed call leaves
 * nothing behind.
 */
export function addVersion(
  state: ResearchState,
  asset: Asset,
  run: Entry,
  names: VersionNames,
  at = Date.now(),
): Entry {
  const frozen = frozenOf(run, asset)
  // Serves both the check for duplicates and the numbering: with two earlier versions, the new one
  // is number 3.
  const earlier = state.historyOf(asset, 'version')
  if (run.value.status !== 'succeeded') throw new Refusal(422, 'version_run_not_succeeded', '只有成功运行才能保存版本')
  if (earlier.some(version => version.value.run_id === run.id)) {
    throw new Refusal(409, 'version_run_already_saved', '该运行已保存为版本')
  }

  const words = KindWords[asset.kind]
  // The empty description stands in when `names` has none. The code and parameters come from the
  // run's frozen input, not from the asset, which may have been edited since; market, code type
  // and title are the asset's present ones.
  const fields = {
    description: '',
    ...names,
    [words.ownerField]: asset.id,
    run_id: run.id,
    version: earlier.length + 1,
    title: `${asset.title} · ${names.name}`,
    created_at: isoTime(at),
    market: asset.market,
    code: frozen.code,
    code_type: asset.codeType,
    parameters: frozen.parameters,
    ...(asset.kind === 'factor' ? { factor_title: asset.title } : { factor_binding: frozen.binding }),
  }
  const version = state.add(asset.userId, words.version, fields, frozen)
  asset.currentVersionId = version.id
  return version
}

/**
 * Gives what is needed to backtest a saved strategy version: which version it is, the strategy's
 * title when it was frozen, and the input. A version without frozen input can't be run and is
 * refused as an invalid `version_id`.
 */
export function strategyVersionOf(state: ResearchState, userId: number, id: string) {
  const { value, frozen } = state.ownEntry(userId, 'strategy_version', id)
  if (!frozen) throw invalid('version_id')
  return {
    binding: { strategy_id: frozen.asset.id, version_id: id, version: Number(value.version) },
    strategyName: frozen.asset.title,
    input: backtestInputOf(state, frozen),
  }
}

export type StrategyVersion = ReturnType<typeof strategyVersionOf>

function limitedText(fields: Fields, name: string, maxLength: number): string {
  const text = textField(fields, name)
  // Spreading counts code points rather than UTF-16 units, so an emoji stored as two units counts
  // as one character.
  if ([...text].length > maxLength) throw invalid(name)
  return text
}

/**
 * Leaves out the code and parameters, which a list doesn't need; the route for a single version
 * sends them. Depending on the kind, either the factor fields or `strategy_id` stay undefined.
 */
function versionRow({ id, value }: Entry) {
  const { version, name, description, created_at, market, factor_id, factor_title, strategy_id } = value
  return { id, version, name, description, created_at, market, factor_id, factor_title, strategy_id }
}

export function serveVersions({ routes, ledger, state }: Area, words: Words): void {
  const path = `${words.assets}/:id/versions`
  const writable = ({ user, params }: Call) => state.writableAsset(user.id, words.kind, params.id)
  const versionOf = ({ user, params }: Call) => state.ownEntry(user.id, words.version, params.version)

  routes.add('GET', `${RecordPaths[words.version]}/:version`, call => versionOf(call).value)
  routes.add('GET', path, ({ user, params }) => ({
    versions: state.historyOf(state.ownAsset(user.id, words.kind, params.id), 'version').map(versionRow),
  }))

  ledger.addOnce(path, call => {
    // A body without a description is read as one with an empty description.
    const fields = { description: '', ...fieldsOf(call.body) }
    const names = { name: limitedText(fields, 'name', 120), description: limitedText(fields, 'description', 2000) }
    // A name made up of spaces alone is refused too, though a name that passes is kept with its
    // outer spaces.
    if (!names.name.trim()) throw new Refusal(422, 'version_name_required', '版本名称不能为空')
    const run = state.ownEntry(call.user.id, words.run, textField(fields, 'run_id'))
    return addVersion(state, writable(call), run, names).value
  })

  ledger.addOnce(`${path}/:version/restore`, call => {
    const asset = writable(call)
    // Checked before the content is replaced, so that a restore based on outdated revisions
    // doesn't overwrite newer edits.
    requireExpectedRevisions(call.body, asset)
    restoreContent(state, asset, frozenOf(versionOf(call), asset))
    // Set after the restore, so the asset points at the version whose content it now holds.
    asset.currentVersionId = call.params.version
    return sourceRecord(state, asset)
  })
}

export function serveBindableVersions({ routes, state }: Area): void {
  routes.add('GET', 'factor-versions', ({ user, query }) => {
    const wanted = (query.get('q') ?? '').trim().toLowerCase()
    // Without a `market` in the query, each factor's market is compared with itself and passes.
    // The title is the factor's present one, laid over the one saved with the version. Title and
    // name are joined by a line break, so a one-line search can't match across the two.
    const found = state
      .assetsOf(user.id, 'factor')
      .filter(factor => !factor.isMachineLearning && factor.market === (query.get('market') ?? factor.market))
      .flatMap(factor =>
        state.historyOf(factor, 'version').map(version => ({ ...versionRow(version), factor_title: factor.title })),
      )
      .filter(({ factor_title, name }) => `${factor_title}\n${name}`.toLowerCase().includes(wanted))
    // The cursor is an offset into the filtered list. With 120 matches and pages of 50, the first
    // page gives `from-50`, the second `from-100`, and the third ends past the list and gives
    // null.
    const offset = Number(cursorParts(query, 'cursor', /^from-(\d+)$/)?.[0] ?? 0)
    const end = offset + limitOf(query, 50)
    return { versions: found.slice(offset, end), next_cursor: end < found.length ? `from-${end}` : null }
  })
}
