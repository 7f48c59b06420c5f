import type { ColorTheme } from '@/components/colors/themeTokens'
import { isWebAddress } from '@/utils/webAddress'
import { holdsAddress, replaceAddresses } from './addresses'
import { replaceCodeSpans } from './codeSpans'
import { emphasize } from './emphasis'
import { replaceFormulas } from './formulas'
import { replaceLinks } from './links'
import { Placeholders } from './placeholders'
import { CodeStyles, Styles } from './styles'

interface HeldMarkup {
  html: string
  /** As it stood in the escaped text. */
  written: string
}

/** Most cells and many lines hold none of it. */
const MayBeMarkup = /[`$*_~]|\]\(/

/** The text must be escaped already. */
export function renderInlineMarkdown(text: string, theme: ColorTheme): string {
  if (!MayBeMarkup.test(text)) return text
  if (!/[`$]|\]\(/.test(text) && !holdsAddress(text)) return emphasize(text)

  const held = new Placeholders<HeldMarkup>('mirt', text)
  const asHtml = (stretch: string) => held.restore(stretch, markup => markup.html)

  const withoutCode = replaceCodeSpans(text, (code, written) =>
    held.hold({ html: `<code class="md-inline-code" style="${CodeStyles[theme].inline}">${code}</code>`, written }),
  )
  const withoutFormulas = replaceFormulas(withoutCode, written => held.hold({ html: written, written }))
  const withoutLinks = replaceLinks(withoutFormulas, (label, target) => {
    if (!isWebAddress(target)) return label
    // A code span in the target comes back as written: its HTML would break out of the attribute.
    const written = held.restore(target, markup => markup.written)
    const href = written.replace(/&lt;/g, '%3C').replace(/&gt;/g, '%3E')
    return held.hold({ html: `<a class="md-link" href="${href}" style="${Styles.a}">${asHtml(label)}</a>`, written })
  })
  const withoutAddresses = replaceAddresses(withoutLinks, address => held.hold({ html: address, written: address }))
  return asHtml(emphasize(withoutAddresses))
}
