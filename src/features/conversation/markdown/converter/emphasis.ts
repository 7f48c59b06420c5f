import { findEmphasis } from './asterisks'

const Strong = { open: '<strong class="md-strong">', close: '</strong>' }
const Italic = { open: '<em class="md-em">', close: '</em>' }

/** With Greek letters: "σ_p 和 β_i". */
const Letter = 'a-z\\d\\u0370-\\u03ff'
const Chinese = '\\u3400-\\u9fff'
/** Inside a word the marks only pair with each other: "one_two_three", but not "按 close_price 和 open_price". */
const InName = `[${Letter}}]_(?=[${Letter}{])(?![${Letter}]+_)`
/** "报告_2024.md 和 明细_2024.csv", but not "以上为_PE 估值_。" */
const InChineseName = `[${Chinese}]_(?=[a-z\\d][^_\\n]*[${Chinese}]_[a-z\\d])(?![a-z\\d${Chinese}]+_)`
const Underscored = new RegExp(
  `${InName}|${InChineseName}|_([${Letter}]+|[^_\\n]*[^_\\n${Letter}]|[^_\\n]+(?=_(?![${Letter}])))_`,
  'gi',
)

const EmphasisRules = [
  { mark: '__', pattern: /__([^_]+)__/g, ...Strong },
  { mark: '_', pattern: Underscored, ...Italic },
  // Between two figures it is the sign of a range: "3~~5%".
  { mark: '~~', pattern: /[\d%]~~\d|~~([^~]+)~~/g, open: '<del>', close: '</del>' },
]

function isWellNested(html: string): boolean {
  let depth = 0
  for (let tag = html.indexOf('<'); tag >= 0 && depth >= 0; tag = html.indexOf('<', tag + 1)) {
    depth += html[tag + 1] === '/' ? -1 : 1
  }
  return depth === 0
}

/** Marks may cross ("**a _b** c_") but elements may not, and only browsers put that right by themselves. */
function wrap(html: string, open: string, close: string): string {
  return isWellNested(html) ? open + html + close : html.replace(/(^|>)([^<]+)/g, `$1${open}$2${close}`)
}

function emphasizeByAsterisks(text: string): string {
  const tags = findEmphasis(text).flatMap(({ from, to, width }) => {
    const { open, close } = width === 2 ? Strong : Italic
    return [
      { at: from, width, tag: open },
      { at: to, width, tag: close },
    ]
  })
  let html = ''
  let position = 0
  for (const { at, width, tag } of tags.sort((a, b) => a.at - b.at)) {
    html += text.slice(position, at) + tag
    position = at + width
  }
  return html + text.slice(position)
}

/** The text must be escaped already. Code, links and addresses are to be held back from it. */
export function emphasize(text: string): string {
  let html = text.includes('*') ? emphasizeByAsterisks(text) : text
  for (const { mark, pattern, open, close } of EmphasisRules) {
    if (html.includes(mark))
      html = html.replace(pattern, (whole, inner?: string) => (inner ? wrap(inner, open, close) : whole))
  }
  return html
}
