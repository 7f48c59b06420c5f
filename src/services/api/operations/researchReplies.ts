/** The door of the research replies: each reader gives a typed record or fails with words that a user can read. */
import { isRecord, recordsIn, type UnknownRecord } from '@/utils/values'
import { malformed } from '../listReply'
import type {
  AnalysisSnapshot,
  FactorBinding,
  ResearchAsset,
  ResearchListItem,
  ResearchListPage,
  ResearchShare,
  ResearchVersion,
  SavedSource,
  SymbolKlines,
  ValidationReport,
} from '../records/research'

/** A member has one kind in whichever research record it stands. */
const TextFields = `id run_id factor_id strategy_id tuning_id factor_version_id best_candidate_id title name description
  factor_title market code code_type factor_kind status execution_phase purpose objective created_at started_at
  finished_at updated_at deleted_at period_start period_end symbol field message token next_cursor`.split(/\s+/)
const NumberFields = 'source_revision config_revision version line offset total available_from'.split(' ')
const ObjectFields = 'params parameters parameters_draft current_version counts result'.split(' ')

function asText(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined
}

function asNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

function asReport(value: unknown): ValidationReport | undefined {
  if (!isRecord(value)) return undefined
  const report = readRecord(value, { status: '' })
  if (!Array.isArray(value.diagnostics)) return report
  // A diagnostic is never dropped for its form: the report would then pass for a clean one.
  const diagnostics = value.diagnostics.map(entry =>
    readRecord(isRecord(entry) ? entry : { message: entry }, { message: '' }),
  )
  return { ...report, diagnostics }
}

function asBinding(value: unknown): FactorBinding | null {
  return isRecord(value) ? readRecord(value, { factor_id: '', factor_version_id: '' }) : null
}

const FieldReaders: [fields: string[], read: (value: unknown) => unknown][] = [
  [TextFields, asText],
  [NumberFields, asNumber],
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

export function readList<Item>(reply: unknown, field: string, readItem: (item: UnknownRecord) => Item): Item[] {
  const list = readRecord(reply)[field] ?? []
  if (!Array.isArray(list)) throw malformed()
  return recordsIn(list).map(item => readItem(item))
}

export function nextCursorOf(reply: unknown): string | null {
  return readRecord(reply, { next_cursor: '' }).next_cursor || null
}

function readListItem(reply: unknown): ResearchListItem {
  return readRecord(reply, { id: '', title: '', description: '', market: '' })
}

export function readListPage(reply: unknown, field: string): ResearchListPage {
  const page = { items: readList(reply, field, readListItem), next_cursor: nextCursorOf(reply) }
  const { counts } = readRecord(reply)
  if (!isRecord(counts)) return page
  const numbers = Object.entries(counts).map(([market, count]) => [market, asNumber(count)])
  return { ...page, counts: Object.fromEntries(numbers.filter(([, count]) => count !== undefined)) }
}

/** Without its revisions a document could not be saved safely, so it is not opened. */
export function readAsset(reply: unknown): ResearchAsset {
  const asset = readListItem(reply)
  const { source_revision, config_revision } = asset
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

export function readSnapshot(reply: unknown): AnalysisSnapshot {
  return readRecord(reply, { id: '', name: '' })
}

export function readKlines(reply: unknown): SymbolKlines {
  return { ...readRecord(reply, { symbol: '', name: '' }), bars: readList(reply, 'bars', bar => bar) }
}

export function readShare(reply: unknown): ResearchShare {
  const { token, result } = readRecord(reply, { token: '', result: {} })
  return { token, result }
}
