interface Run {
  from: number
  length: number
  /** Of the runs after it on the line. */
  longestLater: number
}

function backquoteRuns(line: string): Run[] {
  const runs: Run[] = []
  for (let from = line.indexOf('`'); from >= 0;) {
    let to = from + 1
    while (line[to] === '`') to++
    runs.push({ from, length: to - from, longestLater: 0 })
    from = line.indexOf('`', to)
  }
  for (let index = runs.length - 2; index >= 0; index--) {
    runs[index].longestLater = Math.max(runs[index + 1].length, runs[index + 1].longestLater)
  }
  return runs
}

type SpanWriter = (code: string, written: string) => string

function replaceInLine(line: string, write: SpanWriter): string {
  const runs = backquoteRuns(line)
  let result = ''
  let position = 0

  for (let index = 0; index < runs.length;) {
    const run = runs[index]
    // The span before may have used the start of this run to close.
    const from = Math.max(run.from, position)
    const available = run.from + run.length - from
    // The longest opening that has a partner: in a later run, or in the second half of its own.
    const ownHalf = Math.floor(available / 2)
    const width = Math.max(ownHalf, Math.min(available, run.longestLater))
    if (width === 0) {
      index++
      continue
    }

    let closing = from + width
    if (width > ownHalf) {
      do index++
      while (runs[index].length < width)
      closing = runs[index].from
    }
    result += line.slice(position, from) + write(line.slice(from + width, closing), line.slice(from, closing + width))
    position = closing + width
  }
  return result + line.slice(position)
}

/** By hand: the usual expression for code spans takes minutes on a long run of backquotes. */
export function replaceCodeSpans(text: string, write: SpanWriter): string {
  if (!text.includes('`')) return text
  return text
    .split('\n')
    .map(line => replaceInLine(line, write))
    .join('\n')
}
