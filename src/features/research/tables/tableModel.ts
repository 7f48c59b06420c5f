/** Turns rows of any shape into the columns and cell texts of a table. */
import { NO_VALUE } from '@/utils/text'
import { isRecord, ownValue, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { toneOf, type Tone } from '../results/format/colors'
import { fieldLabel, indicatorLabel } from '../results/format/labels'
import { trimmedText, valueText } from '../results/format/looseValues'
import { priceText } from '../results/format/numberText'
import { formatResearchTime } from '../results/format/researchTime'
import { formatResearchValue } from '../results/format/researchValue'

/** "verbatim" is for the user's own files, whose heads and cells no rule of research may touch. */
export type TablePresentation = 'strategy-symbols' | 'strategy-trades' | 'verbatim'

/**
 * One column serves both shapes of row: lists are read by position, records by key.
 */
export interface TableColumn {
  key: string
  /** Finds the cell in a row that is a list. Two columns of a file may have one name. */
  position: number
  label: string
}

interface TableCell {
  text: string
  tone: Tone
}

const HiddenColumns = [
  'user_id',
  'owner',
  'attempt',
  'attempt_id',
  'protocol',
  'cursor',
  'base_cursor',
  'result_persistence',
  'source_seq',
]
/**
 * Written as plain text and never set as figures, even when they consist of digits.
 */
const IdentifierColumns = ['order_id', 'trade_id']
const AmountColumns = ['profit', 'fee']
const StrategyLabels: Record<string, string> = { trade_count: '交易笔数', profit: '最终收益', fee: '手续费' }
const TradeWords: Record<string, string> = {
  buy: '买入',
  sell: '卖出',
  open: '开仓',
  close: '平仓',
  long: '多头',
  short: '空头',
}

export function isStrategyPresentation(presentation?: TablePresentation): boolean {
  return presentation === 'strategy-symbols' || presentation === 'strategy-trades'
}

/**
 * Brings any row into record form. Without column names ['a', 'b'] becomes {1: 'a', 2: 'b'}, and a
 * plain value goes under "value". If two columns share a name the later cell wins, which is why
 * cellValue reads lists by position instead.
 */
export function rowRecord(row: unknown, columns: readonly string[] = []): UnknownRecord {
  if (Array.isArray(row)) return Object.fromEntries(row.map((cell, index) => [columns[index] ?? index + 1, cell]))
  return isRecord(row) ? row : { value: row }
}

function columnLabel(key: string, presentation?: TablePresentation): string {
  if (presentation === 'verbatim') return key
  if (!presentation) return indicatorLabel(key)
  if (key === 'symbol') return presentation === 'strategy-symbols' ? '代码' : '标的'
  return ownValue(StrategyLabels, key) ?? fieldLabel(key)
}

function keysOf(rows: readonly unknown[], presentation?: TablePresentation): string[] {
  // Keys are gathered from all rows, so one that is missing from the first row still gets a
  // column.
  const keys = new Set<string>()
  for (const row of rows) Object.keys(rowRecord(row)).forEach(key => keys.add(key))
  return [...keys].filter(key => presentation === 'verbatim' || !HiddenColumns.includes(key))
}

export function tableColumns(
  rows: readonly unknown[],
  named: readonly string[] = [],
  presentation?: TablePresentation,
): TableColumn[] {
  // Names given by the caller are taken as they are; HiddenColumns applies only to keys found in
  // the rows.
  const keys = named.length ? named.map(valueText) : keysOf(rows, presentation)
  // Unnamed list rows have the keys "1", "2" and so on, so subtracting one restores the list
  // index. For a word as key the position is NaN, which does no harm because records are read by
  // key.
  return keys.map((key, index) => ({
    key,
    position: named.length ? index : Number(key) - 1,
    label: columnLabel(key, presentation),
  }))
}

function researchText(value: unknown, key: string, isStrategy: boolean): string {
  // The order of these checks matters: identifiers leave before any number formatting, and a
  // strategy's amounts, price and time leave before the general rules.
  if (IdentifierColumns.includes(key)) return valueText(value) || NO_VALUE
  if (isStrategy && AmountColumns.includes(key)) return toNumberOrNull(value)?.toFixed(2) ?? NO_VALUE
  if (isStrategy && key === 'price') return priceText(value)
  if (isStrategy && key === 'display_ts') return formatResearchTime(value)
  // Items of a list keep the column's key, whereas members of a record below use their own names,
  // so the rules above apply again at every depth.
  if (Array.isArray(value)) return value.map(item => researchText(item, key, isStrategy)).join('、')
  if (isRecord(value)) {
    const entries = Object.entries(value)
    return entries.map(([name, item]) => `${fieldLabel(name)}：${researchText(item, name, isStrategy)}`).join('；')
  }
  if (typeof value !== 'string') return formatResearchValue(value, key)
  // The fixed trade words come before the general formatting, so "buy" reads 买入 whatever its
  // column.
  return key === 'indicator' ? indicatorLabel(value) : (ownValue(TradeWords, value) ?? formatResearchValue(value, key))
}

function strategyTone(value: unknown, key: string, text: string): Tone {
  if (key === 'profit') return toneOf(toNumberOrNull(value))
  if (key !== 'direction') return 'neutral'
  // Judged by the first character of the text shown, not by the raw value: "long" has become 多头
  // and is positive, "short" 空头 and negative. Words such as 开仓 match neither and stay neutral.
  if (/^[买多]/.test(text)) return 'positive'
  return /^[卖空]/.test(text) ? 'negative' : 'neutral'
}

function cellValue(row: unknown, { key, position }: TableColumn): unknown {
  // rowRecord wraps a plain value, so only a column with the key "value" finds it.
  return Array.isArray(row) ? row[position] : ownValue(rowRecord(row), key)
}

export function tableCell(row: unknown, column: TableColumn, presentation?: TablePresentation): TableCell {
  const value = cellValue(row, column)
  // Returns before any wording or number rule, and an empty text stays empty instead of becoming
  // NO_VALUE.
  if (presentation === 'verbatim') return { text: valueText(value), tone: 'neutral' }
  const isStrategy = isStrategyPresentation(presentation)
  // Needed before the tone, which for a direction depends on the translated word.
  const text = researchText(value, column.key, isStrategy)
  return { text, tone: isStrategy ? strategyTone(value, column.key, text) : 'neutral' }
}

/** The symbol in a cell, or the empty text. */
export function symbolIn(row: unknown, column: TableColumn): string {
  return column.key === 'symbol' ? trimmedText(cellValue(row, column)) : ''
}

/** Figures are set flush right, so that their digits line up; codes that happen to be digits are not. */
export function isFigureColumn(key: string, texts: readonly string[]): boolean {
  // Blank cells have no say, but at least one filled cell is required, since every() would accept
  // an empty list.
  const filled = texts.filter(text => text !== '' && text !== NO_VALUE)
  const isCode = key === 'symbol' || IdentifierColumns.includes(key)
  // "1,234.50", "-¥5" and "12%" pass. "007" fails, because a leading zero may only stand alone
  // before the decimal point, and one such text turns the whole column into text.
  return !isCode && filled.length > 0 && filled.every(text => /^[+-]?¥?(?:0|[1-9][\d,]*)(?:\.\d+)?%?$/.test(text))
}
