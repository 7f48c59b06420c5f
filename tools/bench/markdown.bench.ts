/** The converter against markdown-it, and on inputs made to slow it down. */
import MarkdownIt from 'markdown-it'
import { markdownToHtml } from '../../src/features/conversation/markdown/converter/markdownToHtml'
import { createStreamParser } from '../../src/features/conversation/markdown/streaming/streamParser'
import { longAnswer } from '../../test/support/longAnswer'
import { compareInTurn, report } from './measure'

const ROUNDS = 15
const HOSTILE_LENGTH = 80_000
/** A single doubling may cross a step in the engine's memory handling; the mean of several shows the growth. */
const DOUBLINGS = 4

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

const answer = longAnswer(100_000)
const markdownIt = new MarkdownIt({ breaks: true })
const [ours, theirs] = await compareInTurn([() => markdownToHtml(answer), () => markdownIt.render(answer)], ROUNDS)
report('100,000 characters, against markdown-it', ours, theirs, 1)

for (const [name, textOf] of Object.entries(HostileTexts)) {
  const factor = 2 ** DOUBLINGS
  const longText = textOf(HOSTILE_LENGTH)
  // As many short texts as make up the long one, so that both runs suffer alike from a busy machine.
  const shortTexts = Array<string>(factor).fill(textOf(HOSTILE_LENGTH / factor))
  const [longMs, shortMs] = await compareInTurn(
    [() => parseAndConvert(longText), () => shortTexts.forEach(parseAndConvert)],
    ROUNDS,
  )
  const perDoubling = (longMs / (shortMs / factor)) ** (1 / DOUBLINGS)
  report(`Twice the length: ${name}`, longMs, longMs / perDoubling, 2.5)
}
