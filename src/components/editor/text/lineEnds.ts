/** A text area knows only line feeds. A file that uses CRLF gets them back with every edit. */

export function withLineFeeds(text: string): string {
  return text.replace(/\r\n?/g, '\n')
}

/** `text` with the line ends of the first line of `original`. */
export function withLineEndsOf(original: string, text: string): string {
  return original[original.indexOf('\n') - 1] === '\r' ? text.replace(/\n/g, '\r\n') : text
}
