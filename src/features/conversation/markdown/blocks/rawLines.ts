/** The line tests that differ from the converter's, because they read text that is not escaped. */

export const QuoteMark = /^\s*> ?/

export function isIndentedText(line: string): boolean {
  return /^\s+\S/.test(line)
}
