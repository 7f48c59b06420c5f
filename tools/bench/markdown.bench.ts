/** The converter against markdown-it, and on inputs made to slow it down. */
import MarkdownIt from 'markdown-it'
import { markdownToHtml } from '../../src/features/conversation/markdown/converter/markdownToHtml'
import { createStreamParser } from '../../src/features/conversation/markdown/streaming/streamParser'
import { longAnswer } from '../../test/support/longAnswer'
import { compareInTurn, report } from './measure'

const ROUNDS = 15
const HOSTILE_ROUNDS = 7
/** Nobody waits longer for a text. One that takes even more gets no further rounds: they might never end. */
const MAX_TEXT_MS = 5000
const HOSTILE_LENGTHS = [20_000, 40_000, 80_000, 160_000, 320_000]

const repeated =
  (piece: string, end = '') =>
  (length: number) =>
    `a${piece.repeat(length / piece.length)}${end}`

const HostileTexts: Record<string, (length: number) => string> = {
  'unclosed bold': repeated('**a *b _'),
  'unclosed links': repeated('[a](', ')'),
  'unclosed titles': repeated('[a](b "', ')'),
  'escaped brackets': repeated('\\[', '\n]('),
  'nested brackets': length => `${'['.repeat(length / 2)}a${']'.repeat(length / 2)}(b)`,
  'links with brackets': repeated('[a](b(c)'),
  multiplications: repeated('1*'),
  'links between code': repeated('`a` [b](c) '),
  backquotes: repeated('`'),
  'unmatched backquotes': length => `a${'`'.repeat(length / 2)}${' `'.repeat(length / 4)}`,
  asterisks: repeated('*'),
  tildes: repeated('~'),
  'quote marks': length => '>'.repeat(length),
  'spaces in a heading': length => `# a${' '.repeat(length)}b`,
  'blank lines': repeated('\n'),
  'a loose list': repeated('\n\n- a'),
  'a wide table': length => `${'|a'.repeat(length / 8)}\n${'|---'.repeat(length / 8)}\n${'|\n'.repeat(length / 8)}`,
}

/** All that the chat does with an answer before it draws it. */
function parseAndConvert(text: string) {
  for (const block of createStreamParser({ theme: 'light' })(text, false).flat()) {
    if (block.kind === 'markdown') markdownToHtml(block.content)
  }
}

/**
 * The mean of the doublings without the dearest. Above 128 KB the engine gives each list and text memory pages of its
 * own: a bare `split` costs ten times as much per line at 16,500 lines as at 16,000, and no more after that. Every input
 * crosses that step at a length of its own. Work that really grows too fast shows in the other doublings too.
 */
function growthPerDoubling(times: number[]): number {
  const ratios = times.slice(1).map((ms, index) => ms / times[index])
  const counted = ratios.sort((a, b) => a - b).slice(0, -1)
  return counted.reduce((product, ratio) => product * ratio) ** (1 / counted.length)
}

const answer = longAnswer(100_000)
const markdownIt = new MarkdownIt({ breaks: true })
const [ours, theirs] = await compareInTurn([() => markdownToHtml(answer), () => markdownIt.render(answer)], ROUNDS)
report('100,000 characters, against markdown-it', ours, theirs, 1)

/** Goes from short to long, so that a text that takes too long is met before one that takes for ever. */
function findSlowText(textOf: (length: number) => string): { length: number; ms: number } | undefined {
  for (const length of HOSTILE_LENGTHS) {
    const text = textOf(length)
    const start = performance.now()
    parseAndConvert(text)
    const ms = performance.now() - start
    if (ms > MAX_TEXT_MS) return { length, ms }
  }
}

for (const [name, textOf] of Object.entries(HostileTexts)) {
  const slow = findSlowText(textOf)
  if (slow) {
    report(`${slow.length} characters, against the longest wait: ${name}`, slow.ms, MAX_TEXT_MS, 1)
    continue
  }
  // As many texts of each length as make up the longest, so that all runs suffer alike from the garbage collector.
  const batches = HOSTILE_LENGTHS.map(length =>
    Array<string>(Math.max(...HOSTILE_LENGTHS) / length).fill(textOf(length)),
  )
  const batchMs = await compareInTurn(
    batches.map(texts => () => texts.forEach(parseAndConvert)),
    HOSTILE_ROUNDS,
  )
  const textMs = batchMs.map((ms, index) => ms / batches[index].length)
  const longestMs = textMs[textMs.length - 1]
  report(`Twice the length: ${name}`, longestMs, longestMs / growthPerDoubling(textMs), 2.5)
}
