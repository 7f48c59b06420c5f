import { JSDOM } from 'jsdom'
import { expect, it } from 'vitest'
import { cutLongLists } from './listPieces'
import { markdownToHtml } from './markdownToHtml'

const { document } = new JSDOM('').window

/** The depth, the mark and the own text of each item that shows a mark, in reading order. */
function itemsOf(parent: Element, depth = 0): string[] {
  let number = Number(parent.getAttribute('start') ?? 1)
  return Array.from(parent.children).flatMap(child => {
    if (child.tagName !== 'LI') return itemsOf(child, depth)
    const mark = parent.tagName === 'OL' ? number++ : '•'
    const goesOn = /list-style:none/.test(child.getAttribute('style')!)
    return [...(goesOn ? [] : [`${depth} ${mark} ${child.firstChild?.textContent}`]), ...itemsOf(child, depth + 1)]
  })
}

function shown(html: string): string[] {
  const root = document.createElement('div')
  root.innerHTML = html
  return itemsOf(root)
}

it.each([
  ['items', (row: number) => `- 第 ${row} 条`],
  ['numbers that all read 3', (row: number) => `3. 第 ${row} 条`],
  ['items of one item', (row: number) => (row ? `   ${row}. 第 ${row} 条` : '7. 全部')],
  [
    'code, tables and lists',
    (row: number) => {
      const inner = `   \`\`\`\n   - ${row}\n\n   \`\`\`\n   |a|\n   |---|\n   |${row}|`
      return `1. 第 ${row} 条\n${inner}\n   - 甲\n   - 乙\n     1. 丙\n     1. 丁`
    },
  ],
])('cuts a long list of %s, and numbers and nests all as before', (_name, itemOf) => {
  const html = markdownToHtml(Array.from({ length: 300 }, (_unused, row) => itemOf(row)).join('\n'))
  const pieces = cutLongLists(html)
  expect(pieces.flatMap(shown)).toEqual(shown(html))
  expect(pieces.length).toBeGreaterThan(2)
  expect(Math.max(...pieces.map(piece => piece.length))).toBeLessThan(12_000)
})
