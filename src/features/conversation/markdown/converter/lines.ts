/** What a line is by its look. These tests read raw and escaped text alike. */

export interface ListLine {
  indent: string
  /** The digits of an ordered item. */
  number?: string
  /** The box of a task item, drawn. */
  box?: '☑' | '☐'
  text: string
}

/** Quotes and lists are followed this deep; the rest shows as text, before it can overflow the stack. */
export const MAX_NESTING = 100

const ListStart = /^(\s*)(?:[-+*]|(\d+)[.)])\s+(?=[\s\S])/
const TaskBox = /^\[([ xX])\]\s+/
const HeadingStart = /^ {0,3}(#{1,6})[ \t]+(?=[\s\S])/
const SetextUnderline = /^ {0,3}(?:=+|-+)\s*$/
const ThematicBreak = /^ {0,3}(?:-\s*-\s*-[-\s]*|\*\s*\*\s*\*[*\s]*|_\s*_\s*_[_\s]*)$/
const AnyFence = /^\s*(?:(?:[-+*]|\d+[.)])\s+)*(`{3,}|~{3,})/
const OnlyFenceMarks = /^[`~]+$/

export function normalizeLineEnds(text: string): string {
  return text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text
}

export function isBlank(line: string): boolean {
  return line.trim() === ''
}

export function indentOf(line: string): number {
  return line.length - line.trimStart().length
}

export function isListLine(line: string): boolean {
  return ListStart.test(line)
}

export function readListLine(line: string): ListLine | undefined {
  const start = ListStart.exec(line)
  if (!start) return undefined
  const item = { indent: start[1], number: start[2], text: line.slice(start[0].length) }
  const task = TaskBox.exec(item.text)
  return task ? { ...item, box: task[1] === ' ' ? '☐' : '☑', text: item.text.slice(task[0].length) } : item
}

export function readHeadingLine(line: string): { level: number; text: string } | undefined {
  const start = HeadingStart.exec(line)
  return start ? { level: start[1].length, text: line.slice(start[0].length) } : undefined
}

/** The level of the heading that `next` makes of `line` by underlining it. */
export function underlinedLevel(line: string, next = ''): number | undefined {
  if (!SetextUnderline.test(next) || line.includes('|')) return undefined
  return next.includes('=') ? 1 : 2
}

export function isThematicBreak(line: string): boolean {
  return ThematicBreak.test(line)
}

export function closesFence(line: string, fence: string): boolean {
  const marks = line.trim()
  return marks.startsWith(fence) && OnlyFenceMarks.test(marks)
}

/** The index of the first line from `from` on that does not belong; the count of lines when all do. */
export function endOfRun(
  lines: readonly string[],
  from: number,
  belongs: (line: string, at: number) => boolean,
): number {
  let end = from
  while (end < lines.length && belongs(lines[end], end)) end++
  return end
}

/** A fence at any indent, also as the first thing of a list item. */
export function fenceOpenedBy(line: string): string | undefined {
  return line.includes('```') || line.includes('~~~') ? AnyFence.exec(line)?.[1] : undefined
}

/** The index after the code block that the line `at` opens: beyond the count of lines when it is never closed. */
export function endOfFence(lines: readonly string[], at: number): number | undefined {
  const fence = fenceOpenedBy(lines[at])
  return fence ? endOfRun(lines, at + 1, line => !closesFence(line, fence)) + 1 : undefined
}
