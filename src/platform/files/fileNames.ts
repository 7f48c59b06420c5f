const FORBIDDEN_CHARACTERS = '\\/:*?"<>|'
const DELETE_CHARACTER = /\x7f/g

function withoutForbiddenCharacters(name: string): string {
  return Array.from(name, char => (char < ' ' || FORBIDDEN_CHARACTERS.includes(char) ? '_' : char)).join('')
}

/** These would name a folder, not a file in it. */
function isUsableName(name: string): boolean {
  return name !== '' && name !== '.' && name !== '..'
}

/** A name from outside, made fit to stand at the end of a path. */
export function safeFileName(name: string): string {
  return isUsableName(name) ? withoutForbiddenCharacters(name) : 'document'
}

export function lastPathPart(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
}

/** The lower-case extension of an address or a path; empty when it has none. */
export function urlExtension(text: string): string {
  return /\.([a-z0-9]{1,8})(?:[?#]|$)/i.exec(text)?.[1].toLowerCase() ?? ''
}

/** The name under which a download is kept; none when nothing usable is left of the wanted one. */
export function exportFileName(fileName: string, url: string): string | undefined {
  const name = withoutForbiddenCharacters(lastPathPart(fileName)).replace(DELETE_CHARACTER, '_').trim()
  if (!isUsableName(name)) return undefined
  const missingExtension = urlExtension(name) ? '' : urlExtension(url)
  return missingExtension ? `${name}.${missingExtension}` : name
}
