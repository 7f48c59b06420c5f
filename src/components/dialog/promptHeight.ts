const CHARACTERS_PER_LINE = 17
const LINE_HEIGHT = 20
const PADDING = 20

/** The height in px of the prompt's text area, estimated because the mini-program cannot measure while one types. */
export function promptHeight(text: string): number {
  const lineCounts = text.split('\n').map(line => Math.max(1, Math.ceil(line.length / CHARACTERS_PER_LINE)))
  return lineCounts.reduce((sum, count) => sum + count) * LINE_HEIGHT + PADDING
}
