/** What may stand in a link. Paths and ids end up in signed-in requests, and links are also written by the agent. */

const MAX_ASSET_ID_LENGTH = 2048

const ControlCharacter = /[\u0000-\u001f\u007f\u2028\u2029]/

export function isReferenceLabel(label: string): boolean {
  return label !== '' && !ControlCharacter.test(label)
}

/** Relative to the workspace root, never leaving it, and without hidden entries. */
export function isReferencePath(path: string): boolean {
  if (!isReferenceLabel(path) || /[\\:]/.test(path)) return false
  return path.split('/').every(segment => segment !== '' && !segment.startsWith('.'))
}

/** An id becomes one segment of a request path, where "." and ".." would lead to another address. */
export function isAssetId(id: string): boolean {
  if (id === '.' || id === '..') return false
  return isReferenceLabel(id) && id.length <= MAX_ASSET_ID_LENGTH && !/[/?#\\]/.test(id)
}

/** Stricter than `encodeURIComponent`, whose bare parentheses would end a markdown link. Fails on half a character. */
export function encodeReferenceSegment(segment: string): string {
  return encodeURIComponent(segment).replace(/[!'()*]/g, mark => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`)
}

/** Nothing for a text that has no UTF-8 form. */
export function encodePath(path: string): string | undefined {
  try {
    return path.split('/').map(encodeReferenceSegment).join('/')
  } catch {
    return undefined
  }
}

/** Nothing when a segment is badly encoded or hides a "/". */
export function decodePath(encoded: string): string | undefined {
  try {
    const segments = encoded.split('/').map(decodeURIComponent)
    return segments.some(segment => segment.includes('/')) ? undefined : segments.join('/')
  } catch {
    return undefined
  }
}
