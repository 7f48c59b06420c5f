/**
 * Pairs the double asterisks of a text. One of them read wrongly would turn all that follow inside out, so they are read in
 * the way that makes most sense of them together: each one opens, closes, or belongs to the text, as in "(1+r)**252".
 */
import { LOOK_AROUND, canOpen, findRuns, isBetweenWords, isPower, type Emphasis, type Run } from './asteriskRuns'

interface Pair {
  open: Run
  close: Run
  previous?: Pair
}

/** A way to read the text up to some point. The odder it is, the higher its cost. */
interface Reading {
  cost: number
  pairs?: Pair
}

/** What a reading costs, weighed with generated prose. Each figure and rule here has a text in the test that needs it. */
interface Costs {
  opening: number
  closing: number
  /** To leave the asterisks in the text as they are. */
  text: number
  textInBold: number
}

const Markup: Costs = { opening: 0, closing: 0, text: 4, textInBold: Infinity }
const Code: Costs = { opening: 0, closing: 2, text: 1, textInBold: Infinity }
/** "(1+r)**252" */
const Power: Costs = { opening: 1, closing: Infinity, text: 0, textInBold: 1 }
/** "波动率**2，" ends like "**市净率**2，". */
const PowerOrLabel: Costs = { opening: 1, closing: 1, text: 0, textInBold: 1 }
/** "沪深300**12.5**倍" begins like "1.05**12.5". */
const PowerOrMarkup: Costs = { opening: 0, closing: 0, text: 1, textInBold: 2 }

/** "f(**kwargs)" */
const Unpacked = /[a-z]\w*[\s),，。、；]/y
const exponent = (digits: string) =>
  new RegExp(`(?:${digits}|0?\\.5)(?:\\s?[=≈+)）]|\\s[-*/]|[，。；;\\n]|,(?!\\d))`, 'y')
/** "10 =" in "1.05**10 = 1.63" */
const OfFigure = exponent('\\d{1,2}')
/** "2，" in "波动率**2，". A greater figure is the value of a bold name: "**市盈率**15，" */
const OfWord = exponent('[23]')
const Pause = /[\s，、；。]/
const ClauseOrSum = /[，。；！？\n]| [-+*/=] /

function matchesAt(pattern: RegExp, text: string, at: number): boolean {
  pattern.lastIndex = at
  return pattern.test(text)
}

function costsOf(text: string, run: Run): Costs {
  if (!isBetweenWords(run)) {
    return run.previousCharacter === '/' || matchesAt(Unpacked, text, run.to) ? Code : Markup
  }
  if (run.before === 'formula') return Power
  if (matchesAt(run.before === 'figure' ? OfFigure : OfWord, text, run.to)) return PowerOrLabel
  return isPower(run) ? PowerOrMarkup : Markup
}

function costOfPair(open: Run, close: Run, between: string): number {
  if (open === close) return Infinity
  // "胜率，**回撤" rather begins another, but "**首先，**看" doesn't.
  if (close.after !== 'gap' && Pause.test(close.previousCharacter)) return 2
  // "2 + 跟踪误差" in "波动率**2 + 跟踪误差**2"
  return close.after === 'figure' && ClauseOrSum.test(between) ? 4 : 0
}

const better = <Kind extends Reading>(first: Kind, second: Kind) => (second.cost < first.cost ? second : first)

function readBold(text: string, runs: readonly Run[]) {
  let outside: Reading = { cost: 0 }
  let inside: (Reading & { open: Run }) | undefined

  function read(run: Run) {
    const costs = costsOf(text, run)
    const { cost: costBefore, pairs: pairsBefore } = outside
    const opened = { cost: costBefore + (canOpen(run, 2) ? costs.opening : Infinity), pairs: pairsBefore, open: run }
    outside = { cost: costBefore + costs.text, pairs: pairsBefore }
    if (inside) {
      const { open, cost, pairs } = inside
      const between = text.slice(Math.max(open.to, run.from - LOOK_AROUND), run.from)
      const closed = {
        cost: cost + costs.closing + costOfPair(open, run, between),
        pairs: { open, close: run, previous: pairs },
      }
      outside = better(outside, closed)
      inside = better({ cost: cost + costs.textInBold, pairs, open }, opened)
    } else inside = opened
  }

  for (const run of runs) {
    const marks = run.to - run.from
    if (marks >= 2) read(run)
    // "**重点****风险**": four marks can close and open.
    if (marks >= 4) read(run)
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
