import { fieldsOf, invalid, textField, type Fields } from '../../core/body'
import { cursorParts, limitOf } from '../../core/paging'
import { Refusal, type Call } from '../../core/routes'
import type { Market } from '../../prices/instruments'
import type { Area } from '../area'
import type { Words } from '../kinds'
import type { Asset, Binding, ResearchState } from '../state'
import { addAsset, requireRevision, saveSettings, saveSource } from './assets'
import { assetRecord, assetSummary, sourceRecord } from './assetViews'

export const Markets: readonly Market[] = ['stock', 'etf', 'future']
const MaxTitleLengths = { factor: 200, strategy: 120 }

function libraryPage(state: ResearchState, words: Words, { user, query }: Call) {
  const wanted = (query.get('q') ?? '').trim().toLowerCase()
  const matching = state
    .assetsOf(user.id, words.kind)
    .filter(({ title, description, code }) => `${title}\n${description}\n${code}`.toLowerCase().includes(wanted))
    .filter(asset => query.get('bindable_only') !== 'true' || state.historyOf(asset, 'version').length > 0)
  const inMarket = (market: string | null) => matching.filter(asset => !market || asset.market === market)

  const before = Number(cursorParts(query, 'cursor', /^before-(\d+)$/)?.[0] ?? Infinity)
  const rest = inMarket(query.get('market')).filter(asset => asset.updatedAt < before)
  const page = rest.slice(0, limitOf(query, 24))
  const counts = Object.fromEntries(Markets.map(market => [market, inMarket(market).length]))
  return {
    [words.assets]: page.map(asset => assetSummary(state, asset)),
    ...(query.get('include_counts') !== 'false' && { counts: { all: matching.length, ...counts } }),
    next_cursor: rest.length > page.length ? `before-${page[page.length - 1].updatedAt}` : null,
  }
}

function titleOf(fields: Fields, { kind, noun }: Words, others: Asset[]): string {
  const title = textField(fields, 'title')
  if (!title.trim()) throw new Refusal(422, 'title_required', `${noun}名称不能为空`)
  if (title !== title.trim()) throw new Refusal(422, 'title_invalid', `${noun}名称首尾不能有空格`)
  if ([...title].length > MaxTitleLengths[kind]) throw new Refusal(422, 'title_invalid', `${noun}名称过长`)
  if (others.some(other => other.title === title))
    throw new Refusal(409, `${kind}_name_conflict`, `该${noun}名称已存在`)
  return title
}

function bindingOf(state: ResearchState, asset: Asset, sent: unknown): Binding | null {
  if (sent === undefined) return asset.binding
  if (sent === null) return null
  const version = state.ownEntry(asset.userId, 'factor_version', textField(fieldsOf(sent), 'factor_version_id'))
  if (version.value.market !== asset.market) throw new Refusal(422, 'factor_market_mismatch', '只能绑定同一市场的因子')
  return { factor_id: String(version.value.factor_id), factor_version_id: version.id }
}

export function serveAssets({ routes, ledger, state }: Area, words: Words): void {
  const { kind, assets } = words
  const readable = ({ user, params }: Call) => state.ownAsset(user.id, kind, params.id)
  const writable = ({ user, params }: Call) => state.writableAsset(user.id, kind, params.id)

  function create({ user, body }: Call) {
    const fields = { description: '', code: '', code_type: 'python', ...fieldsOf(body) } as Fields
    const market = Markets.find(known => known === fields.market)
    if (!market) throw invalid('market')
    const others = state.assetsOf(user.id, kind)
    const draftId = fields.draft_id === undefined ? undefined : textField(fields, 'draft_id')
    const savedBefore = others.find(other => draftId !== undefined && other.draftId === draftId)
    if (savedBefore) return sourceRecord(state, savedBefore)

    const asset = addAsset(state, user.id, {
      kind,
      market,
      draftId,
      title: titleOf(fields, words, others),
      description: textField(fields, 'description'),
      code: textField(fields, 'code'),
      codeType: textField(
        fields,
        'code_type',
        kind === 'factor' ? /^(python|formula)$/ : /^python$/,
      ) as Asset['codeType'],
    })
    return sourceRecord(state, asset)
  }

  function patch(call: Call) {
    const asset = writable(call)
    requireRevision(call.body, 'base_config_revision', asset.configRevision)
    const { title, description, parameters } = asset
    const fields: Fields = { title, description, parameters_draft: parameters, ...fieldsOf(call.body) }
    const others = state.assetsOf(asset.userId, kind).filter(other => other !== asset)
    saveSettings(state, asset, {
      title: titleOf(fields, words, others),
      description: textField(fields, 'description'),
      parameters: fieldsOf(fields.parameters_draft, 'parameters_draft'),
      binding: kind === 'strategy' ? bindingOf(state, asset, fields.factor_binding) : null,
    })
    return assetRecord(state, asset)
  }

  function putSource(call: Call) {
    const asset = writable(call)
    requireRevision(call.body, 'base_source_revision', asset.sourceRevision)
    saveSource(state, asset, textField(fieldsOf(call.body), 'code'))
    return sourceRecord(state, asset)
  }

  routes.add('GET', assets, call => libraryPage(state, words, call))
  routes.add('GET', `${assets}/:id`, call => assetRecord(state, readable(call)))
  routes.add('GET', `${assets}/:id/source`, call => sourceRecord(state, readable(call)))
  ledger.addOnce(assets, create)
  ledger.addOnce(`${assets}/:id/source`, putSource, 'PUT')
  // The settings of a factor come without a request id, so a repeated save meets its own revision.
  if (kind === 'factor') routes.add('PATCH', `${assets}/:id`, patch)
  else ledger.addOnce(`${assets}/:id`, patch, 'PATCH')
  routes.add('DELETE', `${assets}/:id`, call => {
    if (!readable(call).deletedAt) writable(call).deletedAt = Date.now()
  })
}
