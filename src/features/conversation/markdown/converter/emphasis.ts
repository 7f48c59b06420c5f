import { findEmphasis } from './asterisks'
import { Styles } from './styles'

const Strong = { open: `<strong class="md-strong" style="${Styles.strong}">`, close: '</strong>' }
const Italic = { open: `<em class="md-em" style="${Styles.em}">`, close: '</em>' }

/** Between two of these, Greek and Chinese letters among them, an underscore belongs to a name: "策略_双均线_v2.py", "y_{t-1}". */
const Letter = '[a-z\\d{}\\u0370-\\u03ff\\u3400-\\u9fff]'

/** Passes over names. `other` is what may stand between the marks. */
function underscored(mark: string, other: string): RegExp {
  const inside = `(?:${other}*${Letter}_+(?=${Letter}))*${other}*[^_\\s]`
  const emphasized = `${mark}(?!\\s)(${inside})${mark}(?!${Letter}|${mark})`
  return new RegExp(`${Letter}_+|${emphasized}`, 'gi')
}

const EmphasisRules = [
  { mark: '__', pattern: underscored('__', '[^_]'), ...Strong },
  { mark: '_', pattern: underscored('_', '[^_\\n]'), ...Italic },
  // Between two figures it is the sign of a range: "3~~5%".
  { mark: '~~', pattern: /[\d%]~~\d|~~([^~]+)~~/g, open: `<del style="${Styles.del}">`, close: '</del>' },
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
