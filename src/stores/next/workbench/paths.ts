export function hasControlCharacter(text: string): boolean {
  return /[\u0000-\u001f\u007f]/.test(text)
}

/** A path that stays inside the workspace: relative, with named segments only. */
export function isRelativePath(path: string): boolean {
  if (path.includes('\\') || hasControlCharacter(path)) return false
  return path.split('/').every(segment => segment !== '' && segment !== '.' && segment !== '..')
}

/** The last segment, or the whole path when it ends with a slash. */
export function fileNameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1) || path
}

/** Where `path` lies after `from` (a file or a directory) moved to `to`; null when it did not move. */
export function movedPath(path: string, from: string, to: string): string | null {
  return path === from || path.startsWith(`${from}/`) ? to + path.slice(from.length) : null
}
