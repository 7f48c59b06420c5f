import { replaceCodeSpans } from './codeSpans'
import { replaceLinks } from './links'
import { Placeholders } from './placeholders'

interface HeldMarkup {
  html: string
  /** As it stood in the escaped text. */
  written: string
}

const Strong = { open: '<strong class="md-strong">', close: '</strong>' }
const Italic = { open: '<em class="md-em">', close: '</em>' }

const EmphasisRules = [
  { mark: '**', pattern: /\*\*([^*]+)\*\*/g, ...Strong },
  { mark: '__', pattern: /__([^_]+)__/g, ...Strong },
  { mark: '*', pattern: /\*([^*\n]+)\*/g, ...Italic },
  { mark: '_', pattern: /_([^_\n]+)_/g, ...Italic },
  { mark: '~~', pattern: /~~([^~]+)~~/g, open: '<del>', close: '</del>' },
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

function emphasize(text: string): string {
  let html = text
  for (const { mark, pattern, open, close } of EmphasisRules) {
    if (html.includes(mark)) html = html.replace(pattern, (_whole, inner: string) => wrap(inner, open, close))
  }
  return html
}

/** The text must be escaped already. */
export function renderInlineMarkdown(text: string): string {
  if (!text.includes('`') && !text.includes('](')) return emphasize(text)

  const held = new Placeholders<HeldMarkup>('mirt', text)
  const asHtml = (stretch: string) => held.restore(stretch, markup => markup.html)

  const withoutCode = replaceCodeSpans(text, (code, written) =>
    held.hold({ html: `<code class="md-inline-code">${code}</code>`, written }),
  )
  const withoutLinks = replaceLinks(withoutCode, (label, target) => {
    if (!/^https?:\/\//i.test(target)) return label
    // A code span in the target comes back as written: its HTML would break out of the attribute.
    const written = held.restore(target, markup => markup.written)
    const href = written.replace(/&lt;/g, '%3C').replace(/&gt;/g, '%3E')
    return held.hold({ html: `<a class="md-link" href="${href}">${asHtml(label)}</a>`, written })
  })
  return asHtml(emphasize(withoutLinks))
}
