import { findReferenceLinks, type Reference } from '../model/referenceLinks'

/** Plain text, or a reference with its label as the text. */
export interface MessageSegment {
  text: string
  reference?: Reference
  skill?: boolean
}

/** Only the links that the app wrote itself become references; whatever else the user typed stays as typed. */
export function messageSegments(content: string): MessageSegment[] {
  const segments: MessageSegment[] = []
  let position = 0
  for (const { from, to, label, reference, skill } of findReferenceLinks(content, true)) {
    if (from > position) segments.push({ text: content.slice(position, from) })
    segments.push({ text: label, reference, skill })
    position = to
  }
  if (position < content.length) segments.push({ text: content.slice(position) })
  return segments
}
