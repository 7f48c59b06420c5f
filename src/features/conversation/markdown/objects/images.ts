import { findReferenceLinks, isWorkspaceReference } from '../../model/referenceLinks'
import { isEscaped, unescapeLabel } from '../../model/links/markdownLink'
import { matchesOutsideCode, type TextMatch } from './matches'

export interface MarkdownImage {
  /** As written. */
  src: string
  alt: string
  /** Where the picture lies in the user's workspace, if it does. */
  path?: string
}

const ImageShape = /!\[((?:[^\\[\]\r\n]|\\.)*)\]\(([^\s()<>]+(?:\([^\s()<>]*\)[^\s()<>]*)*)(?:\s+"[^"\r\n]*")?\)/g
const WorkspaceSource = /^(?:(?:\.\/)?artifacts\/|\/home\/mirt\/workspace\/)/
const WebSource = /^https?:\/\/[^\s<>"\\]+$/i
/** Never SVG, which can carry script. */
const ImageDataUrl = /^data:image\/(?:png|jpeg|webp);base64,[a-z0-9+/]+={0,2}$/i

function workspacePathOf(source: string): string | undefined {
  if (!WorkspaceSource.test(source)) return undefined
  const reference = findReferenceLinks(`[image](${source})`)[0]?.reference
  return reference && isWorkspaceReference(reference) && reference.kind === 'file' ? reference.path : undefined
}

export function findMarkdownImages(text: string): (TextMatch & { image: MarkdownImage })[] {
  if (!text.includes('![')) return []
  return matchesOutsideCode(text, ImageShape)
    .filter(({ start }) => !isEscaped(text, start))
    .map(({ start, end, groups: [alt, src] }) => ({
      start,
      end,
      image: { src, alt: unescapeLabel(alt), path: workspacePathOf(src) },
    }))
}

export function isImageDataUrl(value: unknown): value is string {
  return typeof value === 'string' && ImageDataUrl.test(value)
}

/** Whether a source may be handed to the picture view as it stands. */
export function isShowableSource(source: string): boolean {
  return WebSource.test(source) || isImageDataUrl(source)
}
