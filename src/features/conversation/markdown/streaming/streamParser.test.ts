import fc from 'fast-check'
import { expect, it } from 'vitest'
import { longAnswer } from '@test/support/longAnswer'
import { markdownToHtml } from '../converter/markdownToHtml'
import { splitSettledStretches } from './settledStretches'
import { steadyTail, withoutOpenThinkTag } from './steadyTail'
import { createStreamParser } from './streamParser'

const newParser = () => createStreamParser({ theme: 'light' })

it.each([
  ['a\n\n\nb', 'b'],
  ['a\n\n  ', '  '],
  ['- a\n\n- b\n\n  c', '- a\n\n- b\n\n  c'],
  ['1. a\n\n2', '1. a\n\n2'],
  ['- a\n\n', '- a\n\n'],
  ['- a\n\n**b', '**b'],
  ['> a\n\n> b', '> a\n\n> b'],
  ['a\n\n```\nb\n\nc', '```\nb\n\nc'],
  ['```\nb\n\n```\n\nc', 'c'],
])('of %j only %j can still change', (text, open) => {
  expect(splitSettledStretches(text).open).toBe(open)
})

it.each([
  ['要点：\n-', '要点：\n'],
  ['- a\n- **', '- a\n'],
  ['结论是**估值', '结论是**估值**'],
  ['结论是**估值*', '结论是**估值**'],
  ['结论是**', '结论是'],
  ['成交额*0.0003*', '成交额*0.0003'],
  ['结论是**2', '结论是'],
  ['收于**3,5', '收于'],
  ['- a\n- **2', '- a\n'],
  ['(1+r)**252 - 1', '(1+r)**252 - 1'],
  ['共 2**10', '共 2'],
  ['共 2**10 种，为1.08**5倍，后', '共 2**10 种，为1.08**5倍，后'],
  ['按1.05**10计算得**16万元', '按1.05**10计算得**16万元**'],
  ['**甲(2024)**10，**乙(2024)**12，排名**前', '**甲(2024)**10，**乙(2024)**12，排名**前**'],
  ['**退市：*S', '**退市：**'],
  ['用 `a**b', '用 `a**b`'],
  ['见**[回测](mirt://strat', '见'],
  ['见**[回测](mirt://strategy/1)**和', '见**[回测](mirt://strategy/1)**和'],
  ['见[回测]', '见'],
  ['答<thi', '答'],
  ['前\n|a|b|\n|---|---|\n|1', '前'],
  ['|a|\n|---|\n|1|\n|2', '|a|\n|---|\n|1|'],
  ['```\n- [a](\n``', '```\n- [a](\n'],
  ['上涨 3', '上涨 3'],
])('shows the half-written %j as %j', (text, shown) => {
  expect(steadyTail(withoutOpenThinkTag(text))).toBe(shown)
})

it('reads a long run of asterisks in no time', () => {
  const start = performance.now()
  steadyTail(`${'*'.repeat(100_000)}a`)
  expect(performance.now() - start).toBeLessThan(1000)
})

it('takes nothing back that it has shown, letter by letter', () => {
  const text = `要点：\n- 甲\n- 乙\n\n${longAnswer(1400).replace(/\*超额收益\*|_20/g, '')}`
  const reparse = newParser()
  let before = ''
  for (let length = 1; length <= text.length; length++) {
    const blocks = reparse(text.slice(0, length), true).flat()
    const html = blocks.map(block => (block.kind === 'markdown' ? markdownToHtml(block.content) : '')).join('')
    const shown = html.replace(/<\/\w+>| style="[^"]*"|\s/g, '')
    expect(shown.slice(0, before.length), text.slice(0, length).slice(-40)).toBe(before)
    before = shown
  }
})

it('ends with the same blocks however the text was cut on its way', () => {
  const pieces = [
    '\n',
    '\n\n',
    '\r\n',
    '  ',
    '- ',
    '1',
    '. ',
    '> ',
    '```',
    '字',
    '|',
    '[f](./f.md)',
    '<think>',
    '</think>',
  ]
  fc.assert(
    fc.property(fc.array(fc.constantFrom(...pieces), { maxLength: 30, size: 'max' }), chosen => {
      const text = chosen.join('')
      const reparse = newParser()
      for (let length = 1; length < text.length; length++) reparse(text.slice(0, length), true)
      expect(reparse(text, false)).toEqual(newParser()(text, false))
    }),
    { numRuns: 1000, examples: [[['- ', '  ', '\n', '\n', '1', '<think>']]] },
  )
})
