/** The asterisks of a text and what stands around them, which tells a sign of multiplication from markup. */

/** What an asterisk touches. A gap is white space, punctuation or the edge of the text. */
type Neighbour = 'gap' | 'chinese' | 'latin' | 'figure' | 'formula'

/** Adjacent asterisks. Pairs take theirs from the ends; what is left lies between `from` and `to`. */
export interface Run {
  from: number
  to: number
  before: Neighbour
  after: Neighbour
  previousCharacter: string
  nextCharacter: string
  line: number
  /** The bold stretch that it lies in; 0 outside of all. */
  stretch: number
}

/** Far enough for a bracket or a clause. Without an end, a text full of asterisks would take quadratic time. */
export const LOOK_AROUND = 80

const WarnedShare = /^ST(?![A-Za-z])/
/** Another asterisk is the start of a name. */
const Chinese = /[\u3400-\u9fff*]/
/** With Greek letters, and the placeholders of code and links. */
const Latin = /[A-Za-z\u0370-\u03ff\ue000\ue001]/
const Figure = /[\d%√]/
const SignedFigure = /^[-$¥￥]\d/
/** A minus between two figures is the dash of "(2023-2025)". */
export const Arithmetic = /[+*/×÷^=＝]|[^\d\s]\s*-|-\s*[^\d\s]/

function neighbour(character: string): Neighbour {
  if (Figure.test(character)) return 'figure'
  if (Latin.test(character)) return 'latin'
  return Chinese.test(character) ? 'chinese' : 'gap'
}

const bracketed = (inside: string): Neighbour => (Arithmetic.test(inside) ? 'formula' : 'chinese')

function neighbourBefore(text: string, at: number): Neighbour {
  if (!/[)）]/.test(text.charAt(at - 1))) return neighbour(text.charAt(at - 1))
  const before = text.slice(Math.max(0, at - LOOK_AROUND), at - 1)
  return bracketed(before.slice(Math.max(before.lastIndexOf('('), before.lastIndexOf('（')) + 1))
}

function neighbourAfter(text: string, at: number): Neighbour {
  if (/[(（]/.test(text.charAt(at))) return bracketed(text.slice(at + 1, at + LOOK_AROUND).split(/[)）]/, 1)[0])
  return SignedFigure.test(text.slice(at, at + 2)) ? 'figure' : neighbour(text.charAt(at))
}

export function findRuns(text: string): Run[] {
  const runs: Run[] = []
  let line = 0
  let position = 0
  for (const { index: from, 0: asterisks } of text.matchAll(/\*+/g)) {
    const end = from + asterisks.length
    line += text.slice(position, from).split('\n').length - 1
    position = end

    const to = asterisks.length % 2 === 1 && WarnedShare.test(text.slice(end, end + 3)) ? end - 1 : end
    const [previousCharacter, nextCharacter] = [text.charAt(from - 1), text.charAt(to)]
    if (from === to || /^[ \t\u3000]{2}$/.test(previousCharacter + nextCharacter)) continue
    const [before, after] = [neighbourBefore(text, from), neighbourAfter(text, to)]
    runs.push({ from, to, before, after, previousCharacter, nextCharacter, line, stretch: 0 })
  }
  return runs
}

export const isQuantity = (side: Neighbour) => side === 'figure' || side === 'formula'
const isOperand = (side: Neighbour) => side === 'latin' || isQuantity(side)
export const isBetweenWords = ({ before, after }: Run) => before !== 'gap' && after !== 'gap'

/** "1.05**10", "(1+收益率)**年数" */
export function isPower({ before, after }: Run): boolean {
  return isOperand(before) && (isOperand(after) || (before === 'formula' && after !== 'gap'))
}

/** "成交额*0.0003", "a*b". Between two Chinese words it can also be markup. */
export function isProduct(run: Run): boolean {
  const sides = [run.before, run.after]
  return isBetweenWords(run) && (sides.some(isQuantity) || sides.every(isOperand))
}
