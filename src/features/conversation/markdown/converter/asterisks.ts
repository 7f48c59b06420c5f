/**
 * Tells the asterisks that are markup from those that belong to the text: the signs of "100*12.5*3" and "(1+r)**252", and
 * the start of "*ST康美", a share under a delisting warning. Without them a figure or a name reads wrong, so in doubt an
 * asterisk stays.
 */
import {
  Equation,
  LOOK_AROUND,
  Phrase,
  canClose,
  canOpen,
  findRuns,
  isBetweenWords,
  isProduct,
  isQuantity,
  type Emphasis,
  type Run,
} from './asteriskRuns'
import { findBold } from './bold'

const ClauseEnd = /[，。；！？\n]/
const SentenceMark = /[，。；：！？、]/

/** Whether the clause around a stretch holds an equals sign. */
function isInEquation(text: string, from: number, to: number): boolean {
  const before = text
    .slice(Math.max(0, from - LOOK_AROUND), from)
    .split(ClauseEnd)
    .pop()!
  return Equation.test(before + text.slice(from, to) + text.slice(to, to + LOOK_AROUND).split(ClauseEnd, 1)[0])
}

/**
 * A mark beside a gap is markup: "为 *估算*。". Between words it is that only around one word, and never beside a figure or
 * in an equation: "行业的*超额收益*仍为正", but "按股价*100*汇率" and "市值=股价*总股本*汇率".
 */
function isItalic(text: string, open: Run, close: Run): boolean {
  if (open.line !== close.line || open.stretch !== close.stretch) return false
  const [opensInText, closesInText] = [isBetweenWords(open), isBetweenWords(close)]
  if (!opensInText && !closesInText) return true

  if (close.from - open.to > LOOK_AROUND || isInEquation(text, open.to, close.from)) return false
  const between = text.slice(open.to, close.from)
  if (!opensInText) return !isQuantity(close.after) && !SentenceMark.test(between)
  if (!closesInText) return !isQuantity(open.before) && close.before !== 'gap' && Phrase.test(between)
  return !isProduct(open) && !isProduct(close) && Phrase.test(between)
}

const hasOneMark = ({ from, to }: Run) => to - from === 1

/** Takes the marks of each pair from its runs. */
function findItalics(text: string, runs: readonly Run[]): Emphasis[] {
  const pairs: Emphasis[] = []
  let open: Run | undefined
  for (const run of runs) {
    if (!hasOneMark(run)) continue
    if (open && canClose(run) && isItalic(text, open, run)) {
      pairs.push({ from: open.from, to: run.from, width: 1 })
      open = undefined
    }
    // A sign inside an emphasized text does not begin another.
    else if (canOpen(run, 1) && !(open && isProduct(run) && !isProduct(open))) open = run
  }
  return pairs
}

function markStretches(runs: readonly Run[], pairs: readonly Emphasis[]) {
  let index = 0
  for (const run of runs) {
    while (index < pairs.length && pairs[index].to < run.from) index++
    if (index < pairs.length && pairs[index].from < run.from && run.to <= pairs[index].to) run.stretch = index + 1
  }
}

export function findEmphasis(text: string): Emphasis[] {
  const runs = findRuns(text)
  const bold = findBold(text, runs)
  if (!runs.some(hasOneMark)) return bold
  markStretches(runs, bold)
  return [...bold, ...findItalics(text, runs)]
}
