const OPENING = '<think>'
const CLOSING = '</think>'

/** The text without the model's think sections. One that is never closed hides everything after it. */
export function stripThinking(text: string): string {
  if (!text) return text
  let shown = ''
  let rest = text
  for (let start = rest.indexOf(OPENING); start >= 0; start = rest.indexOf(OPENING)) {
    shown += rest.slice(0, start)
    const end = rest.indexOf(CLOSING, start)
    rest = end < 0 ? '' : rest.slice(end + CLOSING.length).trimStart()
  }
  return shown + rest
}
