const QUOTE = '&quot;'
/** The rest of a link whose address holds pairs of brackets: "https://x.cn/a(1).pdf)". */
const TargetWithBrackets = /([^\s()]*(?:\([^\s()]*\)[^\s()]*)+)(?:\s+&quot;[^)]*&quot;)?\)/y

function indexOfMatch(text: string, pattern: RegExp, from: number): number {
  pattern.lastIndex = from
  return pattern.test(text) ? pattern.lastIndex - 1 : text.length
}

function isTitle(text: string, from: number, to: number): boolean {
  const start = indexOfMatch(text, /\S/g, from)
  return to - start >= 2 * QUOTE.length && text.startsWith(QUOTE, start) && text.endsWith(QUOTE, to)
}

/**
 * Replaces every [label](target "title") of an escaped text. What one bracket has found out is kept for the next, so a
 * text full of links that never close is still read only once.
 */
export function replaceLinks(text: string, write: (label: string, target: string) => string): string {
  let result = ''
  let position = 0
  let labelEnd = -1
  let targetEnd = -1
  let linkEnd = -1

  for (let start = text.indexOf('['); start >= 0; start = text.indexOf('[', Math.max(labelEnd, position))) {
    labelEnd = text.indexOf(']', start)
    if (labelEnd < 0) break
    const targetStart = labelEnd + 2
    // A target that starts inside one that led nowhere ends at the same place.
    if (labelEnd === start + 1 || text[labelEnd + 1] !== '(' || targetStart <= targetEnd) continue

    TargetWithBrackets.lastIndex = targetStart
    const bracketed = TargetWithBrackets.exec(text)
    if (bracketed) {
      result += text.slice(position, start) + write(text.slice(start + 1, labelEnd), bracketed[1])
      position = TargetWithBrackets.lastIndex
      continue
    }

    if (linkEnd < targetStart) linkEnd = text.indexOf(')', targetStart)
    if (linkEnd < 0) break
    targetEnd = indexOfMatch(text, /[\s)]/g, targetStart)
    if (targetEnd === targetStart || (targetEnd < linkEnd && !isTitle(text, targetEnd, linkEnd))) continue

    result += text.slice(position, start) + write(text.slice(start + 1, labelEnd), text.slice(targetStart, targetEnd))
    position = linkEnd + 1
  }
  return result + text.slice(position)
}
