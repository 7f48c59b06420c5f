/** The line tests that differ from the converter's: on text that is not escaped, and with fences at any indent. */
import { closesFence, endOfRun } from '../converter/lines'

export const QuoteMark = /^\s*> ?/

export function fenceOpenedBy(line: string): string | undefined {
  return /^\s*(`{3,}|~{3,})/.exec(line)?.[1]
}

/** The index after the code block that the line `at` opens: beyond the count of lines when it is never closed. */
export function endOfFence(lines: readonly string[], at: number): number | undefined {
  const fence = fenceOpenedBy(lines[at])
  return fence ? endOfRun(lines, at + 1, line => !closesFence(line, fence)) + 1 : undefined
}

export function isIndentedText(line: string): boolean {
  return /^\s+\S/.test(line)
}
