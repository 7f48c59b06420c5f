import { describe, expect, it } from 'vitest'
import { markdownToHtml } from '../converter/markdownToHtml'
import { findMarkdownImages, isShowableSource } from '../objects/images'
import { findWebsiteLinks, parsePublicWebUrl } from '../objects/websiteLinks'
import { parseMessageBlocks } from './messageBlocks'
import { createPieceMemory } from './pieces'
import { textPieces } from './textPieces'
import type { InlinePart, MessageBlock } from './types'

const FILE = '[f](./f.md)'

function sketchParts(parts: InlinePart[]): string {
  return parts
    .map(part =>
      part.kind === 'html' ? part.html.replace(/ (class|style|align|width|role)="[^"]*"/g, '') : `{${part.kind}}`,
    )
    .join('')
}

function sketch(block: MessageBlock): unknown {
  switch (block.kind) {
    case 'markdown':
      return block.content
    case 'paragraph':
      return { p: sketchParts(block.parts) }
    case 'heading':
      return { [`h${block.level}`]: sketchParts(block.parts) }
    case 'code':
      return { code: block.pieces.join('') }
    case 'htmlTable':
      return { table: sketchParts([{ kind: 'html', html: block.head + block.pieces.join('') }]) }
    case 'table':
      return [block.headers, ...block.pieces.flat()].map(cells => cells.map(cell => sketchParts(cell.parts)))
    default:
      return { [block.kind]: block.rows.map(row => `${row.depth}${row.marker ?? ''} ${sketchParts(row.parts)}`) }
  }
}

it.each<[string, unknown[]]>([
  ['a\n\n> b\n# c\n- `[d](./d.md)`', ['a\n\n> b\n# c\n- `[d](./d.md)`']],
  ['a\n|b|\n|---|\n|c\\|<|\nd', ['a', { table: '<thead><tr><th>b</th></tr></thead><tr><td>c|&lt;</td></tr>' }, 'd']],
  ['a\n  ~~~py\n   b\n\n  ~~~\nc', ['a', { code: ' b\n' }, 'c']],
  [`a\n\n**b${FILE}c**\n\nd`, ['a', { p: '<strong>b</strong>{reference}<strong>c</strong>' }, 'd']],
  [`${FILE}\n${FILE}\n---`, [{ p: '{reference}<br>{reference}' }, '---']],
  [`## 1. ${FILE}`, [{ h2: '1. {reference}' }]],
  [`${FILE}\n===`, [{ h1: '{reference}' }]],
  [`\`\`\`\n${FILE}\n\`\`\`\n\`${FILE}\``, [{ code: FILE }, `\`${FILE}\``]],
  [
    '|a|b|\n|---|---|\n|`x|y`|[s](https://x.cn)|\n|- z|',
    [
      [
        ['a', 'b'],
        ['<code>x|y</code>', '{website}'],
        ['- z', ''],
      ],
    ],
  ],
  ['> ![i](https://x.cn/i.png)\n>> a', [{ quote: ['0 {image}', '1 a'] }]],
  [`3) ${FILE}\n\t- [x] a\n\n- b`, [{ list: ['03. {reference}', '1☑ a'] }, '- b']],
  [`- ${FILE}\n    ~~~\n    - a\n    ~~~`, [{ list: ['0• {reference}', '0 <pre><code>- a</code></pre>'] }]],
  [
    `- ${FILE}\n  \`\`\`\n  a\n\n  # ${FILE}\n  \`\`\`\n- b`,
    [{ list: ['0• {reference}', `0 <pre><code>a\n\n# ${FILE}</code></pre>`, '0• b'] }],
  ],
  [`1. \`\`\`\n   a\n   \`\`\`\n\n${FILE}`, ['1. ```\n   a\n   ```', { p: '{reference}' }]],
  [`![a mirt://factor/${'a'.repeat(24)} b](artifacts/a.png)\nc`, [{ p: '{image}c' }]],
])('gives structure to %j only where it holds objects', (text, blocks) => {
  expect(parseMessageBlocks(text, { theme: 'light', memory: createPieceMemory() }).map(sketch)).toEqual(blocks)
})

describe('images', () => {
  it.each([
    ['![a](artifacts/%E5%9B%BE.png?v=1)', ['artifacts/图.png']],
    ['![](./artifacts/a.png "t") ![b](/home/mirt/workspace/b.png)', ['artifacts/a.png', 'b.png']],
    ['![a](artifacts/a(1).png)', ['artifacts/a(1).png']],
    ['![a](other/a.png) ![a](artifacts/../a.png)', [undefined, undefined]],
    ['\\![a](artifacts/a.png) `![a](artifacts/a.png)` \\\\![b](artifacts/b.png)', ['artifacts/b.png']],
  ])('%s', (text, paths) => {
    expect(findMarkdownImages(text).map(({ image }) => image.path)).toEqual(paths)
  })

  it.each([
    ['https://x.cn/a.png', true],
    ['DATA:image/webp;base64,AA==', true],
    ['data:image/png;base64,AA===', false],
    ['data:image/gif;base64,AA', false],
    ['data:image/svg+xml;base64,AA', false],
    ['file:///a.png', false],
  ])('shows %s: %s', (source, isShown) => {
    expect(isShowableSource(source)).toBe(isShown)
  })
})

describe('website links', () => {
  it.each(['intranet', '10.0.0.1', 'x.cn:8080', 'a@x.cn', 'a_b.cn', 'nas.home.arpa', 'a..cn', 'x.cn/\\'])(
    'takes %s for no public site',
    host => {
      expect(parsePublicWebUrl(`https://${host}`)).toBeUndefined()
    },
  )

  it.each([
    ['[Read More](HTTP://A.CN./x)', 'a.cn', 'https://a.cn/favicon.ico'],
    ['[https://a.cn](https://a.cn)', 'a.cn', 'https://a.cn/favicon.ico'],
    ['[ 年报\\] ](https://a.cn)', '年报]', 'https://a.cn/favicon.ico'],
    ['[年报(1)](https://c.cn/a_(1).pdf)', '年报(1)', 'https://c.cn/favicon.ico'],
    ['[x](https://b.cn/2)', '第二页', 'https://cdn.b.cn/i.png'],
    ['[x](https://b.cn/3)', '乙站', 'https://b.cn/favicon.ico'],
  ])('names %s', (text, label, icon) => {
    const sources = [
      null,
      { url: 'https://b.cn/1', site_name: ' 乙站 ', site_icon_url: 'http://b.cn/i.png' },
      { url: 'https://b.cn/2', site_name: '第二页', site_icon_url: 'https://cdn.b.cn/i.png' },
    ]
    expect(findWebsiteLinks(text, sources)).toMatchObject([{ website: { label, icon } }])
  })
})

it('cuts a paragraph whose HTML the mini-program would refuse', () => {
  const pieces = textPieces('`600519`\n'.repeat(4400), 'light').flat()
  const lengths = pieces.map(piece => (piece.kind === 'markdown' ? markdownToHtml(piece.content).length : Infinity))
  expect(Math.max(...lengths)).toBeLessThan(1_000_000)
})
