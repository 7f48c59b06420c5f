/**
 * Pairs the double asterisks of a text. One of them read wrongly would turn all that follow inside out, so they are read in
 * the way that makes most sense of them together: each one opens, closes, or is a sign, as in "(1+r)**252".
 */
import {
  Arithmetic,
  Equation,
  LOOK_AROUND,
  Phrase,
  canClose,
  canOpen,
  findRuns,
  isBetweenWords,
  isPower,
  type Emphasis,
  type Run,
} from './asteriskRuns'

interface Pair {
  open: Run
  close: Run
  previous?: Pair
}

/**
 * A way to read the text up to some point. The odder it is, the higher its cost. The costs were weighed with generated prose:
 * change them only with the test at hand that reads some.
 */
interface Reading {
  cost: number
  pairs?: Pair
}

/** Of asterisks that are neither markup nor a sign. */
const LEFT_OVER = 3
/** Of those that look like code. Less, so that these stay when the text holds one too many. */
const LEFT_OVER_CODE = 2.4

/** What follows the asterisks of a path, as in "见 docs/**，" */
const PathEnd = /^[\s/,.;:)，。、；：）]?$/
/** "f(**kwargs)" */
const Unpacked = /[a-z]\w*[\s),，。、；]/y
const SmallExponent = /(?:[23]|0?\.5)(?=[\s+/=)），。；、])/y
/** "10 = 1.63" in "**1.05**10 = 1.63**" */
const ExponentInEquation = /[\w.()+*/-]{1,40}\s?[=＝≈]/y
const ClosingMark = /[)）\]】》」』”’！？!?：:]/
const Pause = /[\s，、]/
const ClauseMark = /[，。；！？\n]/

function costOfOpening(run: Run): number {
  if (!canOpen(run, 2)) return Infinity
  if (isPower(run)) return 1.5
  return isBetweenWords(run) ? 0.5 : ClosingMark.test(run.previousCharacter) ? 0.25 : 0
}

function looksLikeCode(text: string, run: Run): boolean {
  if (run.previousCharacter === '/') return PathEnd.test(run.nextCharacter)
  Unpacked.lastIndex = run.to
  return run.before === 'gap' && Unpacked.test(text)
}

function costOfStaying(text: string, run: Run): number {
  if (isPower(run)) return run.after === 'chinese' ? 1 : 0
  if (looksLikeCode(text, run)) return LEFT_OVER_CODE
  if (run.before === 'gap' || run.after !== 'figure') return LEFT_OVER
  // "波动率**2"
  SmallExponent.lastIndex = run.to
  return SmallExponent.test(text) ? 0.25 : LEFT_OVER / 2
}

function costOfClosing(open: Run, run: Run, between: string): number {
  if (!canClose(run, 2)) return Infinity
  // "PE**15.2**倍" is bold, "1.05**10，约为**1.63" is not.
  if (isPower(open)) {
    const isEnd = run.after === 'gap' ? run.before !== 'gap' : run.after === 'chinese' && Phrase.test(between)
    return isEnd ? 0 : Infinity
  }
  // "波动率**2 + 跟踪误差**2"
  const areSquares = isBetweenWords(open) && open.after === 'figure' && run.after === 'figure'
  if (areSquares && Arithmetic.test(between)) return Infinity
  // "倍，ROE" in "PE**15.2**倍，ROE**15%**"
  if (isBetweenWords(open) && isBetweenWords(run) && ClauseMark.test(between)) return LEFT_OVER
  // "胜率，**回撤" rather begins another.
  if (run.before !== 'gap' || run.after === 'gap') return run.after === 'figure' ? 0.5 : 0
  return Pause.test(run.previousCharacter) ? 1 : 0
}

/** How much a run inside bold text looks like the sign of "**年化 = (1+r)**252 - 1**", from 0 to 1. */
function signLikeness(text: string, run: Run, between: string): number {
  if (!isPower(run)) return 0
  if (Equation.test(between)) return 1
  if (run.before === 'formula' && run.after !== 'chinese') return 1
  ExponentInEquation.lastIndex = run.to
  if (run.before === 'figure' && ExponentInEquation.test(text)) return 0.75
  return run.before === 'formula' ? 0.25 : 0
}

const better = <Kind extends Reading>(first: Kind, second: Kind) => (second.cost < first.cost ? second : first)

function readBold(text: string, runs: readonly Run[]) {
  let outside: Reading = { cost: 0 }
  let inside: (Reading & { open: Run }) | undefined
  for (const run of runs) {
    const marks = run.to - run.from
    if (marks < 2) continue

    let closed: Reading = { cost: Infinity }
    let goesOn = inside
    if (inside) {
      const { open, cost, pairs } = inside
      const between = text.slice(Math.max(open.to, run.from - LOOK_AROUND), run.from)
      const likeness = signLikeness(text, run, between)
      closed = {
        cost: cost + costOfClosing(open, run, between) + 2 * likeness,
        pairs: { open, close: run, previous: pairs },
      }
      goesOn = { ...inside, cost: cost + (LEFT_OVER + 1) * (1 - likeness) }
    }
    // "**重点****风险**": four marks can close and open.
    const before = marks < 4 ? outside : better(outside, closed)
    if (marks >= 4) closed = { ...closed, cost: closed.cost + LEFT_OVER / 2 }
    const opened = { cost: before.cost + costOfOpening(run), pairs: before.pairs, open: run }
    outside = better({ ...outside, cost: outside.cost + costOfStaying(text, run) }, closed)
    inside = goesOn ? better(goesOn, opened) : opened
  }
  return { outside, inside }
}

/** Takes the marks of each pair from its runs. */
export function findBold(text: string, runs: readonly Run[]): Emphasis[] {
  const pairs: Pair[] = []
  for (let pair = readBold(text, runs).outside.pairs; pair; pair = pair.previous) pairs.push(pair)
  return pairs.reverse().map(({ open, close }) => {
    open.to -= 2
    close.from += 2
    return { from: open.to, to: close.from - 2, width: 2 }
  })
}

/** Whether bold text has begun and not ended yet. */
export function endsInsideBold(text: string): boolean {
  const { outside, inside } = readBold(text, findRuns(text))
  return inside !== undefined && inside.cost < outside.cost
}
