/** What a single value must look like to be written to, or believed from, the stored workspace record. */

import { hasControlCharacter, isRelativePath } from '../workbench/paths'

const RESERVED_KEYS = ['__proto__', 'prototype', 'constructor']

/** Ids become keys of plain objects, so the names that reach the prototype are refused. */
export function isSafeId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,160}$/.test(value) && !RESERVED_KEYS.includes(value)
}

export function isRequestId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9][A-Za-z0-9._:-]{0,127}$/.test(value)
}

export function isBoundedText(value: unknown, limit: number): value is string {
  return typeof value === 'string' && value.length <= limit && !hasControlCharacter(value)
}

export function isFilledText(value: unknown, limit: number): value is string {
  return isBoundedText(value, limit) && value !== ''
}

export function isOneOf<T extends string>(value: unknown, choices: readonly T[]): value is T {
  return choices.includes(value as T)
}

export function isWorkspacePath(value: unknown): value is string {
  return typeof value === 'string' && value.length <= 2048 && isRelativePath(value)
}
