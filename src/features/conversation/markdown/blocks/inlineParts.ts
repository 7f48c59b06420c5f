import { findReferenceLinks } from '../../model/referenceLinks'
import { inlineMarkdownToHtml } from '../converter/markdownToHtml'
import { Placeholders } from '../converter/placeholders'
import { findMarkdownImages } from '../objects/images'
import type { TextMatch } from '../objects/matches'
import { findWebsiteLinks } from '../objects/websiteLinks'
import type { InlineObject, InlinePart, TextLook } from './types'

type ObjectMatch = TextMatch & InlineObject

/** Every object is a link or a bare address, and most text holds neither. */
export function mayHaveObjects(text: string): boolean {
  return text.includes('](') || text.includes('://')
}

/** In order of position. Of two that overlap, the one that starts first stays. */
function findObjects(text: string, websiteSources?: unknown): ObjectMatch[] {
  if (!mayHaveObjects(text)) return []
  const matches: ObjectMatch[] = [
    ...findReferenceLinks(text).map(({ from, to, ...link }) => ({
      kind: 'reference' as const,
      start: from,
      end: to,
      ...link,
    })),
    ...findMarkdownImages(text).map(match => ({ kind: 'image' as const, ...match })),
    ...findWebsiteLinks(text, websiteSources).map(match => ({ kind: 'website' as const, ...match })),
  ]
  const apart: ObjectMatch[] = []
  for (const match of matches.sort((a, b) => a.start - b.start)) {
    if (match.start >= (apart[apart.length - 1]?.end ?? 0)) apart.push(match)
  }
  return apart
}

export function hasObjects(text: string): boolean {
  return findObjects(text).length > 0
}

/** Cuts HTML into runs. Elements that are open at a cut are closed there and opened again in the next run. */
function createRunCutter() {
  const open: { name: string; tag: string }[] = []
  return (html: string): string | undefined => {
    const reopening = open.map(({ tag }) => tag).join('')
    for (const [tag, slash, name] of html.matchAll(/<(\/?)([a-z]+)[^>]*>/g)) {
      if (slash) open.pop()
      else if (name !== 'br') open.push({ name, tag })
    }
    const isVisible = html.includes('<br>') || html.replace(/<[^>]*>/g, '') !== ''
    return isVisible ? open.reduceRight((run, { name }) => `${run}</${name}>`, reopening + html) : undefined
  }
}

/** The text is converted as a whole, so that bold text around a button stays bold on both sides of it. */
export function splitInlineParts(text: string, { theme, websiteSources }: TextLook): InlinePart[] {
  const held = new Placeholders<InlineObject>('mirtinline', text)
  let masked = ''
  let position = 0
  for (const { start, end, ...object } of findObjects(text, websiteSources)) {
    masked += text.slice(position, start) + held.hold(object)
    position = end
  }
  const html = inlineMarkdownToHtml(masked + text.slice(position), theme)

  const parts: InlinePart[] = []
  const cutRun = createRunCutter()
  function addRun(stretch: string) {
    // A picture ends its line by itself.
    const run = cutRun(parts[parts.length - 1]?.kind === 'image' ? stretch.replace(/^\s*<br>/, '') : stretch)
    if (run) parts.push({ kind: 'html', html: run })
  }
  // An object inside the address of an ordinary link is dropped: a cut there would go through the tag.
  const cuttable = html.replace(/<a [^>]*>/g, tag => held.restore(tag, () => ''))
  held.release(cuttable, addRun, object => parts.push(object))
  return parts
}
