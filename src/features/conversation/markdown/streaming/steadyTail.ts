/**
 * Half-written markup reads as something else: a lone "-" makes a heading of the line above, the head of a table is a
 * paragraph, a link shows its address. While text arrives, such an end is held back or closed, so that what has been
 * drawn stays as it is.
 */
import { endOfFence } from '../blocks/rawLines'
import { endOfRun, isBlank } from '../converter/lines'

/** Longer than any mark, label or address that is worth waiting for. */
const LOOK_BACK = 400
/** The head, the delimiter and the first row, which together decide the widths of the columns. */
const FIRST_TABLE_LINES = 3

const OnlyMarks = /^[\s>]*(?:[-+*=_#`~\s]*|\d{1,3}[.)]?[\s*`]*|[-+*]\s+\[[ xX]?\]?\s*)$/
const OpenLink = /!?\[(?:[^[\]]{0,80}\]?|[^[\]]*\]\([^)]*)$|!$/
const OpenThinkTag = /<(?:t(?:h(?:i(?:nk?)?)?)?)?$/

function isTableLine(line: string): boolean {
  return line.trimStart().startsWith('|')
}

function endsInsideCode(lines: readonly string[]): boolean {
  let at = 0
  while (at < lines.length) at = endOfFence(lines, at) ?? at + 1
  return at > lines.length
}

function withoutEnd(line: string, end: RegExp): string {
  return line.slice(0, -LOOK_BACK) + line.slice(-LOOK_BACK).replace(end, '')
}

function isOpen(text: string, mark: string): boolean {
  return text.split(mark).length % 2 === 0
}

/** A mark with nothing after it yet is left out; one with text after it is closed. */
function closed(line: string, mark: string): string {
  const text = line.trimEnd()
  return text.endsWith(mark) ? text.slice(0, -mark.length) : text + mark
}

function steadyLine(written: string): string {
  if (written.length < LOOK_BACK && OnlyMarks.test(written)) return ''

  let line = written
  if (isOpen(line, '`')) line = closed(line, '`')
  if (!line.endsWith('`')) {
    line = withoutEnd(line, OpenLink)
    // The first half of "**".
    if (/(?:^|[^*])\*$/.test(line) && isOpen(line.replace(/\*\*/g, ''), '*')) line = line.slice(0, -1)
  }
  return isOpen(line.replace(/`[^`]*`/g, ''), '**') ? closed(line, '**') : line
}

/** The start of "<think>" vanishes when the tag is complete, so nothing may be shown or decided by it. */
export function withoutOpenThinkTag(text: string): string {
  return OpenThinkTag.test(text.slice(-LOOK_BACK)) ? withoutEnd(text, OpenThinkTag) : text
}

export function steadyTail(text: string): string {
  const lines = text.split('\n')
  const unfinished = lines.pop() ?? ''
  if (endsInsideCode(lines)) return [...lines, /^\s*[`~]+$/.test(unfinished) ? '' : unfinished].join('\n')
  if (!isTableLine(unfinished) && !isBlank(unfinished)) return [...lines, steadyLine(unfinished)].join('\n')

  const tableLines = endOfRun([...lines].reverse(), 0, isTableLine)
  return lines.slice(0, tableLines < FIRST_TABLE_LINES ? lines.length - tableLines : lines.length).join('\n')
}
