import type { InlinePart } from '../blocks/types'

const NeedsView = /<(?:a|pre) /

/** The HTML of a text with nothing to tap or scroll in it. It needs no component, and a long table holds thousands. */
export function plainHtmlOf([first, ...others]: InlinePart[]): string | undefined {
  if (!first) return ''
  return first.kind === 'html' && others.length === 0 && !NeedsView.test(first.html) ? first.html : undefined
}
