/*
 * Turns search hits and slash commands into the titled groups of rows that the suggestion menu
 * shows. Each hit becomes at most one reference row, its shape chosen by the fields the hit
 * carries, and a row that yields no reference link is dropped. For a mention the rows stay
 * together in one group; for a slash they are split by skill source and the matching commands go
 * in front. Hits are untyped records, so their fields are checked or converted before they reach a
 * row.
 */
import type { AssetKind } from '@/services/api/records/references'
import { filledText, hasOwn, ownValue, textOf, type UnknownRecord } from '@/utils/values'
import { formatReferenceLink, type Reference } from '../model/referenceLinks'
import type { ReferenceTrigger } from './referenceTrigger'
import type { SlashCommand } from './types'

interface RowLook {
  /**
   * Prefixed with the sort of row ("skill:", "workspace:", "asset:", "command:"), so the same path
   * or name in two sorts gives two different keys.
   */
  key: string
  title: string
  detail: string
  icon: string
  typeLabel?: string
  /** Of a file: its type's glyph is drawn in place of the icon. */
  filePath?: string
}

interface ReferenceRow extends RowLook {
  type: 'reference'
  reference: Reference
  skill: boolean
  source?: string
}

interface CommandRow extends RowLook {
  type: 'command'
  command: SlashCommand
}

export type SuggestionRow = ReferenceRow | CommandRow

interface SuggestionGroup {
  /** The accessible name. */
  name: string
  showsTitle: boolean
  rows: SuggestionRow[]
}

/**
 * Also the list of accepted kinds: `rowOfHit` takes an asset only if its kind is a key here. The
 * Record type makes the compiler ask for a label whenever AssetKind grows.
 */
const SuggestionKindLabels: Record<AssetKind, string> = {
  factor: '因子',
  factor_analysis: '因子分析',
  factor_tuning: '调优批次',
  factor_version: '因子版本',
  strategy: '策略',
  strategy_backtest: '策略回测',
  strategy_tuning: '策略调优',
}

const AssetMarketLabels = { stock: '股票', etf: 'ETF', future: '期货', hk: '港股', us: '美股' }

/**
 * A status without an entry is shown as it came, while an unlisted market is left out of the
 * detail.
 */
const AssetStatusLabels = {
  valid: '校验通过',
  invalid: '校验未通过',
  pending: '待校验',
  queued: '排队中',
  running: '运行中',
  succeeded: '成功',
  failed: '失败',
  cancelled: '已取消',
}

/**
 * The order of the groups in the slash menu. A hit from a source that is not listed here appears
 * in no slash group.
 */
const SkillGroups = [
  { source: 'official_skill', name: 'MirtSkills' },
  { source: 'personal_skill', name: 'CustomSkills' },
]

function skillRow(hit: UnknownRecord, source: string, path: string): ReferenceRow {
  // "Skills/CustomSkills/我的/SKILL.md" reversed has "SKILL.md" at 0 and "我的" at 1, so the folder
  // becomes the title and the hit's own name is ignored. A path without a folder falls back to
  // that name.
  const folder = source === 'personal_skill' ? path.split('/').reverse()[1] : ''
  const title = folder || (textOf(hit.name) ?? '')
  return {
    type: 'reference',
    key: `skill:${source}:${path}`,
    title,
    detail: filledText(hit.description) ?? path,
    icon: 'book-open',
    source,
    reference: { kind: 'file', path, name: title },
    skill: true,
  }
}

function entryRow(hit: UnknownRecord, kind: 'file' | 'directory', path: string): ReferenceRow {
  const name = textOf(hit.name) ?? ''
  return {
    type: 'reference',
    key: `workspace:${path}`,
    title: name,
    detail: path,
    ...(kind === 'directory' ? { icon: 'folder', typeLabel: '文件夹' } : { icon: 'file-text', filePath: path }),
    reference: { kind, path, name },
    skill: false,
  }
}

function assetRow(hit: UnknownRecord, kind: AssetKind, id: string): ReferenceRow {
  const title = textOf(hit.title) ?? ''
  const status = textOf(hit.status) ?? ''
  const typeLabel = SuggestionKindLabels[kind]
  const market = ownValue(AssetMarketLabels, textOf(hit.market) ?? '')
  return {
    type: 'reference',
    key: `asset:${kind}:${id}`,
    title,
    detail: [typeLabel, market, ownValue(AssetStatusLabels, status) ?? status].filter(Boolean).join(' · '),
    icon: kind.startsWith('factor') ? 'atom' : 'sparkles',
    typeLabel,
    reference: { kind, id, title },
    skill: false,
  }
}

function rowOfHit(hit: UnknownRecord): ReferenceRow | undefined {
  const { source, path, type, kind, id } = hit
  // Tested before the type: a hit with both a path and a source is a skill, whatever its type
  // says.
  if (typeof path === 'string' && typeof source === 'string') return skillRow(hit, source, path)
  if (typeof path === 'string' && (type === 'file' || type === 'directory')) return entryRow(hit, type, path)
  // An own key is required because names such as "constructor" are inherited by plain objects.
  // This check is also what justifies the cast to AssetKind below.
  const isAsset = typeof kind === 'string' && hasOwn(SuggestionKindLabels, kind) && typeof id === 'string'
  return isAsset ? assetRow(hit, kind as AssetKind, id) : undefined
}

export const linkOfRow = (row: ReferenceRow) => formatReferenceLink(row.reference, row.title, row.skill)

/** None for a hit that could not be written as a link. */
function suggestionRow(hit: UnknownRecord): ReferenceRow[] {
  // The link is built here only to see whether there is one; an empty array lets `flatMap` drop
  // the hit.
  const row = rowOfHit(hit)
  return row && linkOfRow(row) ? [row] : []
}

function commandRows(commands: readonly SlashCommand[], query: string): CommandRow[] {
  // The query comes without its "/", hence the `slice(1)` on the name. The name has to start with
  // the query, while label and description may hold it anywhere. An empty query matches every
  // command, and disabled ones are kept as rows.
  const wanted = query.toLowerCase()
  const matches = ({ name, label, description }: SlashCommand) =>
    name.slice(1).toLowerCase().startsWith(wanted) ||
    [label, description].some(text => text.toLowerCase().includes(wanted))

  return commands.filter(matches).map(command => ({
    type: 'command',
    key: `command:${command.name}`,
    title: command.label,
    detail: command.description,
    icon: command.icon,
    command,
  }))
}

export function suggestionGroups(
  { kind, query, leadingSlashToken }: ReferenceTrigger,
  hits: readonly UnknownRecord[],
  commands: readonly SlashCommand[],
): SuggestionGroup[] {
  const rows = hits.flatMap(suggestionRow)
  // Commands are offered only when the slash token is the whole input: "/ne" can list them, "看
  // /ne" lists skills alone.
  const groups: SuggestionGroup[] =
    kind === 'mention'
      ? [{ name: '工作区引用', showsTitle: false, rows }]
      : [
          { name: '可用命令', showsTitle: false, rows: leadingSlashToken ? commandRows(commands, query) : [] },
          ...SkillGroups.map(({ source, name }) => ({
            name,
            showsTitle: true,
            rows: rows.filter(row => row.source === source),
          })),
        ]
  // With a bare "/" the titled skill groups stay even when empty, so their headings show. Once
  // something is typed, a group without rows disappears.
  return groups.filter(group => group.rows.length > 0 || (group.showsTitle && query === ''))
}
