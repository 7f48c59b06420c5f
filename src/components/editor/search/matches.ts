/*
 * Finds the matches of a query and builds the text with them replaced. Matches carry offsets into
 * the searched text, so they are only good for replacing in that same text. A broken pattern comes
 * back as a message, not as an exception.
 */
import type { TextRange } from '../text/blocks'

const MAX_MATCHES = 10_000

export interface SearchOptions {
  isCaseSensitive: boolean
  isWholeWord: boolean
  isPattern: boolean
}

export interface SearchMatch extends TextRange {
  line: number
  /** The whole match and its groups; null for a literal search, whose replacement is literal too. */
  groups: readonly (string | undefined)[] | null
}

function compile(query: string, { isCaseSensitive, isPattern }: SearchOptions): RegExp | null {
  try {
    // A literal query has its special characters escaped, so "a.b" does not find "axb".
    return new RegExp(isPattern ? query : query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), isCaseSensitive ? 'g' : 'gi')
  } catch {
    return null
  }
}

/**
 * The default stands in for the missing neighbour at either end of the text, which thus counts as
 * a word's edge.
 */
const isWordCharacter = (character = '') => /\w/.test(character)

export function findMatches(text: string, query: string, options: SearchOptions) {
  const matches: SearchMatch[] = []
  if (!query) return { matches, error: '' }
  const pattern = compile(query, options)
  if (!pattern) return { matches, error: '正则表达式无效' }

  let line = 1
  let lineEnd = text.indexOf('\n')
  for (let found = pattern.exec(text); found && matches.length < MAX_MATCHES; found = pattern.exec(text)) {
    const [start, end] = [found.index, pattern.lastIndex]
    // An empty match leaves `lastIndex` where it is; without the push, `exec` would find it again
    // forever.
    if (start === end) {
      pattern.lastIndex += 1
      continue
    }
    if (options.isWholeWord && (isWordCharacter(text[start - 1]) || isWordCharacter(text[end]))) continue
    // Matches come in ascending order, so the line feeds are walked through only once for all of
    // them.
    for (; lineEnd !== -1 && lineEnd < start; lineEnd = text.indexOf('\n', lineEnd + 1)) line += 1
    matches.push({ start, end, line, groups: options.isPattern ? found : null })
  }
  return { matches, error: '' }
}

function expand(replacement: string, { groups }: SearchMatch): string {
  if (!groups) return replacement
  return replacement.replace(/\$(\$|&|\d{1,2})/g, (_, name: string) =>
    name === '$' ? '$' : (groups[name === '&' ? 0 : Number(name)] ?? ''),
  )
}

/**
 * Needs the matches in ascending order and without overlap, as findMatches gives them.
 */
export function replaceMatches(text: string, matches: readonly SearchMatch[], replacement: string): string {
  let [replaced, end] = ['', 0]
  for (const match of matches) {
    replaced += text.slice(end, match.start) + expand(replacement, match)
    end = match.end
  }
  return replaced + text.slice(end)
}
