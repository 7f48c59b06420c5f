import { QuoteMark, isIndentedText } from '../blocks/rawLines'
import { endOfFence, endOfRun, fenceOpenedBy, isBlank, isListLine } from '../converter/lines'

/** The two things that can go on after a blank line. */
type OpenKind = 'list' | 'quote' | undefined

const BareListMarker = /^ {0,3}(?:[-+*]|\d+[.)]?)\s*$/

function tailLineKind(line: string, isInList: boolean): OpenKind {
  if (QuoteMark.test(line)) return 'quote'
  return isListLine(line) || (isInList && isIndentedText(line)) ? 'list' : undefined
}

function headLineKind(line: string, kindBefore: OpenKind): OpenKind {
  return fenceOpenedBy(line) ? undefined : tailLineKind(line, kindBefore === 'list')
}

/** The last line is still being written: it may yet become an item. */
function mayGoOn(kind: OpenKind, next: string, isLastLine: boolean): boolean {
  if (!kind) return false
  if (isLastLine && (isBlank(next) || (kind === 'list' && BareListMarker.test(next)))) return true
  return headLineKind(next, kind) === kind
}

/**
 * Cuts a text at the blank lines after which nothing that is appended can change what came before. The cuts are the
 * same whether the text arrives at once or bit by bit. `open` is the rest after the last cut.
 */
export function splitSettledStretches(text: string): { settled: string[]; open: string } {
  const lines = text.split('\n')
  const last = lines.length - 1
  const settled: string[] = []
  let start = 0
  let kind: OpenKind
  let isInList = false

  for (let at = 0; at < last;) {
    if (!isBlank(lines[at])) {
      at = Math.min(last, endOfFence(lines, at) ?? at + 1)
      kind = tailLineKind(lines[at - 1], isInList)
      isInList ||= kind === 'list'
      continue
    }

    at = Math.min(last, endOfRun(lines, at, isBlank))
    if (mayGoOn(kind, lines[at], at === last)) continue
    settled.push(lines.slice(start, at).join('\n'))
    start = at
    kind = undefined
    isInList = false
  }
  return { settled, open: lines.slice(start).join('\n') }
}
