/** The door of the research replies: each reader gives a typed record or fails with words that a user can read. */
import { isRecord, numberOf, type UnknownRecord } from '@/utils/values'
import { entriesOf, malformed, recordOf } from '../listReply'
import type {
  AnalysisSnapshot,
  Capabilities,
  EquityChart,
  FactorBinding,
  ResearchAsset,
  ResearchListItem,
  ResearchListPage,
  ResearchShare,
  ResearchVersion,
  ResultField,
  ResultPage,
  SavedSource,
  SymbolKlines,
  ValidationReport,
} from '../records/research'
import { filled, needed } from '../shape'

/** A member has one kind in whichever research record it stands. */
const TextFields = `id run_id factor_id strategy_id tuning_id factor_version_id best_candidate_id title name description
  factor_title market code code_type factor_kind status execution_phase purpose objective created_at started_at
  finished_at updated_at deleted_at period_start period_end symbol field message token next_cursor`.split(/\s+/)
const NumberFields = 'source_revision config_revision version line offset total available_from'.split(' ')
const ObjectFields = 'params parameters parameters_draft current_version counts result'.split(' ')

function asText(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined
}

function asReport(value: unknown): ValidationReport | undefined {
  if (!isRecord(value)) return undefined
  const { diagnostics: sent, ...others } = value
  const report = readRecord(others, { status: '' })
  if (sent === undefined || sent === null) return report
  // A diagnostic is never dropped for its form: the report would then pass for a clean one.
  const diagnostics = [sent]
    .flat()
    .map(entry => readRecord(isRecord(entry) ? entry : { message: entry }, { message: '校验未通过' }))
  return { ...report, diagnostics }
}

function asBinding(value: unknown): FactorBinding | null {
  return isRecord(value) ? readRecord(value, { factor_id: '', factor_version_id: '' }) : null
}

const FieldReaders: [fields: string[], read: (value: unknown) => unknown][] = [
  [TextFields, asText],
  [NumberFields, numberOf],
  [ObjectFields, value => (isRecord(value) ? value : undefined)],
  [['validation', 'parameter_validation'], asReport],
  [['factor_binding'], asBinding],
]

/** A shallow copy in which every known member is of its kind or left out. `defaults` fill the gaps. */
export function readRecord<Defaults extends object>(reply: unknown, defaults?: Defaults): Defaults & UnknownRecord {
  if (!isRecord(reply)) throw malformed()
  const record = { ...reply }
  for (const [fields, read] of FieldReaders) {
    for (const field of fields.filter(name => name in reply)) {
      record[field] = read(reply[field])
      if (record[field] === undefined) delete record[field]
    }
  }
  return { ...defaults, ...record } as Defaults & UnknownRecord
}

/** The reply to a call that makes something may name it by the field of its kind alone. */
export function readIdentified(reply: unknown, ...idFields: string[]): UnknownRecord & { id: string } {
  const record = readRecord(reply)
  return { ...record, id: asText(idFields.map(field => record[field]).find(Boolean)) ?? '' }
}

/** A missing list is an empty one. An entry without an id could not be opened. */
export function readList<Item extends { id: string }>(
  reply: unknown,
  field: string,
  readItem: (item: UnknownRecord) => Item,
): Item[] {
  return entriesOf(readRecord(reply)[field] ?? [], entry => {
    const item = readItem(entry)
    return item.id ? item : null
  })
}

export function nextCursorOf(reply: unknown): string | null {
  return readRecord(reply, { next_cursor: '' }).next_cursor || null
}

export function readCapabilities(reply: unknown): Capabilities {
  const { markets, default_market } = recordOf(reply)
  return { markets: Array.isArray(markets) ? markets.map(String) : [], default_market: asText(default_market) }
}

function readListItem(reply: unknown): ResearchListItem {
  return readRecord(reply, { id: '', title: '', description: '', market: '' })
}

export function readListPage(reply: unknown, field: string): ResearchListPage {
  const page = { items: readList(reply, field, readListItem), next_cursor: nextCursorOf(reply) }
  const { counts } = readRecord(reply)
  if (!isRecord(counts)) return page
  const numbers = Object.entries(counts).map(([market, count]) => [market, numberOf(count)])
  return { ...page, counts: Object.fromEntries(numbers.filter(([, count]) => count !== undefined)) }
}

/** The next save would store the blank that stands in for an unreadable one of these. */
const EditedFields = ['code', 'title', 'description', 'parameters', 'parameters_draft', 'factor_binding']

function requireEditedFields(reply: unknown, record: UnknownRecord): void {
  const sent = recordOf(reply)
  const isLost = (field: string) => Boolean(sent[field]) && !record[field]
  if (EditedFields.some(isLost)) throw malformed()
}

/** Without its id and its revisions a document could not be saved safely, so it is not opened. */
export function readAsset(reply: unknown): ResearchAsset {
  const asset = readListItem(reply)
  const { source_revision, config_revision } = asset
  requireEditedFields(reply, asset)
  if (!asset.id) throw malformed()
  if (typeof source_revision !== 'number' || typeof config_revision !== 'number') throw malformed()
  return { ...asset, source_revision, config_revision }
}

export function readSavedSource(reply: unknown): SavedSource {
  const record = readRecord(reply)
  const { source_revision } = record
  if (typeof source_revision !== 'number') throw malformed()
  return { ...record, source_revision }
}

export function readVersion(reply: unknown): ResearchVersion {
  return readRecord(reply, { id: '', name: '', description: '' })
}

/** One that was asked for by its id. */
export function readWholeVersion(reply: unknown): ResearchVersion {
  const version = readVersion(reply)
  if (!version.id) throw malformed()
  return version
}

export function readSnapshot(reply: unknown): AnalysisSnapshot {
  return { name: '', ...readIdentified(reply, 'id', 'run_id') }
}

export function readKlines(reply: unknown): SymbolKlines {
  const klines = readRecord(reply, { symbol: '', name: '' })
  return { ...klines, bars: entriesOf(klines.bars ?? [], bar => bar) }
}

/** The list is missing while a run has nothing to tell. Something else in its place must not read as "no data". */
function readRunData(reply: unknown, listField: string): UnknownRecord {
  const record = readRecord(reply)
  if (!Array.isArray(record[listField] ?? [])) throw malformed()
  return record
}

/** An empty reply would be exported as a report without its curve. */
export const readEquityChart = needed(filled<EquityChart>(reply => readRunData(reply, 'points')))

/** The summary of the account is one record, not a list. */
export function readResultPage(reply: unknown, field: ResultField): ResultPage {
  return field === 'account_summary' ? readRecord(reply) : readRunData(reply, 'items')
}

export function readShare(reply: unknown): ResearchShare {
  const { token, result } = readRecord(reply, { token: '', result: {} })
  return { token, result }
}
