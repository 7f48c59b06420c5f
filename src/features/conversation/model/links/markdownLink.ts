/** The label of a markdown link, alike for canonical and plain links. */
import { isReferenceLabel } from './validity'

export function escapeLabel(label: string): string {
  return label.replace(/[\\[\]]/g, '\\$&')
}

export function unescapeLabel(written: string): string {
  return written.replace(/\\([\\[\]])/g, '$1')
}

/** Whether an odd number of backslashes stands before this position. */
export function isEscaped(text: string, position: number): boolean {
  let backslashes = 0
  while (text[position - 1 - backslashes] === '\\') backslashes++
  return backslashes % 2 === 1
}

/** The label of the link that opens at `from`; nothing when it is no link after all, or its label is not ours. */
export function readLabel(text: string, from: number, written: string): string | undefined {
  if (text[from - 1] === '!' || isEscaped(text, from)) return undefined
  const label = unescapeLabel(written)
  const hasForeignEscape = escapeLabel(label) !== written
  return !hasForeignEscape && isReferenceLabel(label) ? label : undefined
}
