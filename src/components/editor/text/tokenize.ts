export type CodeLanguage = 'python' | 'formula'

interface Token {
  text: string
  kind: 'comment' | 'string' | 'number' | 'keyword' | 'function' | 'property' | 'plain'
}

const PYTHON_KEYWORDS = new Set(['def', 'return', 'if', 'else', 'for', 'in', 'import', 'from', 'True', 'False', 'None'])
const FORMULA_KEYWORDS = new Set(['rank', 'where', 'if', 'and', 'or', 'not'])

/** A comment, a string in either quotes, a number, a name. */
const RUN = /#[^]*|'(?:\\[^]|[^'\\])*'|"(?:\\[^]|[^"\\])*"|\b\d+(?:\.\d+)?\b|\b[A-Za-z_]\w*/g

const CACHED_LINES = 4_000
/** A longer line is data, not code: its thousands of tokens would stall the screen. */
const LONGEST_HIGHLIGHTED_LINE = 2_000

function kindOf(line: string, start: number, run: string, keywords: Set<string>): Token['kind'] {
  if (run[0] === '#') return 'comment'
  if (run[0] === '"' || run[0] === "'") return 'string'
  if (/^\d/.test(run)) return 'number'
  if (keywords.has(run)) return 'keyword'
  if (line[start + run.length] === '(') return 'function'
  return line[start - 1] === '.' ? 'property' : 'plain'
}

export function tokenizeLine(line: string, language?: CodeLanguage): Token[] {
  if (line.length > LONGEST_HIGHLIGHTED_LINE) return [{ text: line, kind: 'plain' }]
  const keywords = language === 'formula' ? FORMULA_KEYWORDS : PYTHON_KEYWORDS
  const tokens: Token[] = []
  let end = 0

  for (let run = RUN.exec(line); run; run = RUN.exec(line)) {
    if (run.index > end) tokens.push({ text: line.slice(end, run.index), kind: 'plain' })
    tokens.push({ text: run[0], kind: kindOf(line, run.index, run[0], keywords) })
    end = RUN.lastIndex
  }
  if (end < line.length || tokens.length === 0) tokens.push({ text: line.slice(end), kind: 'plain' })
  return tokens
}

export type Highlighter = (line: string) => Token[]

/** Remembers the tokens of the lines it has seen, so that an edit costs only the lines it changed. */
export function createHighlighter(language?: CodeLanguage): Highlighter {
  const cache = new Map<string, Token[]>()
  return line => {
    const known = cache.get(line)
    if (known) return known
    if (cache.size >= CACHED_LINES) cache.clear()
    const tokens = tokenizeLine(line, language)
    cache.set(line, tokens)
    return tokens
  }
}
