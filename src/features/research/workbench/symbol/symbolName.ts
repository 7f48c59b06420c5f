import { objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { firstPresent, trimmedText } from '../../results/format/looseValues'

const isSameSymbol = (text: unknown, symbol: string) => trimmedText(text).toUpperCase() === symbol.trim().toUpperCase()

/** Empty for a name that only repeats the symbol. */
export function usableName(name: unknown, symbol: string): string {
  return isSameSymbol(name, symbol) ? '' : trimmedText(name)
}

function nameIn(row: UnknownRecord, symbol: string): string {
  const isOfSymbol = isSameSymbol(firstPresent(row, ['symbol', 'instrument', 'code', 'symbol_code']), symbol)
  return isOfSymbol ? usableName(firstPresent(row, ['name', 'symbol_name', 'instrument_name']), symbol) : ''
}

/** The first name that any of the records gives the symbol. */
export function nameInRows(rows: unknown[], symbol: string): string {
  return rows.map(row => nameIn(objectOrEmpty(row), symbol)).find(Boolean) ?? ''
}
