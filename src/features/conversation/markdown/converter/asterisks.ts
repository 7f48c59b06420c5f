/**
 * Tells the asterisks that are markup from those that belong to the text: the signs of "100*12.5*3" and "(1+r)**252", and
 * the start of "*ST康美", a share under a delisting warning. Without them a figure or a name reads wrong, so in doubt an
 * asterisk stays.
 */
import {
  Arithmetic,
  LOOK_AROUND,
  findRuns,
  isBetweenWords,
  isPower,
  isProduct,
  isQuantity,
  type Run,
} from './asteriskRuns'

export interface Emphasis {
  /** Where the opening and the closing marks begin. */
  from: number
  to: number
  /** Of each mark: 2 for bold, 1 for italic. */
  width: 1 | 2
}

type PairRule = (text: string, open: Run, close: Run) => boolean

const ClosingPunctuation = /[,.;:!?)\]，。、；：！？）】》」』”’…]/
const Equation = /[=＝≈]/
const ClauseEnd = /[，。；！？\n]/
const SentenceMark = /[，。；：！？、]/
/** One word or figure: "12.5%", "超额收益", but not the middle of "(动量*权重)与(价值*权重)". */
const Phrase = /^(?![^(（]*[)）])[-+]?[^\s，。；：、！？,;:=＝+×÷/*]+$/

const isBold: PairRule = (text, open, close) => {
  if (!isBetweenWords(open) && !isBetweenWords(close)) return true
  const between = text.slice(Math.max(open.to, close.from - LOOK_AROUND), close.from)
  // "**年化 = (1+r)**252 - 1**" goes on, while "**沪深300**ETF" ends.
  if (isPower(close) && (close.before === 'formula' || Equation.test(between))) return false
  // "PE**15.2**倍" is bold, "1.05**10，约为**1.63" is not.
  if (isPower(open)) {
    return close.after === 'gap' ? close.before !== 'gap' : close.after === 'chinese' && Phrase.test(between)
  }
  // "波动率**2 + 跟踪误差**2"
  const areSquares = isBetweenWords(open) && open.after === 'figure' && close.after === 'figure'
  return !areSquares || !Arithmetic.test(between)
}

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
const isItalic: PairRule = (text, open, close) => {
  if (open.line !== close.line || open.stretch !== close.stretch) return false
  const [opensInText, closesInText] = [isBetweenWords(open), isBetweenWords(close)]
  if (!opensInText && !closesInText) return true

  if (close.from - open.to > LOOK_AROUND || isInEquation(text, open.to, close.from)) return false
  const between = text.slice(open.to, close.from)
  if (!opensInText) return !isQuantity(close.after) && !SentenceMark.test(between)
  if (!closesInText) return !isQuantity(open.before) && close.before !== 'gap' && Phrase.test(between)
  return !isProduct(open) && !isProduct(close) && Phrase.test(between)
}

function canOpen({ before, nextCharacter }: Run, width: number): boolean {
  if (/\s/.test(nextCharacter)) return width === 2 && before === 'gap'
  return nextCharacter !== '' && !ClosingPunctuation.test(nextCharacter)
}

function canClose({ previousCharacter }: Run, width: number): boolean {
  return previousCharacter !== '' && (width === 2 || !/\s/.test(previousCharacter))
}

const hasMark = ({ from, to }: Run, width: number) => (width === 2 ? to - from >= 2 : to - from === 1)

/** Takes the marks of each pair from its runs. Answers the pairs in order, and the run that still waits for its partner. */
function pairUp(text: string, runs: readonly Run[], width: 1 | 2, belongTogether: PairRule) {
  const pairs: Emphasis[] = []
  const isSign = width === 2 ? isPower : isProduct
  let open: Run | undefined
  for (const run of runs) {
    if (!hasMark(run, width)) continue
    if (open && canClose(run, width) && belongTogether(text, open, run)) {
      open.to -= width
      pairs.push({ from: open.to, to: run.from, width })
      run.from += width
      open = undefined
    }
    // A sign inside an emphasized text does not begin another.
    if (hasMark(run, width) && canOpen(run, width) && !(open && isSign(run) && !isSign(open))) open = run
  }
  return { pairs, open }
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
  const { pairs } = pairUp(text, runs, 2, isBold)
  if (!runs.some(run => run.to - run.from === 1)) return pairs
  markStretches(runs, pairs)
  return [...pairs, ...pairUp(text, runs, 1, isItalic).pairs]
}

/** Whether bold text has begun and not ended yet. A power may turn out to be such a beginning only when the end is there. */
export function endsInsideBold(text: string): boolean {
  const { open } = pairUp(text, findRuns(text), 2, isBold)
  return open !== undefined && !isPower(open)
}
