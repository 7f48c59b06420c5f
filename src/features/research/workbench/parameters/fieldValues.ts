/** Every control delivers text; these rules turn it back into a value of the field's type. */
import type { UnknownRecord } from '@/utils/values'
import { toNumberOrNull } from '@/utils/values'
import { deepCopy, valueText } from '../../results/format/looseValues'
import type { ParameterField } from './fieldList'

const SteppedKeys = ['init_balance', 'commission_rate', 'slippage', 'margin_rate']
/** Their options are numbers, so a choice stored as text would never show as chosen. */
const NumberChoiceKeys = ['adjustment_cycle', 'group_number', 'factor_direction']
const STEP_PRECISION = 1e8
/** A usual commission on stocks is 0.0003, so the rates below this one need a finer step. */
const SMALL_RATE = 0.01

export function hasStepper({ isMain, key }: ParameterField): boolean {
  return isMain && SteppedKeys.includes(key)
}

export function holdsNumber(field: ParameterField): boolean {
  return typeof field.value === 'number' || hasStepper(field) || (field.isMain && NumberChoiceKeys.includes(field.key))
}

export function fieldText(value: unknown): string {
  return Array.isArray(value) ? value.map(valueText).join(',') : valueText(value)
}

/** What is no number is stored as typed, for the gateway's validation to point at. */
export function numberFromText(text: string): number | string {
  return toNumberOrNull(text) ?? (text.trim() === '' ? '' : text)
}

export function valueFromText(field: ParameterField, text: string): unknown {
  if (holdsNumber(field)) return numberFromText(text)
  if (typeof field.value === 'boolean') return text === 'true'
  return Array.isArray(field.value) ? text.split(',').map(part => part.trim()) : text
}

/** Keeps the order of keys, by which saved and edited parameters are compared. */
export function withFieldValue(parameters: UnknownRecord, field: ParameterField, value: unknown): UnknownRecord {
  const copy = deepCopy(parameters)
  const parent = field.segments.slice(0, -1).reduce((record, key) => record[key] as UnknownRecord, copy)
  parent[field.key] = value
  return copy
}

function stepOf(key: string, market: string, value: number, direction: 1 | -1): number {
  if (key === 'init_balance') return market === 'future' ? 1 : 100_000
  if (key === 'margin_rate') return 1
  // Futures count slippage in ticks and multiply the exchange's commission.
  if (market === 'future') return key === 'slippage' ? 1 : 0.1
  const isSmall = value < SMALL_RATE || (value === SMALL_RATE && direction < 0)
  return isSmall ? 0.0001 : 0.1
}

export function steppedValue(field: ParameterField, direction: 1 | -1, market: string): number {
  const { key } = field
  const minimum = key === 'init_balance' || key === 'margin_rate' ? 1 : 0
  const value = toNumberOrNull(field.value) ?? 0
  const moved = value + direction * stepOf(key, market, value, direction)
  return Math.max(minimum, Math.round(moved * STEP_PRECISION) / STEP_PRECISION)
}
