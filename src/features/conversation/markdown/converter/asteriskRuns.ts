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

/** No paragraph has so many. Their records would cost more than linear time, as the engine moves them about. */
const MAX_RUNS = 10_000

const Blank = /[ \t\u3000]/
const WarnedShare = /ST(?![A-Za-z])/y
/** With Greek letters, and the placeholders of code and links. */
const Latin = /[A-Za-z\u0370-\u03ff\ue000\ue001]/
const Figure = /[\d%√]/
const SignedFigure = /[-$¥￥]\d/y
/** A minus between two figures is the dash of "(2023-2025)". */
export const Arithmetic = /[+*/×÷^=＝]|[^\d\s]\s*-|-\s*[^\d\s]/

function neighbour(character: string): Neighbour {
  if (character >= '\u3400' && character <= '\u9fff') return 'chinese'
  if (Figure.test(character)) return 'figure'
  if (Latin.test(character)) return 'latin'
  // Another asterisk is the start of a name.
  return character === '*' ? 'chinese' : 'gap'
}

const bracketed = (inside: string): Neighbour => (Arithmetic.test(inside) ? 'formula' : 'chinese')

function neighbourBefore(text: string, at: number): Neighbour {
  const character = text.charAt(at - 1)
  if (character !== ')' && character !== '）') return neighbour(character)
  const before = text.slice(Math.max(0, at - LOOK_AROUND), at - 1)
  return bracketed(before.slice(Math.max(before.lastIndexOf('('), before.lastIndexOf('（')) + 1))
}

function neighbourAfter(text: string, at: number): Neighbour {
  const character = text.charAt(at)
  if (character === '(' || character === '（') {
    return bracketed(text.slice(at + 1, at + LOOK_AROUND).split(/[)）]/, 1)[0])
  }
  SignedFigure.lastIndex = at
  return SignedFigure.test(text) ? 'figure' : neighbour(character)
}

/** None in a text of too many, whose asterisks all stay. */
export function findRuns(text: string): Run[] {
  const runs: Run[] = []
  let line = 0
  let lineEnd = text.indexOf('\n')
  let end = 0
  for (let from = text.indexOf('*'); from >= 0; from = text.indexOf('*', end)) {
    end = from + 1
    while (text[end] === '*') end++
    for (; lineEnd >= 0 && lineEnd < from; lineEnd = text.indexOf('\n', lineEnd + 1)) line++

    WarnedShare.lastIndex = end
    const to = (end - from) % 2 === 1 && WarnedShare.test(text) ? end - 1 : end
    const [previousCharacter, nextCharacter] = [text.charAt(from - 1), text.charAt(to)]
    if (from === to || (Blank.test(previousCharacter) && Blank.test(nextCharacter))) continue
    const [before, after] = [neighbourBefore(text, from), neighbourAfter(text, to)]
    if (runs.length === MAX_RUNS) return []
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
